// Checks the goals of the daily quests and the achievements.
#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <optional>

#include "tables/progress.h"
#include "tables/restaurant.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/tables.h"

namespace {
using Event = UserEventType;

// Events that can't be repeated when everything is built, cooked or found.
constexpr Event limitedEvents[] = {Event::Firepit,       Event::Table,           Event::FoodRecipe,
                                   Event::FacilityBuild, Event::FacilityUpgrade, Event::GetRecipe};

// Returns how often an event can happen in a chapter, or in the whole game if `chapter` is 0. Returns nothing if there
// is no limit.
std::optional<int> GetMaxCount(Event event, int chapter) {
  // Restaurant_FirePit and Restaurant_Table hold the rows behind every limit returned here, so a
  // goal is checked against what the tables offer to build and not against a fixed number.
  const Table_Restaurant& restaurant = *Table_Restaurant::Instance();
  // Counts rows of level 1 if `isNew` is true, and rows of all other levels if it is false. A
  // facility with rows for the levels 1 to 5 therefore gives one build and four upgrades. With
  // chapter 0 the second condition holds for every row, so all chapters are added up.
  const auto count = [&](const std::vector<TableRestaurantFacilityData>& rows, bool isNew) {
    return int(std::ranges::count_if(rows, [&](const TableRestaurantFacilityData& row) {
      return (row.Lv == 1) == isNew && (!chapter || row.Chapter == chapter);
    }));
  };
  const auto &pits = restaurant.Restaurant_FirePit, &tables = restaurant.Restaurant_Table;
  switch (event) {
    // Firepits and tables only count in the goals of a chapter.
    case Event::Firepit: return chapter ? count(pits, true) : 0;
    // The 0 for the whole game is a limit and not "no limit": CheckGoals then reports any goal of
    // at least 1.
    case Event::Table: return chapter ? count(tables, true) : 0;
    case Event::FacilityBuild: return count(pits, true) + count(tables, true);
    case Event::FacilityUpgrade: return count(pits, false) + count(tables, false);
    // FoodRecipe and GetRecipe also end here, although they are in limitedEvents. CheckGoals tests
    // the goal of FoodRecipe in another way, as the id of a food.
    default: return std::nullopt;
  }
}

// Counts the nodes named "rewards" in the layout of the quest page, each of which stands for one
// chest. The comparison adds 1 or 0.
size_t CountChestsOnPage() {
  size_t chests = 0;
  ForEachNode("layouts/popups/UIPopup_QuestList",
              [&](const DataNode& node) { chests += GetText(node, "name") == "rewards"; });
  return chests;
}
}  // namespace

