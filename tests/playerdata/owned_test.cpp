/*
 * Checks what the player owns: heroes with their cards and decks, the restaurant with its dishes
 * and tips, and the ratings and prices that the tables calculate from these. The fixture fills a
 * small character table and starts a new game with five starting heroes. Other tables are filled
 * only in the tests that need them. Two tests put an older save in place with RestartWith and
 * check how it is converted while loading.
 */
#include <gmock/gmock.h>

#include "playerdata/game.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/relic.h"
#include "tables/restaurant.h"
#include "tables/skill.h"
#include "tables/talent.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum CharacterType;
using Manager = UserDataManager;

namespace {
// The tests share static player data through the short accessors below, which stay usable after a
// restart.
class OwnedTest : public testing::Test {
 protected:
  OwnedTest() {
    // The upgrade rows give the caps: level 10 without awakenings, 20 with one and 22 with two.
    // Three of the starting heroes have empty rows and so no rating.
    game.FillTable<Table_Character>(R"({
      "CharacterData": [{"CharacterType": "Knight", "Type": "Fire", "Rating": 10, "Damage": 40},
                        {"CharacterType": "Chef", "Type": "Water", "Rating": 20},
                        {"CharacterType": "IceMage"}, {"CharacterType": "Thief"}, {"CharacterType": "Archer"},
                        {"CharacterType": "Monk", "Tier": "Epic", "Type": "Fire", "Rating": 100}],
      "CharacterUpgradeData": [{"Tier": "Normal", "Level": 10}, {"Tier": "Normal", "Level": 20, "NeedAwakeLevel": 1},
                               {"Tier": "Normal", "Level": 22, "NeedAwakeLevel": 2}],
      "CharacterUpgradeDamageData": [{"Tier": "Normal", "DamageUp": 10}],
      "CharacterInfusionData": [{"Tier": "Normal", "DamageUp": 50}],
      "CharacterAwakeData": [{"Tier": "Normal", "Level": 0, "NeedCardCount": 2},
                             {"Tier": "Normal", "Level": 1, "NeedCardCount": 2},
                             {"Tier": "Normal", "Level": 2, "NeedCardCount": 2},
                             {"Tier": "Normal", "Level": 3, "NeedCardCount": 2}]})");
    // Drops what the tables above have logged, so that only the tests' own errors remain.
    game.reports.clear();
    game.Start();
  }
  static UserHeroData& Heroes() { return Manager::UserHeroData; }
  static UserRestaurantData& Restaurant() { return Manager::UserRestaurantData; }
  static int Amount(CurrencyType type) { return Manager::UserResourceData.GetCurrency(type).ToInt(); }
  // Restarts the game with this part in the save.
  void RestartWith(const std::string& part, const std::string& json) {
    Manager::Instance()->LoadComplete();
    // Stop must come before the write: it closes the store, and the old game can't save over the
    // new part afterwards. The part is encrypted with the key in the stopped game's folder, so
    // that Start can read it.
    game.Stop();
    game.WriteSavedPart(part, json);
    game.Start();
  }

  GameFixture game;
};
}  // namespace

