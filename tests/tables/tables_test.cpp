// Tests of the classes that read and find design data. tests/assets checks the data itself.
#include <gmock/gmock.h>

#include "allocations.h"
#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "foundation/runtime/localize_manager.h"
#include "logged_errors.h"
#include "tables/ability_text.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "tables/monster.h"
#include "tables/profile.h"
#include "tables/progress.h"
#include "tables/relic.h"
#include "tables/restaurant.h"
#include "tables/shop.h"
#include "tables/skill.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tables/table_data_manager.h"
#include "tables/talent.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;

namespace {
// Creates a table with these rows. Rows may leave out fields.
template <class T>
std::unique_ptr<T> Load(std::string text) {
  auto table = std::make_unique<T>();
  Read(*table, *DataFile::Parse(std::move(text), "table.json")->Root());
  // Must follow the reading, because the lookups and the reports of wrong rows that the tests
  // check depend on the rows being there.
  table->Initialize();
  return table;
}
}  // namespace

TEST(Tables, UseTheFirstRowOfARepeatedKeyAndReportTheOthers) {
  // Has to exist before the tables are loaded, because they report repeated keys while loading.
  LoggedErrors reports;
  const auto quests = Load<Table_Quest>(R"({
    "DailyQuest": [{"QuestID": 1, "GoalCount": "2k"}, {"QuestID": 1, "GoalCount": "9"}],
    "DailyAttendance": [{"Day": 1, "RewardType01": "Gem", "RewardCount01": "50"}, {"Day": 28}]})");
  // The first row counts, so the goal is 2k = 2000 and not 9.
  EXPECT_EQ(quests->GetTableDailyQuestData(1)->Goal, 2000);
  // The last day comes from the Day of the rows and not from their number. The days in between
  // have no row and give null.
  EXPECT_EQ(quests->MaxAttendanceDay, 28);
  EXPECT_EQ(quests->GetTableDailyAttendance(1)->RewardDictionary[CurrencyType::Gem], 50);
  EXPECT_EQ(quests->GetTableDailyAttendance(2), nullptr);

  const auto texts = Load<Table_Language>(R"({
    "Stage": [{"Key": "a", "ENG": "stage"}], "CharacterComment": [{"Key": "a", "KOR": "말", "ENG": "comment"}]})");
  // The key is in two lists. The row of CharacterComment is used, although Stage comes first in
  // this text, so the order in the file doesn't decide.
  EXPECT_EQ(texts->GetLanguage("a", LanguageType::ENG), "comment");
  EXPECT_EQ(texts->GetLanguage("a", LanguageType::KOR), "말");
  // An unknown key gives a visible dash instead of an empty text.
  EXPECT_EQ(texts->GetLanguage("b"), "-");

  const auto dungeons = Load<Table_Dungeon>(R"({"DungeonData_Gold": [{"Level": 1}, {"Level": 1}]})");
  // One report for each table, in the order in which they were loaded. Each names the key that is
  // repeated.
  EXPECT_THAT(reports, ElementsAre("Table Quest Error : 1", "The key 'a' is duplicated.",
                                   HasSubstr("Table_Dungeon Error : Dungeon_Gold_1")));
}

// Downloaded tables may contain any sensible value. But a typing error in them must not freeze the game.
TEST(Tables, LimitOnlyNumbersThatTheGameLoopsOver) {
  LoggedErrors reports;
  const auto shop = Load<Table_Shop>(R"({
    "ShopPackageData": [{"ShopID": "a", "PriceType": "InApp", "Period": 2592000, "RewardType01": "Gold", "RewardValue01": "5z",
      "RewardType02": "Ingd_1001", "RewardValue02": "5k"},
      {"ShopID": "b", "PriceType": "InApp", "RewardType01": "Hero_Card_Count", "RewardValue01": "5b", "RewardType02": "Gem", "RewardValue02": "-5"}],
    "ShopPriceData": [{"ShopID": "c", "PriceType": "InApp", "RewardType": "Relic_Gold", "RewardValue": "5b"}]})");
  EXPECT_EQ(shop->ShopPackageData[0].Period, 30 * 86400);
  // Amounts of ordinary currencies are kept, however large they are, as they are simply added.
  EXPECT_GT(shop->ShopPackageData[0].RewardDictionary[CurrencyType::Gold], BigInteger::Power(1000, 20));
  EXPECT_EQ(shop->ShopPackageData[0].RewardDictionary[CurrencyType::Ingd_1001], 5000);
  // Cards are limited to 1000, because 5b of them would be handled one by one. The negative amount
  // of gems is left out completely.
  EXPECT_THAT(shop->ShopPackageData[1].RewardDictionary, ElementsAre(Pair(CurrencyType::Hero_Card_Count, 1000)));
  EXPECT_EQ(shop->ShopPriceData[0].Reward, 1000);
  // One report for each corrected value: the cards, the negative gems and the relics. The long
  // Period and the large amounts of gold and ingredients cause none.
  EXPECT_EQ(reports.size(), 3);

  // A repetition far beyond any sensible number is dropped to 0 instead of being cut to a maximum.
  EXPECT_EQ(Load<Table_InGameStage_Wave>(R"({"StageSpawnInfo_Common": [{"SpawnRepeat": 1000000}]})")
                ->StageSpawnInfo_Common[0]
                .SpawnRepeat,
            0);
  // The row is rejected, so there is no talent data at all, not even for level 1.
  EXPECT_EQ(Load<Table_Talent>(R"({"TalentData": [{"Level": 2000000000, "CurrencyValue": "1"}]})")->GetTalentData(1),
            nullptr);
  GameConfigManager config;
  Read(config, *DataFile::Parse(R"({"EnergyRefillTime": -1, "DefaultCriticalChance": 0,
    "UpdateMailRewards": [{"UpdateNo": 1, "RewardList": [{"RewardNo": 2, "RewardAmount": 500}]}]})",
                                "config")
                    ->Root());
  // A negative time is replaced by 120. The chance of 0 and the reward of 500 in the same text are
  // valid and stay as they are.
  EXPECT_EQ(config.EnergyRefillTime, 120);
  EXPECT_EQ(config.UpdateMailRewards[0].RewardList[0].RewardAmount, 500);
  // The three new reports belong to the wave, the talent and the refill time.
  EXPECT_EQ(reports.size(), 3 + 3);
}

