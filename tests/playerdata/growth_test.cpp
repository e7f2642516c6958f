// What makes the player stronger for a price: heroes and talents.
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
// Every test starts with a loaded game, no gold, gems or fire stones, both lessons done and an
// empty list of calls, so that amounts and calls come from the test's own steps.
struct Growth : testing::Test {
  Growth() {
    // A row holds the price for leaving its level: row 9 is paid to reach 10. Rows 11 and 12 need
    // four awakenings, so a hero's cap is 10 before them and 12 after them. An infusion adds 2 to
    // that.
    game.Fill<Table_Character>(R"({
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
    game.Fill<Table_Talent>(R"({
      "TalentData": [{"Step": 1, "DamageValue": 100, "CurrencyType": "Gold", "CurrencyValue": "50"},
        {"Step": 1, "Level": 1, "CurrencyType": "Gold", "CurrencyValue": "60"},
        {"Step": 1, "Level": 9, "CurrencyType": "Gold", "CurrencyValue": "90"},
        {"Step": 1, "Level": 10, "CurrencyType": "Gold", "CurrencyValue": "100"},
        {"Step": 1, "Level": 15, "CurrencyType": "Gold", "CurrencyValue": "150"}],
      "TalentRewardData": [{"Step": 1, "RewardType01": "Gem", "RewardValue01": "35"}, {"Step": 2}]})");
    game.reports.clear();
    game.Start();
    game.LoadComplete();
    // A new player may already own some of these, and the tests compare exact amounts.
    for (const CurrencyType type : {CurrencyType::Gold, CurrencyType::Gem, CurrencyType::HeroStone_Fire})
      Owned().ResetCurrency(type);
    Manager::AddClearTutorial(TutorialType::Tutorial_UpgradeHero);
    Manager::AddClearTutorial(TutorialType::Tutorial_Talent);
    // Has to come last, because starting and loading may call the hooks too.
    game.hooks.calls.clear();
  }
  static UserResourceData& Owned() { return Manager::UserResourceData; }
  static UserHeroData& Heroes() { return Manager::UserHeroData; }
  static int Amount(CurrencyType type) { return Owned().GetRealCurrency(type).ToInt(); }
  Game game;
};
}  // namespace

TEST_F(Growth, TrainingTakesItsWholePriceOrNothing) {
  // Leaving level 9 costs 100 gems and 3 fire stones.
  Heroes().HeroCardLevelDictionary[Knight] = 9;
  int offers = 0;
  // The subscription is kept in a variable because it stops listening when it is destroyed.
  const Subscription missing = StonesMissing().Listen([&] { ++offers; });
  EXPECT_FALSE(UpgradeHero(Monk));  // not owned
  Owned().AddCurrency(CurrencyType::Gem, 120);
  Owned().AddCurrency(CurrencyType::Gold, 220);
  EXPECT_FALSE(UpgradeHero(Knight));
  EXPECT_EQ(offers, 1);
  // The gems would have sufficed, but without the stones none of them is taken.
  EXPECT_EQ(Amount(CurrencyType::Gem), 120);
  Owned().AddCurrency(CurrencyType::HeroStone_Fire, 3);
  EXPECT_TRUE(UpgradeHero(Knight));
  EXPECT_EQ(Amount(CurrencyType::HeroStone_Fire), 0);
  // The currency log names the level that he leaves and the gems before and after, 120 and 20. The
  // design event names the level that he reaches.
  EXPECT_THAT(game.hooks.calls, Contains("SendResLog(Gem, U_Hero_Knight_09, 120, 20)"));
  EXPECT_THAT(game.hooks.calls, Contains("LogDesignEvent(HeroUpgrade:Knight:010, 0.0)"));

  EXPECT_FALSE(UpgradeHero(Knight));  // at its cap
  // The 200 gold for level 10 were there, so it is the cap that refused, and it took nothing.
  EXPECT_EQ(Amount(CurrencyType::Gold), 220);
  Heroes().HeroCardAwakeDictionary[Knight] = 4;
  EXPECT_TRUE(UpgradeHero(Knight));   // needs no stones
  EXPECT_FALSE(UpgradeHero(Knight));  // 20 of 300
  EXPECT_EQ(Heroes().GetHeroCardLevel(Knight), 11);
  EXPECT_EQ(Amount(CurrencyType::Gold), 20);
  // Neither the cap nor missing gold counts as missing stones, so the offer came only once.
  EXPECT_EQ(offers, 1);
  Owned().AddCurrency(CurrencyType::Gold, 280);
  EXPECT_TRUE(UpgradeHero(Knight));
}