void TableCheck::CheckGoals() {
  // The column is passed in because the tables name their goals differently: GoalCount, PointCount
  // or Progress. The name in the message has to be the one that stands in the table.
  const auto describeMissingGoal = [](const char* column) {
    return fmt::format("players would get this reward for nothing: {} must be at least 1", column);
  };
  const Table_Quest& quests = *Table_Quest::Instance();
  // Zero needs its own test, because 0 % 7 is 0 and would pass as whole weeks. 28 days pass, 30
  // don't.
  if (quests.MaxAttendanceDay == 0 || quests.MaxAttendanceDay % 7 != 0)
    ReportError("Table_Quest", "DailyAttendance",
                "{} days are no whole weeks, and the page shows seven at a time: end with day 7, 14, 21 ...",
                quests.MaxAttendanceDay);
  // Both are filled by the two loops below through references and compared after them, so the
  // comparison must stay behind both loops.
  int points = 0, highest = 0;
  ForEachRow("Table_Quest", "DailyQuest", quests.DailyQuest,
             [&](const TableDailyQuestData& quest, const auto& reportError) {
               if (quest.Goal < 1) reportError(describeMissingGoal("GoalCount"));
               if (quest.QuestType == Event::Login && quest.Goal > 1)
                 reportError(fmt::format("players are only counted once a day, not {} times", quest.GoalCount));
               if (std::ranges::count(limitedEvents, quest.QuestType))
                 reportError(fmt::format("{} has a limit, so players can't do it every day: use another event",
                                         Name(quest.QuestType)));
               // Adds up what a player gets for doing every daily quest once, even for quests that
               // were just reported.
               points += quest.RewardCount;
             });
  // `index` and `chestCount` belong to the lambda: the layout is read once, when the lambda is
  // made, and the index goes on from row to row. That is why it has to be mutable.
  ForEachRow("Table_Quest", "DailyQuest_Reward", quests.DailyQuest_Reward,
             [&, index = 0u, chestCount = CountChestsOnPage()](const TableDailyQuestRewardData& chest,
                                                               const auto& reportError) mutable {
               if (chest.PointCount < 1) reportError(describeMissingGoal("PointCount"));
               // Takes the maximum, so the chest that needs the most points counts, wherever its
               // row stands.
               highest = std::max(highest, chest.PointCount);
               // The index is raised before the comparison, so the first row is number 1. With
               // five chests on the page, the fifth row passes and the sixth is reported.
               if (++index > chestCount)
                 reportError(fmt::format("the page has only {} chests: remove one here, or add one to {}", chestCount,
                                         GetAssetPath("layouts/popups/UIPopup_QuestList")));
             });
  // Exactly enough is fine: quests worth 100 points pass for a chest at 100, while 90 points would
  // leave it closed for good.
  if (points < highest)
    ReportError("Table_Quest", "DailyQuest", "all quests together give {} points, but the last chest needs {}", points,
                highest);

  const Table_Achievement& achievements = *Table_Achievement::Instance();
  for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter) {
    const auto* rewards = achievements.GetChapterAchievementReward(chapter);
    // A missing list is reported like one of the wrong length. The null test must come first,
    // because size() is called on the pointer.
    if (!rewards || rewards->size() != 4)
      ReportError("Table_Achievement", "ChapterReward", "chapter {} needs four", chapter);
    // Chapter 1 is the model for the others. A new kind of goal therefore has to be added to all
    // chapters at once.
    if (achievements.GetAchievementCategoryList(QuestType::Chapter, chapter) !=
        achievements.GetAchievementCategoryList(QuestType::Chapter, 1))
      ReportError("Table_Achievement", "Chapter", "chapter {} has other goals than chapter 1, or none", chapter);
    for (int stage = 1; stage <= Function::GetStageCount(); ++stage)
      for (const UserEventType event : {UserEventType::RemainHP50, UserEventType::RemainHP100}) {
        // Rows are found by the level made from chapter and stage, not by the stage's number
        // within its chapter. The report names this level too.
        const int level = Function::GetStageLevel(chapter, stage);
        const auto* row = achievements.GetTableAchievementData(QuestType::Stage, level, event, 1);
        // The goal must match its event, so a row of RemainHP50 that was copied for RemainHP100
        // and still says 50 is reported.
        if (!row || row->Goal != (event == UserEventType::RemainHP50 ? 50 : 100))
          ReportError("Table_Achievement", "Stage", "stage {} needs {} with its own goal", level, Name(event));
      }
  }
  ForEachRow("Table_Achievement", "ChapterReward", achievements.ChapterReward,
             [&](const TableChapterRewardData& reward, const auto& reportError) {
               if (reward.Progress < 1) reportError(describeMissingGoal("Progress"));
               // Together with the test above, this leaves 1 to 100 as valid progress.
               if (reward.Progress > 100)
                 reportError(fmt::format("the progress ends at 100 percent, not at {}", reward.Progress));
             });
  ForEachRow("Table_Achievement", "Common", achievements.Common,
             [previous = (const TableAchievementData*)nullptr](const TableAchievementData& row,
                                                               const auto& reportError) mutable {
               // Only neighbouring rows are compared, and only if they have the same category and
               // a rising step. The first row has no predecessor, hence the null test.
               const bool isNext =
                   previous && previous->AchieveCategory == row.AchieveCategory && row.Step > previous->Step;
               // Equal goals are reported as well: after a step with 10, the next needs at least
               // 11.
               if (isNext && row.Goal <= previous->Goal) reportError("is reached before the previous step");
               previous = &row;
             });
  // Both lists go through the same checks. The map is created with the lambda, so each list starts
  // with empty sums.
  for (const auto& [list, rows] :
       {std::pair{"Common", &achievements.Common}, std::pair{"Chapter", &achievements.Chapter}})
    ForEachRow(
        "Table_Achievement", list, *rows,
        [&, previousSteps = std::map<std::pair<int, UserEventType>, BigInteger>()](const TableAchievementData& row,
                                                                                   const auto& reportError) mutable {
          if (row.Goal < 1) reportError(describeMissingGoal("GoalCount"));
          // For this event the goal is the id of a food and no amount: "12" is valid if Food_12 is
          // a CurrencyType.
          if (row.AchieveCategory == Event::FoodRecipe && !Parse<CurrencyType>("Food_" + row.GoalCount))
            reportError(fmt::format("there is no food {}", row.GoalCount));
          const std::optional<int> maxCount = GetMaxCount(row.AchieveCategory, row.No);
          if (!maxCount) return;
          // Firepits and tables are compared with the limit step by step, without a sum. With five
          // pits in a chapter, steps of 2, 4 and 5 all pass.
          const bool isOpen = row.AchieveCategory == Event::Firepit || row.AchieveCategory == Event::Table;
          BigInteger& previous = previousSteps[{row.No, row.AchieveCategory}];  // each step counts from 0 again
          // For the other limited events the steps share the limit. With 10 facilities to build,
          // steps of 4 and 6 pass because they make 10, and a further step of 1 is reported
          // because it makes 11.
          if (previous + row.Goal > *maxCount)
            reportError(fmt::format("can't be reached: {} only counts up to {} here: {}", Name(row.AchieveCategory),
                                    *maxCount, *maxCount ? "use a lower goal" : "make it a goal of the chapters"));
          if (!isOpen) previous += row.Goal;
        });
}