// Items that a player owns, has bought or has reached must exist in the next tables, too.
TEST(Tables, CanAddRowsButNotRemoveThem) {
  // Reads the same folder twice. The second copy plays the role of the next tables and is changed
  // below, while the first stays as it is.
  const auto presentTables = TableDataManager::ReadFolder(AssetPath("tables")),
             newTables = TableDataManager::ReadFolder(AssetPath("tables"));
  // Removes the last row of one list, asks for the error and puts the row back, so that the next
  // check starts with complete tables again. The types of the table and its rows follow from the
  // pointer to the member.
  const auto findErrorWithout = [&]<class Table, class Row>(std::vector<Row> Table::*rows) {
    for (const auto& table : newTables)
      if (auto* found = dynamic_cast<Table*>(table.get())) {
        // A copy, because the row in the list is destroyed when it is removed.
        const Row lastRow = (found->*rows).back();
        (found->*rows).pop_back();
        const std::string error = TableDataManager::GetMissingRowError(presentTables, newTables);
        (found->*rows).push_back(lastRow);
        return error;
      }
    // Differs from each expected text, so a table that isn't in the folder makes the check fail
    // instead of passing unnoticed.
    return std::string("no such table");
  };
  EXPECT_THAT(findErrorWithout(&Table_Character::CharacterData), HasSubstr("Table_Character CharacterData lacks "));
  EXPECT_THAT(findErrorWithout(&Table_Character::CharacterAwakeAbilityData),
              HasSubstr("Table_Character CharacterAwakeAbilityData lacks "));
  EXPECT_THAT(findErrorWithout(&Table_Skill::SkillData), HasSubstr("Table_Skill SkillData lacks "));
  EXPECT_THAT(findErrorWithout(&Table_Shop::GotchaRatio), HasSubstr("Table_Shop GotchaRatio lacks "));
  EXPECT_THAT(findErrorWithout(&Table_Relic::RelicInfo), HasSubstr("Table_Relic RelicInfo lacks "));
  // The message also names the key field and the missing value, so that the row can be found.
  EXPECT_THAT(findErrorWithout(&Table_Food::FoodData), HasSubstr("Table_Food FoodData lacks FoodID Food_"));
  EXPECT_THAT(findErrorWithout(&Table_Restaurant::Restaurant_Table),
              HasSubstr("Table_Restaurant Restaurant_Table lacks "));
  EXPECT_THAT(findErrorWithout(&Table_Profile::Frame), HasSubstr("Table_Profile Frame lacks ProfileID \"Frame_"));
  EXPECT_THAT(findErrorWithout(&Table_Profile::Name), HasSubstr("Table_Profile Name lacks ProfileID \"Name_"));
  EXPECT_THAT(findErrorWithout(&Table_Shop::ShopPackageData), HasSubstr("Table_Shop ShopPackageData lacks "));
  EXPECT_THAT(findErrorWithout(&Table_Talent::TalentData), HasSubstr("Table_Talent TalentData lacks "));
  EXPECT_THAT(findErrorWithout(&Table_Quest::DailyAttendance), HasSubstr("Table_Quest DailyAttendance lacks "));
  EXPECT_THAT(findErrorWithout(&Table_InGameStage::StageInfo), HasSubstr("Table_InGameStage StageInfo lacks "));
  // Nothing that a player owns refers to a tip, so tips may be removed.
  EXPECT_EQ(findErrorWithout(&Table_Tips::Tips), "");
  // Additional rows are allowed. This one stays in the list for the checks below.
  for (const auto& table : newTables)
    if (auto* relics = dynamic_cast<Table_Relic*>(table.get())) relics->RelicInfo.push_back({.ID = 9999999});
  EXPECT_EQ(TableDataManager::GetMissingRowError(presentTables, newTables), "");
  // No row is missing here, but two have exchanged their numbers. The comparison must therefore
  // look at the ProfileID and the Index together.
  for (const auto& table : newTables)
    if (auto* profile = dynamic_cast<Table_Profile*>(table.get()))
      std::swap(profile->Frame[0].Index, profile->Frame[1].Index);  // would exchange frames that players own
  EXPECT_THAT(TableDataManager::GetMissingRowError(presentTables, newTables), HasSubstr("Table_Profile Frame lacks "));
}