TEST_F(OwnedTest, CardsAwakenHeroes) {
  // These are the starting heroes, in this order, which is also that of the first decks.
  EXPECT_EQ(Heroes().HeroCardLevelDictionary.Keys(), std::vector({Knight, Chef, IceMage, Thief, Archer}));
  Heroes().AddHeroCard(Monk, 3);
  // The second gift adds to the count, but the hero is listed as new only once. Owning him starts
  // at level 1 and uses up no card.
  Heroes().AddHeroCard(Monk, 1);
  EXPECT_THAT(Heroes().NewHeroCardList, ElementsAre(Monk));
  EXPECT_EQ(Heroes().GetHeroCardCount(Monk), 4);
  EXPECT_EQ(Heroes().GetHeroCardLevel(Monk), 1);
  // Removing more cards than there are leaves 0, not a negative count.
  Heroes().RemoveHeroCard(Monk, 10);
  EXPECT_EQ(Heroes().GetHeroCardCount(Monk), 0);

  // Each awakening takes two cards. The last one turns the remaining cards and all later ones into soul stones.
  Heroes().AddHeroCard(Knight, 9);
  for (int awakening = 1; awakening <= 4; ++awakening) {
    EXPECT_TRUE(Heroes().CheckAwakeHeroCard(Knight));
    Heroes().UpgradeAwakeHeroCard(Knight);
    EXPECT_EQ(Heroes().GetHeroCardAwakeLevel(Knight), awakening);
    EXPECT_EQ(Heroes().GetHeroCardCount(Knight), awakening < 4 ? 10 - 2 * awakening : 0);
  }
  EXPECT_EQ(Amount(CurrencyType::HeroSoulStone_Normal), 2);
  Heroes().AddHeroCard(Knight, 5);
  EXPECT_EQ(Heroes().GetHeroCardCount(Knight), 0);
  // The five later cards skip the count and join the 2 stones.
  EXPECT_EQ(Amount(CurrencyType::HeroSoulStone_Normal), 7);
  for (const CharacterType type : {Knight, Chef, Rose}) {  // fully awake; without cards; not owned
    Heroes().UpgradeAwakeHeroCard(type);
    // This only raises the level of an owned hero. It asks no price, so the Chef goes from 1 to 2.
    Heroes().UpgradeLevelHeroCard(type);
  }
  EXPECT_EQ(Heroes().GetHeroCardAwakeLevel(Knight), 4);
  EXPECT_EQ(Heroes().GetHeroCardAwakeLevel(Chef), 0);
  EXPECT_EQ(Heroes().GetHeroCardLevel(Chef), 2);
  EXPECT_EQ(Heroes().GetHeroCardLevel(Rose), 0);
}

TEST_F(OwnedTest, HeroIsOnlyOnceInADeck) {
  const auto deck = [](int no) {
    std::vector<CharacterType> heroes;
    for (int slot = 1; slot <= 5; ++slot) heroes.push_back(Heroes().GetDeck(no, slot));
    return heroes;
  };
  int changes = 0;
  Subscription subscription = PlayerDataChanged(PlayerTopic::Deck).Listen([&] { ++changes; });
  // The Chef already stands in slot 2, so he trades places with the Thief from slot 4 instead of
  // appearing twice.
  Heroes().SwapDeck(1, 4, Chef);
  EXPECT_THAT(deck(1), ElementsAre(Knight, Thief, IceMage, Chef, Archer));
  // The Monk isn't in the deck yet, so he replaces the Chef, who leaves it. Doing the same again
  // changes nothing.
  Heroes().SwapDeck(1, 4, Monk);
  Heroes().SwapDeck(1, 4, Monk);
  EXPECT_THAT(deck(1), ElementsAre(Knight, Thief, IceMage, Monk, Archer));
  // Each deck is separate: the second one still has its first order.
  EXPECT_THAT(deck(2), ElementsAre(Knight, Chef, IceMage, Thief, Archer));
  EXPECT_TRUE(Heroes().IsEquip(Monk));
  Heroes().SetCurrenctDeckNo(3);
  // Only the current deck counts, and the Monk is in deck 1.
  EXPECT_FALSE(Heroes().IsEquip(Monk));
  // Three swaps and the change of the deck; the repeated swap counts too.
  EXPECT_EQ(changes, 4);
  // The name belongs to the current deck and must come back exactly as typed, so it may not be
  // used as a format string.
  Heroes().SetDeckName("{0} %s");
  EXPECT_EQ(Heroes().GetDeckName(3), "{0} %s");
  // A deck without a name shows its number.
  EXPECT_EQ(Heroes().GetDeckName(1), "1");
}

