#include "ui/screens/goals/achievements.h"

#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "tables/restaurant.h"

Goal AchievementGoal(QuestType group, int no, UserEventType type) {
  const Table_Achievement& table = *Table_Achievement::Instance();
  UserAchievementData& achievements = UserDataManager::UserAchievementData;
  int step = achievements.GetAchievementStep(group, no, type);
  const TableAchievementData* row = table.GetTableAchievementData(group, no, type, step);
  Goal goal{.picture = "goal/" + Name(type), .isDone = !row};
  if (!row) row = table.GetTableAchievementData(group, no, type, --step);
  goal.step = FormatText("({0}/{1})", step, table.GetAchievementCount(group, no, type));
  if (!row) return goal;
  goal.count = achievements.GetAchievementCount(group, no, type);
  goal.needed = row->Goal;
  goal.rewards = row->RewardDictionary;

  std::string what = std::to_string(no);
  if (type == UserEventType::FoodRecipe)
    if (const auto food = Parse<CurrencyType>("Food_" + row->GoalCount)) {
      const TableFoodData* dish = Table_Food::Instance()->GetFoodData(*food);
      what = dish ? dish->Name() : "";
      goal.picture = SpriteManager::GetSprite(*food);
    }
  // Only dishes of the branch's own menu count there, wherever they are sold.
  const char* menu = group == QuestType::Chapter && type == UserEventType::SellDish ? "_Branch" : "";
  goal.title = FormatText(Translate("Title_Achievement_" + Name(type) + menu), what);
  return goal;
}

void ShowAchievements(UIGoalList& list, QuestType group, int no) {
  const Table_Achievement& table = *Table_Achievement::Instance();
  std::vector<int> lines;
  for (const UserEventType type : table.GetAchievementCategoryList(group, no))
    if (!AchievementGoal(group, no, type).title.empty()) lines.push_back(int(type));  // else his step is gone
  list.Show(
      std::move(lines), [group, no](int type) { return AchievementGoal(group, no, UserEventType(type)); },
      [group, no](int, Vec2, std::function<void()> confirmed) {
        return Claims::AllAchievements(group, no, std::move(confirmed));  // one tap is enough for all
      });
}
