// Upgrades that the player pays for: heroes and talents.
#include <gmock/gmock.h>

#include "playerdata/game.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/rules/hero_upgrade.h"
#include "playerdata/rules/ratings.h"
#include "playerdata/rules/talents.h"
#include "tables/character.h"
#include "tables/talent.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using enum CharacterType;
using Manager = UserDataManager;

namespace {
// Fixture that starts a game on two small tables, with no gold, gems or fire stones. A test sets
// levels and card counts directly in the player data, adds a price and calls the upgrade
// functions. It then checks the remaining amounts and the recorded calls, or the data that a new
// start loads after a kill. The player data is static in the manager, so the helpers read the
// current state again after each restart.
struct UpgradeTest : testing::Test {
  UpgradeTest() {
    // A row holds the price for leaving its level: at level 9 the hero pays 100 gems and 3 stones
    // to reach level 10. NeedAwakeLevel is instead a condition for reaching the row's level, so
    // the step from 10 to 11 needs awakening 4.
    game.FillTable<Table_Character>(R"({
      "CharacterData": [{"CharacterType": "Knight", "Type": "Fire", "Rating": 100, "Support": 2},
                        {"CharacterType": "Monk", "Type": "Water", "Rating": 50, "Support": 3}],
      "CharacterUpgradeData": [
        {"Level": 1, "CurrencyType": "Gold", "CurrencyValue": "10", "NeedStoneCount": "1"},
        {"Level": 9, "CurrencyType": "Gem", "CurrencyValue": "100", "NeedStoneCount": "3"},
        {"Level": 10, "CurrencyType": "Gold", "CurrencyValue": "200", "NeedStoneCount": "0"},
        {"Level": 11, "NeedAwakeLevel": 4, "CurrencyType": "Gold", "CurrencyValue": "300"},
        {"Level": 12, "NeedAwakeLevel": 4}],
      "CharacterInfusionData": [{"AddLevel": 2, "DamageUp": 10, "NeedStoneCount": 10, "IncreaseStoneCount": 4}],
      "CharacterAwakeData": [{"Level": 0, "NeedCardCount": 2}, {"Level": 1, "NeedCardCount": 2},
                             {"Level": 2, "NeedCardCount": 2}, {"Level": 3, "NeedCardCount": 2}]})");
    game.FillTable<Table_Talent>(R"({
      "TalentData": [{"Step": 1, "DamageValue": 100, "CurrencyType": "Gold", "CurrencyValue": "50"},
        {"Step": 1, "Level": 1, "CurrencyType": "Gold", "CurrencyValue": "60"},
        {"Step": 1, "Level": 9, "CurrencyType": "Gold", "CurrencyValue": "90"},
        {"Step": 1, "Level": 10, "CurrencyType": "Gold", "CurrencyValue": "100"},
        {"Step": 1, "Level": 15, "CurrencyType": "Gold", "CurrencyValue": "150"}],
      "TalentRewardData": [{"Step": 1, "RewardType01": "Gem", "RewardValue01": "35"}, {"Step": 2}]})");
    game.reports.clear();
    game.Start();
    game.LoadComplete();
    for (const CurrencyType type : {CurrencyType::Gold, CurrencyType::Gem, CurrencyType::HeroStone_Fire})
      Resources().ResetCurrency(type);
    // While this tutorial is open, the upgrade from level 1 is free, and the tests of prices would
    // not see a refusal.
    Manager::AddClearTutorial(TutorialType::Tutorial_UpgradeHero);
    Manager::AddClearTutorial(TutorialType::Tutorial_Talent);
    // The tests search the recorded calls with Contains, so a popup or log entry from the start
    // could satisfy them by accident.
    game.callbackRecorder.calls.clear();
  }
  static UserResourceData& Resources() { return Manager::UserResourceData; }
  static UserHeroData& Heroes() { return Manager::UserHeroData; }
  static int Amount(CurrencyType type) { return Resources().GetRealCurrency(type).ToInt(); }
  GameFixture game;
};
}  // namespace