TEST_F(OwnedTest, OldHeroDataIsRepaired) {
  // The save is from before the awakenings. One hero no longer exists, and a deck is incomplete.
  RestartWith("UserHeroData", R"({"CurrentDeckNo": 9, "HeroDeckDictionary": {"2": {"1": 12002, "2": 10001}},
      "HeroCardCountDictionary": {"Knight": {"Value": 3}, "Chef": {"Value": 1}, "Rose": {"Value": 1}},
      "HeroCardLevelDictionary": {"Knight": {"Value": 25}, "Chef": {"Value": 1}, "Rose": {"Value": 50}}})");
  // Level 25 is beyond the last row. The Knight gets level 22 and the two awakenings that this
  // level needs, although his three cards would pay for only one.
  EXPECT_EQ(Heroes().GetHeroCardAwakeLevel(Knight), 2);
  EXPECT_EQ(Heroes().GetHeroCardLevel(Knight), 22);
  EXPECT_EQ(Heroes().GetHeroCardAwakeLevel(Chef), 0);
  // Rose has no table row to be checked against, so her level stays as it was saved.
  EXPECT_EQ(Heroes().GetHeroCardLevel(Rose), 50);
  // 9 is reduced to the last deck.
  EXPECT_EQ(Heroes().CurrentDeckNo, 5);
  // The two saved heroes keep their slots, and the free ones are filled with starting heroes who
  // aren't in the deck yet. The Knight is skipped because he is already there.
  const UserHeroData::Deck repaired = {{1, Monk}, {2, Knight}, {3, Chef}, {4, IceMage}, {5, Thief}};
  EXPECT_EQ(Heroes().GetDeck(2), repaired);
  EXPECT_EQ(Heroes().StageClearHeroList.size(), 5u);
  EXPECT_EQ(Heroes().ConvertHero, 1);

  RestartWith("UserHeroData", R"({"HeroCardCountDictionary": {"Knight": {"Value": 3}},
      "HeroCardLevelDictionary": {"Knight": {"Value": 5}}, "HeroCardAwakeDictionary": {"Knight": {"Value": 4}}})");
  // ConvertHero ends at 1 for a save without awakenings, and at 2 for this one, which has them and
  // spare cards of a fully awakened hero.
  EXPECT_EQ(Heroes().ConvertHero, 2);
}

TEST_F(OwnedTest, RestaurantDataBelongsToItsChapter) {
  // A negative number is refused and leaves no entry.
  Restaurant().AddOpenFacilityList(FacilityType::Table, -1, 1);
  EXPECT_THAT(Restaurant().GetOpenFacilityList(1), IsEmpty());
  Manager::SetSelectedChapterNo(4);
  Restaurant().AddOpenFacilityList(FacilityType::Table, 2, 3);
  // Type, number and chapter together find a level, so the fire pit with the same number isn't
  // open.
  EXPECT_EQ(Restaurant().GetOpenFacilityLevel(FacilityType::Table, 2), 3);
  EXPECT_EQ(Restaurant().GetOpenFacilityLevel(FacilityType::FirePit, 2), 0);
  Restaurant().AddTableGold(1, 150);
  Restaurant().AddTableGold(1, 50);
  Manager::SetSelectedChapterNo(1);
  EXPECT_EQ(Restaurant().GetOpenFacilityLevel(FacilityType::Table, 2), 0);
  // With the chapter as first argument, another chapter can be read without selecting it.
  EXPECT_EQ(Restaurant().GetOpenFacilityLevel(4, FacilityType::Table, 2), 3);
  // Table 1 of this chapter is empty. The 200 gold wait at table 1 of chapter 4.
  Restaurant().CollectTableGold(1);
  EXPECT_EQ(Amount(CurrencyType::Gold), 0);
  Manager::SetSelectedChapterNo(4);
  EXPECT_EQ(Restaurant().GetTableGold(1), 200);
  Restaurant().CollectTableGold(1);
  // The first call has emptied the table, so the second one pays nothing.
  Restaurant().CollectTableGold(1);
  EXPECT_EQ(Amount(CurrencyType::Gold), 200);

  Restaurant().AddRestaurantTime(1.5);
  Restaurant().AddRestaurantTime(1);
  game.callbackRecorder.calls.clear();
  Restaurant().LogRestaurantTime();
  // Both times are reported in one call as 1.5 + 1 under the selected chapter, and the counter
  // starts again at 0.
  EXPECT_THAT(game.callbackRecorder.calls, ElementsAre("LogDesignEvent(Restaurant:PlayTime:4:1, 2.5)"));
  EXPECT_EQ(Restaurant().RestaurantTime, 0);
}