TEST_F(Growth, AKillLeavesPriceAndGoodsTogether) {
  Heroes().HeroCardLevelDictionary[Knight] = 9;
  Owned().AddCurrency(CurrencyType::Gem, 100);
  Owned().AddCurrency(CurrencyType::HeroStone_Fire, 3);
  game.world->Step(1);
  EXPECT_TRUE(UpgradeHero(Knight));
  // Level and gems belong to different parts of the save, and this one frame has to store both.
  // With only one of them, he would have level 10 and still his 100 gems, or level 9 and none.
  game.world->Frame(1 / 60.0);  // the one in which he paid
  game.Kill();
  game.Start();
  EXPECT_EQ(Heroes().GetHeroCardLevel(Knight), 10);
  EXPECT_EQ(Amount(CurrencyType::Gem), 0);
}

TEST_F(Growth, AKillTakesNothingBackThatCostNoMoney) {
  // The reference stays valid through the kills below, because the player's data are static
  // members.
  UserRiftData& rift = Manager::UserRiftData;
  const std::pair<std::function<void()>, std::function<int()>> deeds[] = {
      {[] { AwakenHero(Knight); }, [] { return Heroes().GetHeroCardAwakeLevel(Knight); }},
      {[&] { rift.CombineRiftStone({1}); }, [&] { return rift.GetRiftStoneCount(2); }}};
  Heroes().HeroCardLevelDictionary[Knight] = 1;
  Heroes().HeroCardCountDictionary[Knight] = 2;
  // The dictionaries above were changed directly, so the save is requested here.
  Heroes().Save(true);
  for (int i = 0; i < 2; ++i) rift.AddRiftStone(1);
  // The second deed runs in the game that was restarted after the first, so its two stones must
  // have survived that kill as well.
  for (const auto& [act, done] : deeds) {
    game.world->Frame(1 / 60.0);
    act();
    game.world->Frame(1 / 60.0);
    game.Kill();
    game.Start();
    EXPECT_EQ(done(), 1);
  }
}

TEST_F(Growth, TheFirstTrainingIsTheLessons) {
  const auto train = [&] {
    Heroes().HeroCardLevelDictionary[Knight] = 1;
    return UpgradeHero(Knight);
  };
  // The lesson is done and there is no gold for the price of 10.
  EXPECT_FALSE(train());
  game.Stop();
  // Planted between Stop and Start, so that the running game can't overwrite it. Without the
  // finished lesson, the first training succeeds although he has no gold.
  game.Plant("UserTutorialData", R"({"ClearTutorialList":[]})");
  game.Start();
  EXPECT_TRUE(train());
  EXPECT_FALSE(UpgradeHero(Knight));
}