TEST(Tables, FindAchievementsByCategoryAndStep) {
  const auto table = Load<Table_Achievement>(R"({"Common": [
    {"AchieveCategory": "MonsterKill", "Step": 1, "GoalCount": "100", "RewardType01": "Gem", "RewardCount01": "5"},
    {"AchieveCategory": "MonsterKill", "Step": 2, "GoalCount": "1k"},
    {"AchieveCategory": "FoodRecipe", "Step": 1, "GoalCount": "1001"}]})");
  // The step selects the row within its category, so this is the second row with 1k = 1000.
  EXPECT_EQ(table->GetTableAchievementData(QuestType::Common, 0, UserEventType::MonsterKill, 2)->Goal, 1000);
  // For recipes, the number in GoalCount isn't an amount: 1001 gives a goal of 1.
  EXPECT_EQ(table->GetTableAchievementData(QuestType::Common, 0, UserEventType::FoodRecipe, 1)->Goal, 1);
  // Counts all steps, while the list of categories below names each category once, in the order of
  // the rows.
  EXPECT_EQ(table->GetAchievementCount(QuestType::Common, 0), 3);
  EXPECT_THAT(table->GetAchievementCategoryList(QuestType::Common, 0),
              ElementsAre(UserEventType::MonsterKill, UserEventType::FoodRecipe));
  EXPECT_THAT(table->GetAchievementNoList(QuestType::Stage), IsEmpty());
}

TEST(Tables, FindStagesAndTheirRewards) {
  const auto table = Load<Table_InGameStage>(R"({
    "StageInfo": [{"Chapter": 3, "StageNo": 1, "Goblin_Min": "100", "Goblin_Max": "2k"}, {"Chapter": 3, "StageNo": 10},
                  {"Chapter": 901, "StageNo": 1, "Type": "Dungeon_Stone"}, {"Chapter": 2147483647, "StageNo": 1}],
    "StageExpInfo": [{"Level": 1, "Exp": 1}, {"Level": 5, "Exp": 5}, {"Level": 10, "Exp": 10}],
    "StageRiftStoneDropInfo": [{"Stage": 1, "Level_01": 1, "Level_03": 3, "Ratio_04": 1}]})");
  // A stage number behind the end gives the last stage of the chapter, whereas a chapter without
  // rows gives null.
  EXPECT_EQ(table->GetInGameStageInfoData(3, 99)->StageNo, 10);
  EXPECT_EQ(table->GetInGameStageInfoData(4, 1), nullptr);
  // Neither the dungeon in chapter 901 nor the extreme number counts as a chapter that the player
  // can reach.
  EXPECT_EQ(table->MaxChapter, 3);
  // The last row that isn't above the level applies: level 4 still uses the row of level 1, and
  // level 7 that of level 5. Below the first row there is no experience, and above the last one it
  // stays at 10.
  for (const auto& [level, exp] : std::map<int, float>{{-1, 0}, {0, 0}, {1, 1}, {4, 1}, {7, 5}, {99, 10}})
    EXPECT_EQ(table->GetStageLevelExp(level), exp) << level;
  std::string variants;
  // The variants repeat after five floors as 1, 2, 1, 2, 3. Floor 6 therefore starts again with 1,
  // and floor 10 has 3 like floor 5.
  for (const int floor : {1, 2, 3, 4, 5, 6, 10}) variants += std::to_string(table->GetInfinityTowerStageIndex(floor));
  EXPECT_EQ(variants, "1212313");
  // A row without this level leaves its ratio to the others.
  EXPECT_EQ(table->GetStageRiftStoneDropInfoData(1)->GetRiftStoneLevel(), 3);
  // The value is random, so it is drawn repeatedly. Both limits, 100 and 2k, are allowed results.
  for (int i = 0; i < 100; ++i) {
    const BigInteger value = table->GetInGameStageInfoData(3, 1)->GetGoblinValue();
    EXPECT_TRUE(value >= 100 && value <= 2000);
  }
}

TEST(Tables, KeepWavesOfTheSameSecondInTheOrderOfTheirLists) {
  // The two rows give the same time in different ways, as 60 seconds and as 1 minute. They must
  // end up in one entry of the schedule.
  const auto table = Load<Table_InGameStage_Wave>(R"({
    "StageSpawnInfo_v1": [{"Index": 7, "Sec": 60, "No": 2}], "StageSpawnInfo_Common": [{"Index": 7, "Min": 1, "No": 1}]})");
  const auto& schedule = table->GetInGameStageSpawnInfoData(7);
  ASSERT_EQ(schedule.size(), 1);
  // The wave of the common list comes first, although the other list stands first in the text.
  EXPECT_EQ((*schedule.Find(60))[0]->No, 1);
  EXPECT_EQ((*schedule.Find(60))[1]->No, 2);
  // An unknown index gives an empty schedule, so callers can loop over it without a check.
  EXPECT_TRUE(table->GetInGameStageSpawnInfoData(8).empty());
}

