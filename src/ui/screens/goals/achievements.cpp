/*
 * Combines the achievement table with the player's progress into one Goal for each event type.
 * ShowAchievements drops the types that yield no title and gives the list two callbacks, one that
 * builds a row from the present data and one that claims.
 */
#include "ui/screens/goals/achievements.h"

#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "tables/restaurant.h"

Goal MakeAchievementRowData(QuestType questType, int chapter, UserEventType eventType) {
  const Table_Achievement& table = *Table_Achievement::Instance();
  UserAchievementData& achievements = UserDataManager::UserAchievementData;
  int step = achievements.GetAchievementStep(questType, chapter, eventType);
  const TableAchievementData* row = table.GetTableAchievementData(questType, chapter, eventType, step);
  const bool areAllStepsClaimed = !row;
  Goal goal{.picture = "goal/" + Name(eventType), .isClaimed = areAllStepsClaimed};
  if (areAllStepsClaimed) {
    // The player's step has passed the end of the table. With 5 steps and a current step of 6,
    // this goes back to 5 and the row shows (5/5).
    --step;  // shows the last step
    row = table.GetTableAchievementData(questType, chapter, eventType, step);
  }
  goal.step = FormatText("({0}/{1})", step, table.GetAchievementCount(questType, chapter, eventType));
  // There is no row for the step before either. The title stays empty, which tells
  // ShowAchievements to leave this type out.
  if (!row) return goal;
  goal.count = achievements.GetAchievementCount(questType, chapter, eventType);
  goal.needed = row->Goal;
  goal.rewards = row->RewardDictionary;

  std::string titleValue = std::to_string(chapter);
  // GoalCount is the end of a food name here. If the whole name parses, the dish replaces the
  // chapter number in the title and the general picture; otherwise both stay.
  if (eventType == UserEventType::FoodRecipe)
    if (const auto foodType = Parse<CurrencyType>("Food_" + row->GoalCount)) {
      const TableFoodData* foodRow = Table_Food::Instance()->GetFoodData(*foodType);
      titleValue = foodRow ? foodRow->Name() : "";
      goal.picture = SpriteManager::GetSprite(*foodType);
    }
  // A chapter's SellDish achievement only counts dishes of this chapter. So it has a title of its own.
  const bool countsOnlyChapterDishes = questType == QuestType::Chapter && eventType == UserEventType::SellDish;
  const char* titleSuffix = countsOnlyChapterDishes ? "_Branch" : "";
  goal.title = FormatText(Translate("Title_Achievement_" + Name(eventType) + titleSuffix), titleValue);
  return goal;
}

void ShowAchievements(UIGoalList& goalList, QuestType questType, int chapter) {
  const Table_Achievement& table = *Table_Achievement::Instance();
  std::vector<int> shownAchievementTypes;
  for (const UserEventType eventType : table.GetAchievementCategoryList(questType, chapter)) {
    const bool achievementExists = !MakeAchievementRowData(questType, chapter, eventType).title.empty();
    if (achievementExists) shownAchievementTypes.push_back(int(eventType));
  }
  const auto makeRowData = [questType, chapter](int eventType) {
    return MakeAchievementRowData(questType, chapter, UserEventType(eventType));
  };
  // The tapped type and the position are ignored: a tap on one row claims for the whole quest type
  // and chapter.
  const auto claimAllAchievements = [questType, chapter](int, Vec2, std::function<void()> onClaimed) {
    return Claims::ClaimAllAchievements(questType, chapter, std::move(onClaimed));
  };
  goalList.Show(std::move(shownAchievementTypes), makeRowData, claimAllAchievements);
}