TEST_F(Growth, CardsAwakenAndSoulStonesInfuse) {
  Heroes().HeroCardAwakeDictionary[Knight] = 3;
  Heroes().HeroCardCountDictionary[Knight] = 1;
  EXPECT_FALSE(AwakenHero(Knight));
  // The last awakening takes two of the seven cards, and the other five become soul stones.
  Heroes().HeroCardCountDictionary[Knight] = 7;
  EXPECT_TRUE(AwakenHero(Knight));
  EXPECT_EQ(Heroes().GetHeroCardCount(Knight), 0);
  EXPECT_EQ(Amount(CurrencyType::HeroSoulStone_Normal), 5);  // what it needs no more
  EXPECT_FALSE(AwakenHero(Knight));

  EXPECT_FALSE(InfuseHero(Knight));  // below its cap
  Heroes().HeroCardLevelDictionary[Knight] = 12;
  // He has 5 soul stones, but the first infusion costs 10 - 4 = 6. With two more he pays and keeps
  // 7 - 6 = 1.
  EXPECT_FALSE(InfuseHero(Knight));
  EXPECT_THAT(game.hooks.calls, Contains("OpenPopup(UIPopup_PurchaseFail)"));
  Owned().AddCurrency(CurrencyType::HeroSoulStone_Normal, 2);
  EXPECT_TRUE(InfuseHero(Knight));  // the first one is cheaper than what the table begins with
  EXPECT_EQ(Amount(CurrencyType::HeroSoulStone_Normal), 1);
  EXPECT_EQ(HeroLevels::Of(Knight).Cap(), 14);
  EXPECT_THAT(game.hooks.calls, Contains("LogDesignEvent(HeroInfusion:Knight:001, 0.0)"));
}

TEST_F(Growth, ARatingCountsWhomItMeans) {
  EXPECT_EQ(PartyRating(), 100);  // of the starters only the Knight has a row here
  EXPECT_EQ(SupportRating(), 2);
  Heroes().AddHero(Monk, 1);
  // The Monk is owned but not in the deck, so only the support rating grows, from 2 to 2 + 3.
  EXPECT_EQ(PartyRating(), 100);
  EXPECT_EQ(SupportRating(), 5);  // who stays at home cheers, too
}

TEST_F(Growth, ThreeTalentsOpenAChestTogether) {
  using enum TalentUpgradeType;
  EXPECT_FALSE(UpgradeTalent(Damage).isRaised);
  EXPECT_THAT(game.hooks.calls, Contains(testing::HasSubstr("OpenPopup(")));  // more money is offered
  Owned().AddCurrency(CurrencyType::Gold, 1000);
  EXPECT_TRUE(UpgradeTalent(Damage).isRaised);
  EXPECT_EQ(Amount(CurrencyType::Gold), 950);

  // Damage was raised to 1 before, so it is now at 10, like HP, and FoodPrice is at 9.
  Manager::AddTalentLv(Damage, 9);
  Manager::AddTalentLv(HP, 10);
  Manager::AddTalentLv(FoodPrice, 9);
  // He has 950 gold and the price is 100, so only the lagging talent stops him.
  EXPECT_FALSE(UpgradeTalent(Damage).isRaised);  // waits for the last one
  EXPECT_FLOAT_EQ(TalentMilestoneProgress(), 29 / 30.f);
  // This makes it 30 of 30 levels: the chest opens, and the progress starts again for the next
  // step.
  const TalentUpgradeResult raise = UpgradeTalent(FoodPrice);
  EXPECT_EQ(raise.milestone, 1);
  EXPECT_EQ(raise.eventName, "R_TalentLv_1");
  EXPECT_EQ(Amount(CurrencyType::Gem), 35);  // before anybody shows it
  EXPECT_EQ(TalentMilestoneProgress(), 0);

  // Where the player's level holds them at 15, nothing opens.
  EXPECT_EQ(UpgradeTalent(HP).milestone, 0);
  Manager::AddTalentLv(HP, 3);
  EXPECT_FALSE(UpgradeTalent(HP).isRaised);  // its level has no row
  // HP is at 15 now. That level has a row, and 760 gold would pay its 150, so the player's level
  // is what refuses.
  Manager::AddTalentLv(HP, 1);
  EXPECT_FALSE(UpgradeTalent(HP).isRaised);
  EXPECT_EQ(Amount(CurrencyType::Gem), 35);

  // AddTalentLv adds levels instead of setting them, hence the difference to 20.
  for (const TalentUpgradeType type : {Damage, HP, FoodPrice})
    Manager::AddTalentLv(type, 20 - Manager::GetTalentLv(type));
  EXPECT_EQ(TalentMilestoneProgress(), 1);  // no chest is left
}