TEST(Tables, FindTheFirstStageOfAMonster) {
  const auto table = Load<Table_Monster>(R"({"MonsterData": [
    {"Chapter": 2, "Stage": 3, "No": 1, "MonsterType": "Normal_Bat", "DropItemID01": "Ingd_2001"},
    {"Chapter": 1, "Stage": 8, "No": 199, "MonsterType": "Normal_Bat", "DropItemID01": "Ingd_1001"},
    {"Chapter": 899, "Stage": 1, "No": 1, "MonsterType": "Normal_Slime_Green"},
    {"Chapter": 900, "Stage": 1, "No": 1, "MonsterType": "Dungeon_Stone"}]})");
  // The bat first appears in stage 8 of chapter 1, so it is available from level 8 and not at
  // level 7. It is listed once, although it has two rows.
  EXPECT_THAT(table->GetRandomMonsterList(MonsterRole::Ordinary, 8), ElementsAre(MonsterType::Normal_Bat));
  EXPECT_THAT(table->GetRandomMonsterList(MonsterRole::Ordinary, 7), IsEmpty());
  // The result is the lowest chapter among all rows of the monster, not that of the first row.
  // Chapter 899 still counts, but 900 doesn't, which leaves 0 for a monster that appears only
  // there.
  EXPECT_EQ(table->GetShowMinimumLevel(MonsterType::Normal_Bat), 1);
  EXPECT_EQ(table->GetShowMinimumLevel(MonsterType::Normal_Slime_Green), 899);
  EXPECT_EQ(table->GetShowMinimumLevel(MonsterType::Dungeon_Stone), 0);
  // Unlike the chapter, the dropped item comes from the first row in the list, even though the
  // second belongs to an earlier chapter.
  EXPECT_EQ(table->GetMonsterDropItem(MonsterType::Normal_Bat), CurrencyType::Ingd_2001);
}

TEST(Tables, GetTheRoleOfAMonsterFromItsNumber) {
  using enum MonsterRole;
  // The pairs lie on both sides of each limit: up to 199, from 200 to 499, from 500 to 599, and
  // from 600 on.
  const std::pair<int, MonsterRole> cases[] = {{199, Ordinary}, {200, Goblin}, {499, Goblin},
                                               {500, Boss},     {599, Boss},   {600, StageOnly}};
  for (const auto& [no, role] : cases) EXPECT_EQ(GetMonsterRole(no), role) << no;
}

TEST(Tables, UseTheStageCountOfGameConfigManager) {
  using namespace Function;
  // Called twice, before and after the manager exists, so the functions must ask for the stage
  // count on each call and not remember it.
  const auto levels = [] {
    return std::vector{GetStageLevel(2, 1), GetChapterNo(10), GetChapterNo(11), GetStageNo(11)};
  };
  // Without a manager, a chapter has 10 stages: stage 1 of chapter 2 is level 10 + 1 = 11, and
  // level 10 is still in chapter 1.
  EXPECT_THAT(levels(), ElementsAre(11, 1, 2, 1));
  EXPECT_EQ(GetStageNo(0), 0);
  World world;
  // With 5 stages, the same stage is level 6. Level 10 is the end of chapter 2, and level 11 the
  // first stage of chapter 3.
  world.Root().Add<GameConfigManager>().StageCount = 5;
  EXPECT_THAT(levels(), ElementsAre(6, 2, 3, 1));
}

TEST(Tables, LimitHeroLevelsByAwakeningAndInfusion) {
  const auto table = Load<Table_Character>(R"({
    "CharacterData": [{"CharacterType": "Knight", "Tier": "Rare", "Support": 5},
                      {"CharacterType": "Chef", "Tier": "Rare", "Hide": true}],
    "CharacterUpgradeData": [{"Tier": "Rare", "Level": 10, "NeedAwakeLevel": 0, "CurrencyValue": "1", "NeedStoneCount": "1"},
      {"Tier": "Rare", "Level": 20, "NeedAwakeLevel": 2, "CurrencyValue": "1", "NeedStoneCount": "1"},
      {"Tier": "Rare", "Level": 40, "NeedAwakeLevel": 4, "CurrencyValue": "1", "NeedStoneCount": "1"}],
    "CharacterUpgradeDamageData": [{"Tier": "Rare", "DamageUp": 10}],
    "CharacterAwakeData": [{"Tier": "Rare", "Level": 3, "NeedCardCount": 4}],
    "CharacterInfusionData": [{"Tier": "Rare", "AddLevel": 5, "DamageUp": 20, "NeedStoneCount": 30, "IncreaseStoneCount": 10}]})");
  const auto getMaxLevel = [&](int awake, int infusion) {
    return table->GetMaxLevel(CharacterType::Knight, Tier::Rare, awake, infusion);
  };
  // The last row whose awakening is reached sets the limit: 10 for none, 20 for 3 and 40 for 4.
  // Infusions add 5 levels each, but only from awakening 4 on, so (3, 2) stays at 20 while (4, 2)
  // gives 40 + 2 * 5 = 50. A negative awakening fits no row and gives 0.
  EXPECT_THAT(std::vector<int>(
                  {getMaxLevel(0, 0), getMaxLevel(3, 2), getMaxLevel(4, 2), getMaxLevel(5, 1), getMaxLevel(-1, 0)}),
              ElementsAre(10, 20, 50, 45, 0));
  const CharacterData& knight = *table->GetCharacterData(CharacterType::Knight);
  // The support value changes in steps of ten levels. Level 9 still has the 5 from the table, and
  // 10 and 19 have the same higher value.
  EXPECT_THAT(std::vector<float>({knight.GetSupporting(9), knight.GetSupporting(10), knight.GetSupporting(19)}),
              ElementsAre(5, 13, 13));
  // The bonus starts with the second level: level 3 has two steps of 10 %. Infusions count from
  // the first one, so two of them give 2 * 20 %.
  EXPECT_EQ(table->GetCharacterUpgradeTotalDamageUp(Tier::Rare, 3), 1.2f);
  EXPECT_EQ(table->GetInfusionAddPower(Tier::Rare, 2), 1.4f);
  // Above the last row, the last row applies.
  EXPECT_EQ(table->GetCharacterUpgradeData(Tier::Rare, 99)->Level, 40);
  // A missing row gives a number of cards that nobody can own, so the awakening is impossible
  // instead of free.
  EXPECT_EQ(table->GetAwakeNeedCardCount(Tier::Rare, 1), std::numeric_limits<int>::max());
  EXPECT_TRUE(table->IsCharacterMaxAwakeLevel(Tier::Epic, 0));  // this tier has no awakenings
  // The hidden Chef is left out of the list of his tier, but he is still among all character
  // types.
  EXPECT_THAT(table->GetCharacterList(Tier::Rare), ElementsAre(CharacterType::Knight));
  EXPECT_EQ(table->GetCharacterTypeList().size(), 2);
}