TEST_F(UpgradeTest, HeroUpgradesTakeTheirWholePriceOrNothing) {
  Heroes().HeroCardLevelDictionary[Knight] = 9;
  int offers = 0;
  const Subscription subscription = StonesMissing().Listen([&] { ++offers; });
  EXPECT_FALSE(UpgradeHero(Monk));  // the player doesn't own him
  Resources().AddCurrency(CurrencyType::Gem, 120);
  Resources().AddCurrency(CurrencyType::Gold, 220);
  // There are enough gems, but the 3 stones are missing. The refusal must not take a part of the
  // price, so the 120 gems stay, and the listener hears of it once.
  EXPECT_FALSE(UpgradeHero(Knight));
  EXPECT_EQ(offers, 1);
  EXPECT_EQ(Amount(CurrencyType::Gem), 120);
  Resources().AddCurrency(CurrencyType::HeroStone_Fire, 3);
  EXPECT_TRUE(UpgradeHero(Knight));
  EXPECT_EQ(Amount(CurrencyType::HeroStone_Fire), 0);
  // The resource log names the level that is paid for, 09, and the balance before and after. The
  // design event names the level reached, 010.
  EXPECT_THAT(game.callbackRecorder.calls, Contains("SendResLog(Gem, U_Hero_Knight_09, 120, 20)"));
  EXPECT_THAT(game.callbackRecorder.calls, Contains("LogDesignEvent(HeroUpgrade:Knight:010, 0.0)"));

  EXPECT_FALSE(UpgradeHero(Knight));  // has the highest level of his awakening
  EXPECT_EQ(Amount(CurrencyType::Gold), 220);
  Heroes().HeroCardAwakeDictionary[Knight] = 4;
  EXPECT_TRUE(UpgradeHero(Knight));   // this level needs no stones
  EXPECT_FALSE(UpgradeHero(Knight));  // the player has 20 of 300 gold
  EXPECT_EQ(Heroes().GetHeroCardLevel(Knight), 11);
  EXPECT_EQ(Amount(CurrencyType::Gold), 20);
  EXPECT_EQ(offers, 1);
  Resources().AddCurrency(CurrencyType::Gold, 280);
  EXPECT_TRUE(UpgradeHero(Knight));
}

TEST_F(UpgradeTest, PriceAndUpgradeAreSavedTogether) {
  Heroes().HeroCardLevelDictionary[Knight] = 9;
  Resources().AddCurrency(CurrencyType::Gem, 100);
  Resources().AddCurrency(CurrencyType::HeroStone_Fire, 3);
  // After this second, a single frame runs between the payment and the kill, so both changes must
  // be saved by its end.
  game.world->PlayFor(1);
  EXPECT_TRUE(UpgradeHero(Knight));
  game.world->PlayFrame(1 / 60.0);  // the frame of the payment
  game.Kill();
  game.Start();
  // Level 10 with 100 gems would be a free upgrade, and level 9 with 0 gems a lost payment.
  EXPECT_EQ(Heroes().GetHeroCardLevel(Knight), 10);
  EXPECT_EQ(Amount(CurrencyType::Gem), 0);
}

TEST_F(UpgradeTest, UpgradesWithoutAPriceAreSavedAtOnce) {
  UserRiftData& rift = Manager::UserRiftData;
  // Each pair holds an upgrade and a getter that must return 1 after the restart: one awakening
  // for 2 cards, and one rift stone of level 2 from two of level 1.
  const std::pair<std::function<void()>, std::function<int()>> upgrades[] = {
      {[] { AwakenHero(Knight); }, [] { return Heroes().GetHeroCardAwakeLevel(Knight); }},
      {[&] { rift.CombineRiftStone({1}); }, [&] { return rift.GetRiftStoneCount(2); }}};
  Heroes().HeroCardLevelDictionary[Knight] = 1;
  Heroes().HeroCardCountDictionary[Knight] = 2;
  Heroes().Save(true);
  for (int i = 0; i < 2; ++i) rift.AddRiftStone(1);
  for (const auto& [upgrade, getCount] : upgrades) {
    game.world->PlayFrame(1 / 60.0);
    upgrade();
    game.world->PlayFrame(1 / 60.0);
    game.Kill();
    game.Start();
    EXPECT_EQ(getCount(), 1);
  }
}

TEST_F(UpgradeTest, FirstHeroUpgradeIsFreeInTheTutorial) {
  const auto upgradeFromLevel1 = [&] {
    Heroes().HeroCardLevelDictionary[Knight] = 1;
    return UpgradeHero(Knight);
  };
  EXPECT_FALSE(upgradeFromLevel1());
  game.Stop();
  // This is written while the game is stopped, so that the next start loads it. The empty list
  // opens the tutorials again that the constructor has cleared.
  game.WriteSavedPart("UserTutorialData", R"({"ClearTutorialList":[]})");
  game.Start();
  EXPECT_TRUE(upgradeFromLevel1());
  EXPECT_FALSE(UpgradeHero(Knight));
}

