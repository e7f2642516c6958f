/*
 * Turns the rows for achievements, attendance, daily quests and account levels into lookup maps,
 * and parses their goal and reward texts into values. Each table's Initialize first calls the base
 * class, then builds maps of pointers to the rows and writes the parsed values into the rows
 * themselves. The lookups only read these results, so Initialize must run first, and the row
 * vectors must not be resized afterwards.
 */
#include "tables/progress.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

#include "engine/base/ranges.h"
#include "foundation/runtime/log_manager.h"

TABLE(Table_Achievement)
TABLE(Table_Quest)
TABLE(Table_Level)

RANGES(TableLevelRewardData, {"Level", 0, 10000})

void TableAchievementData::Initialize() {
  // The goal of recipe achievements is always 1, because a player finds each recipe only once. GoalCount is ignored.
  Goal = AchieveCategory == UserEventType::FoodRecipe ? BigInteger(1) : ParseAmount(GoalCount);
  RewardDictionary = ReadRewards({{RewardType01, RewardCount01},
                                  {RewardType02, RewardCount02},
                                  {RewardType03, RewardCount03},
                                  {RewardType04, RewardCount04}});
}

// Files each row under quest type, number, category and step. If a step is repeated, the first row
// stays in the map and the later one is logged.
void Table_Achievement::IndexAchievements(QuestType questType, std::vector<TableAchievementData>& rows) {
  auto& categoriesByQuestNo = achievements_[questType];
  for (TableAchievementData& row : rows) {
    if (!categoriesByQuestNo[row.No][row.AchieveCategory].TryAdd(row.Step, &row))
      LogManager::DebugLogError(
          fmt::format("Table Quest Error : {}_{}_{}_{}", Name(questType), row.No, Name(row.AchieveCategory), row.Step));
    // This also runs for a row that the map rejected, so each row in the list has its goal and
    // rewards.
    row.Initialize();
  }
}

void Table_Achievement::Initialize() {
  Table::Initialize();
  // Emptied first, so that a second call neither reports the old rows as duplicates nor keeps
  // pointers to them.
  achievements_.clear();
  IndexAchievements(QuestType::Common, Common);
  IndexAchievements(QuestType::Chapter, Chapter);
  IndexAchievements(QuestType::Stage, Stage);
  chapterRewards_.clear();
  for (TableChapterRewardData& row : ChapterReward) {
    // A repeated step leaves the first row in the map. The rewards are read for both rows.
    chapterRewards_[row.No].TryAdd(row.Step, &row);
    row.RewardDictionary = ReadRewards({{row.RewardType01, row.RewardCount01},
                                        {row.RewardType02, row.RewardCount02},
                                        {row.RewardType03, row.RewardCount03},
                                        {row.RewardType04, row.RewardCount04}});
  }
}

std::vector<int> Table_Achievement::GetAchievementNoList(QuestType questType) const {
  const auto* groups = achievements_.Find(questType);
  return groups ? groups->Keys() : std::vector<int>();
}

std::vector<UserEventType> Table_Achievement::GetAchievementCategoryList(QuestType questType, int no) const {
  const auto* categoriesByQuestNo = achievements_.Find(questType);
  const Categories* categories = categoriesByQuestNo ? categoriesByQuestNo->Find(no) : nullptr;
  return categories ? categories->Keys() : std::vector<UserEventType>();
}

const TableAchievementData* Table_Achievement::GetTableAchievementData(QuestType questType, int no,
                                                                       UserEventType category, int step) const {
  return FindRow(achievements_, questType, no, category, step);
}

// Adds up the steps of each category: two categories with 3 and 5 steps give 8. An unknown quest
// type or number has no categories and gives 0.
int Table_Achievement::GetAchievementCount(QuestType questType, int no) const {
  int count = 0;
  for (const UserEventType category : GetAchievementCategoryList(questType, no))
    count += GetAchievementCount(questType, no, category);
  return count;
}