TEST(Tables, RoundHalvesOfSkillValuesToTheEvenNumber) {
  const auto table = Load<Table_Skill>(R"({
    "SkillData": [{"CharacterType": "Knight", "Step": 1, "Value01": 1.5, "Value02": 0.5, "Value03": 2.49, "Value04": -1.5}],
    "PassiveSkillData": [{"SkillName": "Passive_ExpGainUp", "Lv02": 20}],
    "HiddenBox": [{"ID": "a", "Skill_Ratio_03": 1}, {"ID": "b"}]})");
  const SkillData& skill = *table->GetSkillData(CharacterType::Knight, 1);
  std::vector<int> values;
  for (const int index : {1, 2, 3, 4, 0, 11}) values.push_back(skill.GetValueInt(index));
  // 1.5 and 0.5 lie exactly between two numbers and go to the even one, 2 and 0; the same holds
  // for -1.5 and -2. The indices start at 1, and both 0 and 11 are outside the values and give 0.
  EXPECT_THAT(values, ElementsAre(2, 0, 2, -2, 0, 0));
  // The second argument scales the value of the level: 20 * 0.01 = 0.2.
  EXPECT_FLOAT_EQ(table->GetPassiveSkillData(PassiveSkillType::Passive_ExpGainUp)->GetValue(2, 0.01f), 0.2f);
  // The whole ratio lies on 3, so the random count is certain. A box without ratios still gives 1.
  EXPECT_EQ(table->GetHiddenBoxData("a")->GetCount(), 3);
  EXPECT_EQ(table->GetHiddenBoxData("b")->GetCount(), 1);
}

TEST(Tables, FindRewardsAndFloorsOfDungeons) {
  const auto table = Load<Table_Dungeon>(R"({
    "DungeonData_Stone": [{"Level": 1, "RewardType01": "Gold", "RewardCount01": "0", "RewardType02": "Gem", "RewardCount02": "5"}],
    "DungeonData_Variable": [{"Variable": "Rift_LevelDropPoint", "Amount": "100"},
                             {"Variable": "Rift_LevelDropPointRatio", "Amount": "1.5"}],
    "DungeonData_RiftRankReward": [{"RankMin": 1, "RankMax": 1}, {"RankMin": 2, "RankMax": 10}, {"RankMin": 11, "RankMax": 0}],
    "DungeonData_Tower": [{"Stage": 1, "ResistType2": "Fire", "ResistValue2": 30, "Immune7": "Stun"}, {"Stage": 3}]})");
  // A reward with the amount 0 is left out, so it can't be shown to the player as an empty reward.
  EXPECT_THAT(table->GetTableDungeonData(StageType::Dungeon_Stone, 1)->RewardCurrencyDictionary,
              ElementsAre(Pair(CurrencyType::Gem, BigInteger(5))));
  EXPECT_EQ(table->GetDungeonRiftPoint(0), 100);
  // The points grow by the ratio with each level after the first: 100 * 1.5 * 1.5 = 225. Level 0
  // is treated like level 1.
  EXPECT_EQ(table->GetDungeonRiftPoint(3), 225);
  // Ranks start at 1, so 0 means no rank and has no reward.
  EXPECT_EQ(table->GetRiftRankReward(0), nullptr);
  EXPECT_EQ(table->GetRiftRankReward(10)->RankMin, 2);
  // A RankMax of 0 means that the row has no lower end, so it also covers rank 5000.
  EXPECT_EQ(table->GetRiftRankReward(5000)->RankMin, 11);
  // Floor 8 lies above the last row and still gets one, whereas the gap between the rows gives
  // null.
  EXPECT_EQ(table->GetTowerData(8)->Stage, 3);
  EXPECT_EQ(table->GetTowerData(2), nullptr);
  // The numbered fields are independent of each other. The second resistance and the seventh
  // immunity count, although the ones before them are empty.
  EXPECT_THAT(table->GetTowerData(1)->GetResistTypeDictionary(), ElementsAre(Pair(AttributeType::Fire, 30)));
  EXPECT_THAT(table->GetTowerData(1)->GetImmuneTypeList(), ElementsAre(DebuffType::Stun));
}