TEST_F(UpgradeTest, CardsPayForAwakeningsAndSoulStonesForInfusions) {
  Heroes().HeroCardAwakeDictionary[Knight] = 3;
  Heroes().HeroCardCountDictionary[Knight] = 1;
  EXPECT_FALSE(AwakenHero(Knight));
  // The awakening from 3 to 4 takes 2 of the 7 cards. The table has no further awakening, so the
  // other 5 become 5 soul stones.
  Heroes().HeroCardCountDictionary[Knight] = 7;
  EXPECT_TRUE(AwakenHero(Knight));
  EXPECT_EQ(Heroes().GetHeroCardCount(Knight), 0);
  EXPECT_EQ(Amount(CurrencyType::HeroSoulStone_Normal), 5);  // the remaining cards become soul stones
  EXPECT_FALSE(AwakenHero(Knight));

  EXPECT_FALSE(InfuseHero(Knight));  // below the highest level
  Heroes().HeroCardLevelDictionary[Knight] = 12;
  EXPECT_FALSE(InfuseHero(Knight));
  EXPECT_THAT(game.callbackRecorder.calls, Contains("OpenPopup(UIPopup_PurchaseFail)"));
  Resources().AddCurrency(CurrencyType::HeroSoulStone_Normal, 2);
  // The player has 5 + 2 = 7 stones and keeps 1, so the price is 6, which matches NeedStoneCount
  // 10 less IncreaseStoneCount 4. That is why 5 stones were refused above.
  EXPECT_TRUE(InfuseHero(Knight));  // the first infusion is cheaper than the price in the table
  EXPECT_EQ(Amount(CurrencyType::HeroSoulStone_Normal), 1);
  EXPECT_EQ(HeroLevels::GetPlayerHeroLevels(Knight).GetMaxLevel(), 14);
  EXPECT_THAT(game.callbackRecorder.calls, Contains("LogDesignEvent(HeroInfusion:Knight:001, 0.0)"));
}

TEST_F(UpgradeTest, PartyRatingOnlyCountsTheDeck) {
  EXPECT_EQ(GetPartyRating(), 100);  // the other heroes in the deck have no table row here
  EXPECT_EQ(GetSupportRating(), 2);
  Heroes().AddHero(Monk, 1);
  EXPECT_EQ(GetPartyRating(), 100);
  EXPECT_EQ(GetSupportRating(), 5);  // also counts heroes that aren't in the deck
}

TEST_F(UpgradeTest, MilestonesNeedAllThreeTalents) {
  using enum TalentUpgradeType;
  EXPECT_FALSE(UpgradeTalent(Damage).isUpgraded);
  EXPECT_THAT(game.callbackRecorder.calls, Contains(testing::HasSubstr("OpenPopup(")));  // a popup offers more gold
  Resources().AddCurrency(CurrencyType::Gold, 1000);
  EXPECT_TRUE(UpgradeTalent(Damage).isUpgraded);
  EXPECT_EQ(Amount(CurrencyType::Gold), 950);

  Manager::AddTalentLv(Damage, 9);
  Manager::AddTalentLv(HP, 10);
  Manager::AddTalentLv(FoodPrice, 9);
  // Damage is at 1 + 9 = 10, and the 950 gold would cover the 100 for the next level. But no
  // talent may go beyond 10 until all three have reached it.
  EXPECT_FALSE(UpgradeTalent(Damage).isUpgraded);  // the third talent hasn't reached the milestone yet
  EXPECT_FLOAT_EQ(GetTalentMilestoneProgress(), 29 / 30.f);
  const TalentUpgradeResult result = UpgradeTalent(FoodPrice);
  EXPECT_EQ(result.milestone, 1);
  EXPECT_EQ(result.eventName, "R_TalentLv_1");
  EXPECT_EQ(Amount(CurrencyType::Gem), 35);  // the player has the reward before a popup shows it
  EXPECT_EQ(GetTalentMilestoneProgress(), 0);

  // The player's level limits the talents to 15. There is no milestone at 15.
  EXPECT_EQ(UpgradeTalent(HP).milestone, 0);
  Manager::AddTalentLv(HP, 3);
  EXPECT_FALSE(UpgradeTalent(HP).isUpgraded);  // the table has no row for this level
  // Level 15 has a row, and 950 - 90 - 100 = 760 gold are left for its price of 150, so this
  // refusal comes from the limit.
  Manager::AddTalentLv(HP, 1);
  EXPECT_FALSE(UpgradeTalent(HP).isUpgraded);
  EXPECT_EQ(Amount(CurrencyType::Gem), 35);

  // Brings all three talents to 20, where the last row of TalentRewardData ends. The progress
  // stays at 1 here, while at level 10 it went back to 0 for the next milestone.
  for (const TalentUpgradeType type : {Damage, HP, FoodPrice})
    Manager::AddTalentLv(type, 20 - Manager::GetTalentLv(type));
  EXPECT_EQ(GetTalentMilestoneProgress(), 1);  // there is no further milestone
}