int Table_Achievement::GetAchievementCount(QuestType questType, int no, UserEventType category) const {
  const auto* categoriesByQuestNo = achievements_.Find(questType);
  // Each lookup depends on the one before it, so a missing quest type, number or category ends in
  // a count of 0.
  const Categories* categories = categoriesByQuestNo ? categoriesByQuestNo->Find(no) : nullptr;
  const Steps* steps = categories ? categories->Find(category) : nullptr;
  return steps ? int(steps->size()) : 0;
}

const RowMap<int, TableChapterRewardData>* Table_Achievement::GetChapterAchievementReward(int chapter) const {
  return chapterRewards_.Find(chapter);
}

const TableChapterRewardData* Table_Achievement::GetChapterRewardData(int chapter, int step) const {
  return FindRow(chapterRewards_, chapter, step);
}

void Table_Quest::Initialize() {
  Table::Initialize();
  // Reset before the maximum is computed again, or a second call could keep a day that the table
  // no longer has. Without rows it stays 0.
  MaxAttendanceDay = 0;
  // The last argument handles rejected rows. It is empty here, so a repeated day isn't reported,
  // unlike a repeated quest below.
  IndexRows(
      attendance_, DailyAttendance, [](auto& row) { return row.Day; }, [](auto&) {});
  for (TableDailyAttendance& row : DailyAttendance) {
    MaxAttendanceDay = std::max(MaxAttendanceDay, row.Day);
    row.RewardDictionary = ReadRewards({{row.RewardType01, row.RewardCount01},
                                        {row.RewardType02, row.RewardCount02},
                                        {row.RewardType03, row.RewardCount03},
                                        {row.RewardType04, row.RewardCount04}});
  }
  IndexRows(
      quests_, DailyQuest, [](auto& row) { return row.QuestID; },
      [](auto& row) { LogError("Table Quest Error : {}", row.QuestID); });
  // The map already points to these rows, so the goals written now are visible through
  // GetTableDailyQuestData.
  for (TableDailyQuestData& row : DailyQuest) row.Goal = ParseAmount(row.GoalCount);
  for (TableDailyQuestRewardData& row : DailyQuest_Reward)
    row.rewards = ReadRewards({{row.RewardType01, row.RewardCount01},
                               {row.RewardType02, row.RewardCount02},
                               {row.RewardType03, row.RewardCount03},
                               {row.RewardType04, row.RewardCount04},
                               {row.RewardType05, row.RewardCount05}});
}

// Any `no` other than 1 selects the second reward, so callers must keep to 1 and 2.
CurrencyType TableLevelRewardData::GetRewardType(int no, bool pass) const {
  if (pass) return no == 1 ? PassRewardType01 : PassRewardType02;
  return no == 1 ? RewardType01 : RewardType02;
}

// Selects with the same rule as GetRewardType, so equal arguments give a type and an amount that
// belong together. The amounts are filled by Table_Level::Initialize, and the reference is valid
// only as long as the row.
const BigInteger& TableLevelRewardData::GetRewardAmount(int no, bool pass) const {
  if (pass) return no == 1 ? PassReward01 : PassReward02;
  return no == 1 ? Reward01 : Reward02;
}

void Table_Level::Initialize() {
  Table::Initialize();
  // Starting from the opposite extremes lets the first reward row replace both values: rewards for
  // levels 5, 2 and 9 give 2 and 9. Without reward rows the extremes remain, and the minimum is
  // then greater than the maximum.
  MinimumLevel = std::numeric_limits<int>::max();
  MaximumLevel = std::numeric_limits<int>::min();
  IndexRows(
      levels_, Level, [](auto& row) { return row.Level; },
      [](auto& row) { LogError("Table Level Error {}", row.Level); });
  IndexRows(
      rewards_, LevelReward, [](auto& row) { return row.Level; },
      [](auto& row) { LogError("Table LevelReward Error {}", row.Level); });
  for (TableLevelRewardData& row : LevelReward) {
    row.Reward01 = ParseAmount(row.RewardCount01);
    row.Reward02 = ParseAmount(row.RewardCount02);
    row.PassReward01 = ParseAmount(row.PassRewardCount01);
    row.PassReward02 = ParseAmount(row.PassRewardCount02);
    MinimumLevel = std::min(MinimumLevel, row.Level);
    MaximumLevel = std::max(MaximumLevel, row.Level);
  }
}
