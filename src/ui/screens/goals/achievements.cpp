#include "ui/screens/goals/achievements.h"

#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "tables/restaurant.h"

Goal MakeAchievementGoal(QuestType group, int chapter, UserEventType type) {
  const Table_Achievement& table = *Table_Achievement::Instance();
  UserAchievementData& achievements = UserDataManager::UserAchievementData;
  int step = achievements.GetAchievementStep(group, chapter, type);
  const TableAchievementData* row = table.GetTableAchievementData(group, chapter, type, step);
  const bool areAllStepsClaimed = !row;
  Goal goal{.picture = "goal/" + Name(type), .isClaimed = areAllStepsClaimed};
  if (areAllStepsClaimed) {
    --step;  // shows the last step
    row = table.GetTableAchievementData(group, chapter, type, step);
  }
  goal.step = FormatText("({0}/{1})", step, table.GetAchievementCount(group, chapter, type));
  if (!row) return goal;
  goal.count = achievements.GetAchievementCount(group, chapter, type);
  goal.needed = row->Goal;
  goal.rewards = row->RewardDictionary;

  std::string titleValue = std::to_string(chapter);
  if (type == UserEventType::FoodRecipe)
    if (const auto foodType = Parse<CurrencyType>("Food_" + row->GoalCount)) {
      const TableFoodData* foodRow = Table_Food::Instance()->GetFoodData(*foodType);
      titleValue = foodRow ? foodRow->Name() : "";
      goal.picture = SpriteManager::GetSprite(*foodType);
    }
  // For the SellDish achievement of a chapter, only dishes of this chapter count. So this achievement has its own
  // title.
  const bool countsOnlyChapterDishes = group == QuestType::Chapter && type == UserEventType::SellDish;
  const char* titleSuffix = countsOnlyChapterDishes ? "_Branch" : "";
  goal.title = FormatText(Translate("Title_Achievement_" + Name(type) + titleSuffix), titleValue);
  return goal;
}

void ShowAchievements(UIGoalList& goalList, QuestType group, int chapter) {
  const Table_Achievement& table = *Table_Achievement::Instance();
  std::vector<int> achievementTypes;
  for (const UserEventType type : table.GetAchievementCategoryList(group, chapter)) {
    const bool isInTable = !MakeAchievementGoal(group, chapter, type).title.empty();
    if (isInTable) achievementTypes.push_back(int(type));
  }
  const auto getGoal = [group, chapter](int type) { return MakeAchievementGoal(group, chapter, UserEventType(type)); };
  const auto claimAll = [group, chapter](int, Vec2, std::function<void()> onConfirmed) {
    return Claims::ClaimAllAchievements(group, chapter, std::move(onConfirmed));
  };
  goalList.Show(std::move(achievementTypes), getGoal, claimAll);
}
