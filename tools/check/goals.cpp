// What players do every day, and over the years.
#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <optional>

#include "tables/progress.h"
#include "tables/restaurant.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "tools/check/places.h"
#include "tools/check/tables.h"

namespace {
using Event = UserEventType;

// These come to an end when all is built, cooked and found.
constexpr Event kEnding[] = {Event::Firepit,       Event::Table,           Event::FoodRecipe,
                             Event::FacilityBuild, Event::FacilityUpgrade, Event::GetRecipe};

// How many there are to build in a chapter, or in all (0); nothing for what can be done for ever.
std::optional<int> CountAll(Event event, int chapter) {
  const Table_Restaurant& restaurant = *Table_Restaurant::Instance();
  const auto count = [&](const std::vector<TableRestaurantFacilityData>& rows, bool isNew) {
    return int(std::ranges::count_if(rows, [&](const TableRestaurantFacilityData& row) {
      return (row.Lv == 1) == isNew && (!chapter || row.Chapter == chapter);
    }));
  };
  const auto &pits = restaurant.Restaurant_FirePit, &tables = restaurant.Restaurant_Table;
  switch (event) {
    case Event::Firepit: return chapter ? count(pits, true) : 0;  // those that a chapter has open
    case Event::Table: return chapter ? count(tables, true) : 0;
    case Event::FacilityBuild: return count(pits, true) + count(tables, true);
    case Event::FacilityUpgrade: return count(pits, false) + count(tables, false);
    default: return std::nullopt;
  }
}

size_t CountChests() {
  size_t chests = 0;
  EachNode("layouts/popups/UIPopup_QuestList",
           [&](const DataNode& node) { chests += TextOf(node, "name") == "rewards"; });
  return chests;
}
}  // namespace

void TableCheck::Goals() {
  const Table_Quest& quests = *Table_Quest::Instance();
  if (quests.MaxAttendanceDay == 0 || quests.MaxAttendanceDay % 7 != 0)
    Complain("Table_Quest", "DailyAttendance",
             "{} days are no whole weeks, and the page shows seven at a time: end with day 7, 14, 21 ...",
             quests.MaxAttendanceDay);
  int points = 0, highest = 0;
  EachRow("Table_Quest", "DailyQuest", quests.DailyQuest, [&](const TableDailyQuestData& quest, const auto& say) {
    if (quest.QuestType == Event::Login && quest.Goal != 1)
      say(fmt::format("nobody comes to work {} times a day: only the first one counts", quest.GoalCount));
    if (std::ranges::count(kEnding, quest.QuestType))
      say(fmt::format("{} comes to an end, and then nobody can do it any more: take something else for every day",
                      Name(quest.QuestType)));
    points += quest.RewardCount;
  });
  EachRow("Table_Quest", "DailyQuest_Reward", quests.DailyQuest_Reward,
          [&, no = 0u, places = CountChests()](const TableDailyQuestRewardData& chest, const auto& say) mutable {
            highest = std::max(highest, chest.PointCount);
            if (++no > places)
              say(fmt::format("the page has room for {} chests: leave one out, or add it to {}", places,
                              PathOf("layouts/popups/UIPopup_QuestList")));
          });
  if (points < highest)
    Complain("Table_Quest", "DailyQuest", "all quests give {} points, the last chest asks for {}", points, highest);

  const Table_Achievement& achievements = *Table_Achievement::Instance();
  for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter) {
    const auto* rewards = achievements.GetChapterAchievementReward(chapter);
    if (!rewards || rewards->size() != 4)
      Complain("Table_Achievement", "ChapterReward", "chapter {} needs four", chapter);
    if (achievements.GetAchievementCategoryList(QuestType::Chapter, chapter) !=
        achievements.GetAchievementCategoryList(QuestType::Chapter, 1))
      Complain("Table_Achievement", "Chapter", "chapter {} has other goals than chapter 1, or none", chapter);
    for (int stage = 1; stage <= Function::StageCount(); ++stage)
      for (const UserEventType event : {UserEventType::RemainHP50, UserEventType::RemainHP100}) {
        const int level = Function::GetStageLevel(chapter, stage);
        const auto* row = achievements.GetTableAchievementData(QuestType::Stage, level, event, 1);
        if (!row || row->Goal != (event == UserEventType::RemainHP50 ? 50 : 100))
          Complain("Table_Achievement", "Stage", "stage {} needs {} with its own goal", level, Name(event));
      }
  }
  EachRow("Table_Achievement", "ChapterReward", achievements.ChapterReward,
          [](const TableChapterRewardData& reward, const auto& say) {
            if (reward.Progress > 100) say(fmt::format("nobody comes further than 100 percent: {}", reward.Progress));
          });
  EachRow("Table_Achievement", "Common", achievements.Common,
          [before = (const TableAchievementData*)nullptr](const TableAchievementData& row, const auto& say) mutable {
            const bool isNext = before && before->AchieveCategory == row.AchieveCategory && row.Step > before->Step;
            if (isNext && row.Goal <= before->Goal) say("is reached before the step above it");
            before = &row;
          });
  for (const auto& [list, rows] :
       {std::pair{"Common", &achievements.Common}, std::pair{"Chapter", &achievements.Chapter}})
    EachRow("Table_Achievement", list, *rows,
            [used = std::map<std::pair<int, UserEventType>, BigInteger>()](const TableAchievementData& row,
                                                                           const auto& say) mutable {
              if (row.AchieveCategory == Event::FoodRecipe && !Parse<CurrencyType>("Food_" + row.GoalCount))
                say(fmt::format("there is no food {}", row.GoalCount));
              const std::optional<int> most = CountAll(row.AchieveCategory, row.No);
              if (!most) return;
              const bool isOpen = row.AchieveCategory == Event::Firepit || row.AchieveCategory == Event::Table;
              BigInteger& before = used[{row.No, row.AchieveCategory}];  // each step begins to count anew
              if (before + row.Goal > *most)
                say(fmt::format("can't be reached: {} counts up to {} here: {}", Name(row.AchieveCategory), *most,
                                *most ? "ask for less" : "make it a goal of the chapters"));
              if (!isOpen) before += row.Goal;
            });
}