TEST_F(OwnedTest, NewDishesAreAnnouncedOnce) {
  int signals = 0;
  Subscription subscription = PlayerDataChanged(PlayerTopic::Food).Listen([&] { ++signals; });
  for (int i = 0; i < 2; ++i) Restaurant().OpenRestaurantFood(CurrencyType::Food_1001);
  Manager::UserResourceData.AddCurrency(CurrencyType::Food_1001, 1);
  Manager::UserResourceData.AddCurrency(CurrencyType::Ingd_1001, 1);
  // Opening the dish a second time, receiving it as a currency and receiving an ingredient are all
  // silent.
  EXPECT_EQ(signals, 1);
  EXPECT_THAT(Restaurant().GetNewFoodList(), ElementsAre(CurrencyType::Food_1001));
  Restaurant().ClearNewFoodList();
  // The dish stays known after the list is cleared, so it isn't new again. The flag for the popup
  // is separate and outlives the list.
  Restaurant().OpenRestaurantFood(CurrencyType::Food_1001);
  EXPECT_FALSE(Restaurant().IsNewFood());
  EXPECT_TRUE(Restaurant().IsNewFoodPopup());
}

TEST_F(OwnedTest, OldRestaurantDataIsConverted) {
  RestartWith("UserRestaurantData", R"({"LastManageTimeDictionary": {"1": 500, "2": 300},
      "IngredientDictionary": {"Ingd_1001": {"Value": 7}, "Gold": {"Value": 5}},
      "FoodLevelDictionary": {"1": {"Food_1002": {"Value": 9}, "Lunch": {"Value": 1}},
                              "3": {"Food_2003": {"Value": 4}, "Food_2004": {"Value": 1}, "Food_3004": {"Value": 2}}}})");
  // Ingredients move into the currencies. Gold isn't an ingredient, so it isn't paid out and stays
  // behind in the old dictionary.
  EXPECT_EQ(Amount(CurrencyType::Ingd_1001), 7);
  EXPECT_EQ(Amount(CurrencyType::Gold), 0);
  EXPECT_THAT(Restaurant().IngredientDictionary.Keys(), ElementsAre("Gold"));
  // The old levels don't become amounts: a dish of level 9 is owned once. Food_2003 in chapter 3
  // turns into Food_3003, while Food_2004 keeps its name, since Food_3004 is in that chapter too.
  // The unknown name "Lunch" does no harm.
  for (const CurrencyType food : {CurrencyType::Food_1002, CurrencyType::Food_3003, CurrencyType::Food_2004})
    EXPECT_EQ(Amount(food), 1) << Name(food);
  EXPECT_EQ(Amount(CurrencyType::Food_2003), 0);
  // One time replaces those of the chapters; of 500 and 300 it is the smaller one.
  EXPECT_EQ(*Restaurant().LastManageTime, 300);

  // After the first start, the times of the old save aren't used again.
  Restaurant().SetLastManageTime();
  const int now = *Restaurant().LastManageTime;
  Manager::Instance()->LoadComplete();
  game.Stop();
  game.Start();
  EXPECT_GE(*Restaurant().LastManageTime, now);
  // Still 7 and not 14, so a second start doesn't convert the ingredients again.
  EXPECT_EQ(Amount(CurrencyType::Ingd_1001), 7);
}

TEST_F(OwnedTest, TablesUseThePlayersData) {
  const Table_Character& heroes = *Table_Character::Instance();
  const CharacterData& knight = *heroes.GetCharacterData(Knight);
  for (const auto& [awakening, level, infusion, rating] :
       {std::tuple{4, 1, 0, 25.f}, {2, 1, 0, 18.f}, {9, 1, 0, 25.f}, {0, 11, 0, 20.f}, {0, 1, 1, 15.f}}) {
    // All three are set each time, so that no case inherits from the one before.
    Heroes().HeroCardAwakeDictionary[Knight] = awakening;
    Heroes().HeroCardLevelDictionary[Knight] = level;
    Heroes().HeroCardInfusionDictionary[Knight] = infusion;
    // The base rating is 10. Ten levels above the first add 10% each, which gives 20, and an
    // infusion adds 50%, which gives 15. Nine awakenings count like four.
    EXPECT_FLOAT_EQ(knight.GetRating(), rating);
    // Only the infusion raises this damage, 40 * 1.5 = 60; levels and awakenings leave it alone.
    EXPECT_FLOAT_EQ(knight.GetDamage(), infusion ? 60 : 40);
  }

  game.FillTable<Table_Talent>(R"({"TalentData": [{"Step": 1, "Level": 0, "FoodValue": 150}]})");
  game.FillTable<Table_Food>(R"({
      "FoodData": [{"Chapter": 1, "FoodID": "Food_1001", "ReqType": "Ingd_1001", "PriceValue": "999"}],
      "IngredientData": [{"Chapter": 1, "IngredientID": "Ingd_1001", "Tier": "Epic"}]})");
  const Table_Food& foods = *Table_Food::Instance();
  // The talent sells at 150%: 999 * 1.5 = 1498.5, and the fraction is dropped.
  EXPECT_EQ(foods.GetFoodPriceData(CurrencyType::Food_1001), 1498);
  // A dish without a row costs 0.
  EXPECT_EQ(foods.GetFoodPriceData(CurrencyType::Food_1002), 0);
  EXPECT_FALSE(foods.IsOpenRestaurantFood());
  Manager::UserResourceData.AddCurrency(CurrencyType::Food_1001, 1);
  EXPECT_TRUE(foods.IsOpenRestaurantFood());
}