TEST(Tables, AddUpTheLevelsOfATalent) {
  const auto table = Load<Table_Talent>(R"({"TalentData": [
    {"Step": 1, "Level": 0, "DamageValue": 100, "CurrencyValue": "1"}, {"Step": 1, "Level": 1, "DamageValue": 2, "CurrencyValue": "1"},
    {"Step": 2, "Level": 2, "DamageValue": 2, "CurrencyValue": "1"}, {"Step": 2, "Level": 3, "DamageValue": 3, "CurrencyValue": "1"}]})");
  std::vector<int> totals;
  for (int level = 0; level <= 4; ++level) totals.push_back(table->GetTalentValue(TalentUpgradeType::Damage, level));
  // Each level adds its own value to those before it, also across the steps: 100, + 2, + 2, + 3. A
  // level without a row gives 0 and not the last total.
  EXPECT_THAT(totals, ElementsAre(100, 102, 104, 107, 0));
  EXPECT_EQ(table->GetTalentMaxLevel(1), 1);
  // A step without rows gives the highest level of the whole table.
  EXPECT_EQ(table->GetTalentMaxLevel(9), 3);
}

TEST(Tables, FindDishesGoldAndFacilities) {
  const auto foods = Load<Table_Food>(R"({
    "FoodData": [{"Chapter": 1, "FoodID": "Food_1001", "ReqType": "Ingd_1001", "PriceValue": "10"},
                 {"Chapter": 3, "FoodID": "Food_3001", "ReqType": "Ingd_3001", "PriceValue": "10"}]})");
  // Includes the dish of chapter 3 for the argument 2, whereas GetFoodIDList below returns only
  // the dishes of exactly the given chapter.
  EXPECT_EQ(foods->GetCookableFoodIDList(2).size(), 2);
  EXPECT_THAT(foods->GetFoodIDList(3), ElementsAre(CurrencyType::Food_3001));
  EXPECT_EQ(foods->GetFoodData_Ingredient(CurrencyType::Ingd_3001)->FoodID, CurrencyType::Food_3001);
  const auto gold = Load<Table_EarningGold>(R"({"InGameBattle_Gold": [
    {"ChapterNo": 1, "StageNo": 1, "RewardCount01": "5"}, {"ChapterNo": 1, "StageNo": 2, "RewardCount01": "7"}]})");
  // Levels outside the table use its first or last row, so each level has some gold.
  for (const auto& [level, amount] : std::map<int, int>{{-5, 5}, {0, 5}, {1, 5}, {2, 7}, {99, 7}})
    EXPECT_EQ(gold->GetBattleEarningGoldData(level)->RewardValue, amount) << level;
  const auto restaurant = Load<Table_Restaurant>(R"({"Restaurant_Table": [
    {"Chapter": 1, "FacilityNo": 2, "Lv": 1}, {"Chapter": 1, "FacilityNo": 2, "Lv": 3}]})");
  // The result is the highest Lv and not the number of rows, which is 2. A facility of another
  // type with the same number has no levels.
  EXPECT_EQ(restaurant->GetFacilityMaxLevel(1, FacilityType::Table, 2), 3);
  EXPECT_EQ(restaurant->GetFacilityMaxLevel(1, FacilityType::FirePit, 2), 0);
}

TEST(Tables, ConvertARollToATierFromTheTopDown) {
  const auto table = Load<Table_Shop>(R"({
    "GotchaRatio_Special": [{"Level": 1, "Tier_Normal": 70, "Tier_Rare": 20, "Tier_Epic": 9, "Tier_Legend": 1, "Legend2": 1}],
    "GotchaRatio": [{"RewardType": "Hero_Gold", "Tier_Epic": 1}],
    "GotchaCardCount_Special": [{"Level": 15, "Rare_Min": 2, "Rare_Max": 2}],
    "ShopPackageData": [{"ShopID": "a", "PriceType": "InApp", "Condition": "5,x, 12", "RewardType03": "Gem", "RewardValue03": "9"}]})");
  // A level below the first row uses the first row.
  const TableGotchaRatio_Special& special = *table->GetTableGotchaRatio_Special(-3);
  std::string tiers;
  // Starts with the rarest tier and adds the ratios: Legend below 1, Epic below 1 + 9 = 10, Rare
  // below 30, and Normal for the rest. A roll exactly on a limit belongs to the more common tier.
  // The first letters of the tiers are enough to tell them apart.
  for (const float roll : {0.5f, 1.f, 10.f, 30.f, 100.f}) tiers += Name(special.GetTier(roll))[0];
  EXPECT_EQ(tiers, "LERNN");
  EXPECT_TRUE(special.CheckSame(Tier::Normal));
  EXPECT_FALSE(special.CheckSame(Tier::Legend));
  // All rolls are Epic, as it is the only tier with a ratio. Tiers that weren't rolled have no
  // entry, so no rolls give an empty result.
  EXPECT_THAT(table->GetShopRandomGotchaTier(CurrencyType::Hero_Gold, 3), ElementsAre(Pair(Tier::Epic, 3)));
  EXPECT_THAT(table->GetShopRandomGotchaTier(CurrencyType::Hero_Gold, 0), IsEmpty());
  // Level 18 uses the row of level 15. The equal minimum and maximum make the random count
  // certain.
  EXPECT_EQ(table->GetGotchaCardCount_Special(18)->GetCardCount(Tier::Rare), 2);
  const TableShopPackageData& package = *table->GetTableShopPackageData("a");
  EXPECT_EQ(package.RewardDictionary[CurrencyType::Gem], 9);
  // The condition is a list of stages. The space before 12 and the invalid x do no harm. Stage -1
  // asks without a certain stage and is always accepted here, while 6 isn't in the list.
  for (const auto& [stage, offered] : std::map<int, bool>{{5, true}, {12, true}, {-1, true}, {6, false}})
    EXPECT_EQ(package.CheckCondition(InAppProduct::Shop_Package_HeroGrowth_01, stage), offered) << stage;
  // The same condition isn't read as a list of stages for this product, so stage 5 doesn't fulfil
  // it.
  EXPECT_FALSE(package.CheckCondition(InAppProduct::Shop_Package_Starter_01, 5));
}