TEST_F(OwnedTest, RelicRatingDependsOnTheDeck) {
  game.FillTable<Table_Skill>(
      R"({"SkillData": [{"CharacterType": "Knight", "Step": 1, "CoolTime": 6, "Value02": 2, "Value10": 4},
                                           {"CharacterType": "Knight", "Step": 3, "CoolTime": 6, "Value02": 2}]})");
  // The deck has the Knight (rating 10, Fire), the Chef (rating 20, Water), and three heroes without a table row.
  struct Case {
    // The targets depend on the ability: the type of a hero, a number of stars, or a hero and the
    // step of his skill.
    const char *ability, *target01, *target02;
    float amount, rating;
  };
  // The deck's ratings add up to 30, so 10% more damage for all is worth 3, and for Water alone
  // 10% of the Chef's 20. The Monk isn't in the deck and adds nothing. Step 3 has no Value10, so
  // penetration must give 0 there instead of dividing by it. A food price doesn't help in a fight.
  for (const Case& c : std::initializer_list<Case>{{"IG_Wall_HP", "", "", 3, 2},
                                                   {"IG_Exp_Reroll", "", "", 3, 15},
                                                   {"IG_All_Dmg", "", "", 10, 3},
                                                   {"IG_All_CDmg", "", "", 50, 3},
                                                   {"IG_Star_Dmg", "3", "", 50, 3},
                                                   {"IG_Type_Dmg", "Water", "", 10, 2},
                                                   {"IG_Type_Dmg", "Fire", "Water", 10, 3},
                                                   {"IG_Type_CDmgRatio", "Grass", "Fire", 10, 2},
                                                   {"Skill_Damage", "Knight", "1", 50, 2},
                                                   {"Skill_Damage", "Monk", "1", 50, 0},
                                                   {"Skill_CoolTime", "Knight", "3", 4, 1},
                                                   {"Skill_CoolTime", "Knight", "3", 0, 0},
                                                   {"Skill_ProjectileCount", "Knight", "1", 1, 2},
                                                   {"Skill_PenetrateCount", "Knight", "1", 2, 2},
                                                   {"Skill_PenetrateCount", "Knight", "3", 2, 0},
                                                   {"Skill_Upgrade_Both", "Knight", "3", 50, 11},
                                                   {"OG_FoodPrice_All", "", "", 50, 0}}) {
    // AddRating adds to the variable that it is given, so each case begins at 0.
    float rating = 0;
    TableRelicItemData().AddRating(*Parse<UpgradeAbilityType>(c.ability), c.target01, c.target02, c.amount, rating);
    EXPECT_FLOAT_EQ(rating, c.rating) << c.ability << " " << c.amount;
  }
  // The default ability grows with the level. Each tier up to the relic's own adds its bonus.
  game.FillTable<Table_Relic>(R"({"RelicInfo": [
      {"ID": 1000005, "RealID": 5, "DefaultAbility": "IG_Wall_Miss", "DefaultRate": 9, "Ability": "IG_Wall_Miss", "Rate": 100},
      {"ID": 2000005, "RealID": 5, "DefaultAbility": "IG_Wall_Miss", "DefaultRate": 2, "Ability": "IG_Wall_Miss", "Rate": 10}]})");
  // Both rows share the RealID 5. At level 3 the relic's own default rate gives 2 * 3 = 6, and the
  // bonuses of both tiers add 100 + 10. The default rate 9 of the lower tier isn't used.
  EXPECT_FLOAT_EQ(Table_Relic::Instance()->GetRelicData(2000005)->GetRating(3), 116);
}