TEST(Tables, ConvertRelicIdsAndExperience) {
  // The millions of an ID are the tier, from 1 for Normal to 4 for Legend, and the rest is the
  // number of the relic. Converting replaces the tier: 3002005 becomes 1002005 and not a sum of
  // both.
  EXPECT_EQ(Table_Relic::ConvertID(2005, Tier::Epic), 3002005);
  EXPECT_EQ(Table_Relic::ConvertID(3002005, Tier::Normal), 1002005);
  EXPECT_EQ(Table_Relic::ConvertTier(3002005), Tier::Epic);
  const auto table = Load<Table_Relic>(R"({
    "RelicInfo": [{"ID": 1000005, "RealID": 5}, {"ID": 2000005, "RealID": 5}, {"ID": 1000006, "RealID": 6, "Hide": true}],
    "RelicUpgrade": [{"Tier": "Normal", "Lv": 1, "Exp": 10}, {"Tier": "Normal", "Lv": 2, "Exp": 30},
                     {"Tier": "Normal", "Lv": 3, "Exp": 60}, {"Tier": "Normal", "Lv": 4, "Exp": 100}],
    "RelicSlot": [{"SlotNo": 1, "UnlockLv": 3}]})");
  // The Exp of a row is the total that leads to the next level. With 35, the totals 10 and 30 are
  // reached, which gives level 3 and a remainder of 5. With 100, the last level is reached at 60,
  // and the other 40 remain, because there is no fifth level.
  for (const auto& [exp, level, remainder] :
       std::vector<std::tuple<float, int, float>>{{10, 2, 0}, {35, 3, 5}, {100, 4, 40}}) {
    // Starts with a value that no case expects, so a result that isn't written is noticed.
    float remain = -1;
    EXPECT_EQ(table->GetRelicLevel(Tier::Normal, 1, exp, remain), level);
    EXPECT_EQ(remain, remainder);
  }
  // Measures between two totals: level 2 lasts from 10 to 30, so 20 is half of it. A tier without
  // rows counts as full.
  EXPECT_EQ(table->GetRelicExpFillAmount(Tier::Normal, 2, 20), 0.5f);
  EXPECT_EQ(table->GetRelicExpFillAmount(Tier::Rare, 1, 20), 1);
  // Builds the ID from the RealID and the requested tier, so no Legend row is needed. The hidden
  // relic is left out, but it can still be found by its ID.
  EXPECT_THAT(table->GetRelicRealKeyList(Tier::Legend), ElementsAre(4000005));
  EXPECT_NE(table->GetRelicData(1000006), nullptr);
  EXPECT_EQ(table->GetRelicData(1000005)->GetNextTierData()->ID, 2000005);
  // True only for the level at which a slot is unlocked, not for every level after it.
  EXPECT_TRUE(table->IsUnlockRelicSlotLevel(3));
  EXPECT_FALSE(table->IsUnlockRelicSlotLevel(4));
}

TEST(Tables, ReportDecorationsWithTheSameIndex) {
  LoggedErrors reports;
  const auto table = Load<Table_Profile>(R"({"Frame": [
    {"ProfileID": "Frame_1", "Index": 1, "Condition01": "Food"}, {"ProfileID": "Frame_X", "Index": 1, "Condition01": "Food"}]})");
  // The number leads to the first frame. The second one keeps its place in the list for its
  // condition.
  EXPECT_EQ(table->GetTableProfileFrameData(1)->ProfileID, "Frame_1");
  EXPECT_THAT(table->GetProfileFrameKeyList(ProfileConditionType::Food), ElementsAre("Frame_1", "Frame_X"));
  EXPECT_THAT(table->GetProfileFrameKeyList(ProfileConditionType::Hero), IsEmpty());
  EXPECT_EQ(reports.size(), 1);
}

TEST(Tables, ReportErrorsInTagsAndPlaceholders) {
  // The first text contains each kind of tag and placeholder in its correct form and must cause no
  // report. Each of the others has a single mistake.
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"<color=#FF00AA>a</color> <size=20>b</size> <sprite index=3> {0:D2}", ""},
      {"<color = red>", "[color] space"},
      {"<Size=20>", "[size] ordinal"},
      {"<sprite index 3>", "[sprite] space"},
      {"{0", "[{~}] space"},
      {"{a}", "[{?}] space"},
      {"<color=nocolour>", "[color] char"}};
  for (const auto& [text, error] : cases) {
    // Created anew for each case, so that the report of one text can't satisfy the check of the
    // next.
    LoggedErrors reports;
    LanguageTableCheck::CheckString("id", text, {"<", "{"});
    if (error.empty())
      EXPECT_THAT(reports, IsEmpty()) << text;
    else
      EXPECT_THAT(reports, testing::Contains(HasSubstr("Localize Table Error - " + error))) << text;
  }
}

TEST(Tables, DescribeAbilitiesWithTheirTargets) {
  const auto texts = Load<Table_Language>(R"({"AwakeAbility": [
    {"Key": "Awake_Skill_Damage", "ENG": "{0} +{1}%"}, {"Key": "Awake_IG_Type_Dmg", "ENG": "{0} heroes +{1}%"},
    {"Key": "Awake_OG_FoodPrice_Grade", "ENG": "{0} dishes +{1}%"}, {"Key": "Awake_IG_Star_Dmg", "ENG": "{0} stars +{1}%"},
    {"Key": "Awake_IG_Wall_HP", "ENG": "wall +{0}"}, {"Key": "Skill_Name_10001_02", "ENG": "Slash"},
    {"Key": "Tier_Epic", "ENG": "Epic"}, {"Key": "Type_Fire", "ENG": "Fire"}, {"Key": "Type_Normal", "ENG": "Plain"}]})");
  const auto skills = Load<Table_Skill>(R"({"SkillData": [{"CharacterType": "Knight", "Step": 2}]})");
  // The meaning of the targets depends on the type: a hero and a skill step, a second attribute, a
  // tier or a number of stars. A skill step without a row gives the dash for missing texts. The
  // names that only mark the start or end of a group of types have no description.
  const struct {
    UpgradeAbilityType type;
    const char *target01, *target02, *text;
  } cases[] = {{UpgradeAbilityType::Skill_Damage, "Knight", "2", "Slash +1.5%"},
               {UpgradeAbilityType::Skill_Damage, "Knight", "7", "- +1.5%"},
               {UpgradeAbilityType::IG_Type_Dmg, "Fire", "", "Fire heroes +1.5%"},
               {UpgradeAbilityType::IG_Type_Dmg, "Fire", "None", "Fire/Plain heroes +1.5%"},
               {UpgradeAbilityType::OG_FoodPrice_Grade, "Epic", "", "Epic dishes +1.5%"},
               {UpgradeAbilityType::IG_Star_Dmg, "3", "", "3 stars +1.5%"},
               {UpgradeAbilityType::IG_Wall_HP, "", "", "wall +1.5"},
               {UpgradeAbilityType::Skill_Start, "", "", ""},
               {UpgradeAbilityType::OG_End, "", "", ""}};
  // The tables aren't passed on, but the names come from them, so `texts` and `skills` must exist
  // until the end of the test.
  for (const auto& [type, target01, target02, text] : cases)
    EXPECT_EQ(Function::GetCharacterAwakeLanguage(type, 1.5f, target01, target02), text);
  // The products of floats aren't exact, yet the text must show 9.1 without a tail of digits. It
  // keeps up to three decimals here, and none for whole numbers.
  for (const auto& [rate, level, text] :
       {std::tuple(0.7f, 13, "9.1"), {1.7f, 58, "98.6"}, {0.015f, 7, "0.105"}, {4.f, 100, "400"}})
    EXPECT_EQ(Function::GetAbilityValueText(rate * float(level)), text);
}

TEST(Tables, FindRowsWithoutAllocatingMemory) {
  const auto texts =
      Load<Table_Language>(R"({"UI": [{"Key": "Desc_OfSomething", "ENG": "a text that is quite long"}]})");
  const auto shop = Load<Table_Shop>(R"({
    "ShopKeyData": [{"Key": "Shop_Crystal_01", "ShopID": "zimo_aos_shop_crystal_01", "AOSKey": "crystal_01_of_the_store"}],
    "ShopPriceData": [{"ShopID": "zimo_aos_shop_crystal_01", "PriceType": "InApp", "RewardValue": "1"}]})");
  const auto dungeons =
      Load<Table_Dungeon>(R"({"DungeonData_Variable": [{"Variable": "Rift_LevelDropPoint", "Amount": "3"}]})");
  const auto profiles =
      Load<Table_Profile>(R"({"ProfileData": [{"ProfileID": "Default_0001", "Value": "a picture of somebody"}]})");
  // Set after the tables are loaded, because loading allocates memory.
  allocations = 0;
  // Most of the keys are too long for the buffer inside a std::string, so a lookup that made a
  // temporary string would allocate and be noticed. The long texts do the same for results that
  // are returned as copies. If one lookup fails, the others are skipped, hence the separate check
  // that all were found.
  const bool areFound = texts->GetLanguage("Desc_OfSomething").size() > 20 &&
                        shop->GetTableShopPriceData(shop->GetShopID(InAppProduct::Shop_Crystal_01)) &&
                        shop->GetInAppProduct_ProductID("crystal_01_of_the_store") == InAppProduct::Shop_Crystal_01 &&
                        dungeons->GetDungeonVariable("Rift_LevelDropPoint")->GetAmountInt() == 3 &&
                        profiles->GetProfileVaule("Default_0001").size() > 20;
  // Taken before the first EXPECT, whose own allocations would otherwise be counted too.
  const int64_t allocationCount = allocations;
  EXPECT_TRUE(areFound);
  EXPECT_EQ(allocationCount, 0);
}
