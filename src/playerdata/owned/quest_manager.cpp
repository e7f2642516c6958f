/*
 * Passes each player event on to achievements, daily quests and profile unlocks, and starts the
 * daily quests of a new day. SendUserEventAction is static and updates the common achievements
 * even without an instance. The daily quests and chapter achievements need the instance, which
 * keeps two lookups by event type. These lookups are copies, so SetDailyQuestIDList must run after
 * the quest list changes, and ResetChapterAchievement after the chapter changes. Screens follow
 * the changes through one refresh signal per quest type.
 */
#include "playerdata/owned/quest_manager.h"

#include <algorithm>
#include <array>
#include <utility>

#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/progress.h"

COMPONENT(QuestManager)

namespace {
// Unlocks the profile frames and name effects whose conditions are now fulfilled. In the restaurant, a popup shows
// them. In a battle, they are added to the battle's rewards.
void UnlockProfileItems(ProfileConditionType conditionType, const std::string& eventName) {
  const RewardLists unlockedItems = UserDataManager::UserProfileData.CheckProfileReward(conditionType);
  if (unlockedItems.empty()) return;
  const bool isInRestaurant = Session::Current().GameStep == GameStep::OutGame;
  if (isInRestaurant) return UserResourceManager::SetRewardReceivedPopup(unlockedItems, eventName, {}, alsoGrant);
  for (const auto& [itemType, items] : unlockedItems)
    for (const BigInteger& item : items) UserDataManager::UserResourceData.AddInGameRewardCurrency(itemType, item);
}

// Every quest in the table is a quest of the day; there is no selection.
std::vector<int> GetAllDailyQuestIDs() {
  std::vector<int> questIDs;
  for (const TableDailyQuestData& row : Table_Quest::Instance()->DailyQuest) questIDs.push_back(row.QuestID);
  return questIDs;
}

// If an update has changed the table of daily quests, adds the new quests and removes the old ones.
void SyncDailyQuestsWithTable() {
  UserDailyQuestData& quests = UserDataManager::UserDailyQuestData;
  // Inactive quests are left alone, because ResetDailyQuest will replace their whole list anyway.
  if (!quests.Active) return;
  // Installs the new list and keeps the old one for finding new quests. The new list must be in
  // place before the next step, which reads it.
  const std::vector<int> previousQuestIDs = std::exchange(quests.IDList, GetAllDailyQuestIDs());
  // A removed quest stays in the list if it was claimed, because IsExistPendingReward compares the
  // sizes of the two lists. Suppose quests 1 and 2 are completed and only 1 is claimed. Dropping
  // quest 1 here would leave 1 < 1, and the open reward of quest 2 would go unnoticed.
  std::erase_if(quests.QuestClearList, [&](int questID) {
    const bool wasRemoved = !Contains(quests.IDList, questID);
    return wasRemoved && !quests.IsClaimedDailyQuestPoint(questID);
  });
  for (const int questID : quests.IDList) {
    const bool isNew = !Contains(previousQuestIDs, questID);
    // The row exists, since the id was just read from the same table.
    const bool countsLogins =
        Table_Quest::Instance()->GetTableDailyQuestData(questID)->QuestType == UserEventType::Login;
    const int missedLoginCount = isNew && countsLogins ? 1 : 0;  // the player logged in before this quest existed
    // Quests without any progress are skipped, so they get no entry in ProgressDictionary and send
    // no refresh. If a goal fell from 5 to 3 and the progress is 5, adding 0 limits it to 3 and
    // completes the quest.
    const bool needsGoalCheck = missedLoginCount > 0 || quests.GetDailyQuestProgress(questID) > 0;
    if (needsGoalCheck)
      quests.AddDailyQuestProgress(questID, missedLoginCount);  // also checks whether the new goal is reached
  }
  // Needed even if no progress was added, because the lists themselves may have changed.
  quests.Save(soon);
}

// Updates the achievements for learnt dishes.
void UpdateClaimableRecipeAchievements() {
  // Checks all chapters, not just the selected one. No event adds to these counts, as they are
  // read from the player's dishes, so a change of the dishes has to trigger the check.
  for (const int chapter : Table_Achievement::Instance()->GetAchievementNoList(QuestType::Chapter))
    UserDataManager::UserAchievementData.CheckClaimableAchievement(QuestType::Chapter, chapter,
                                                                   UserEventType::FoodRecipe);
  QuestManager::SendQuestRefresh(QuestType::Chapter);
}
}  // namespace

void QuestManager::Load() {
  // Must come before the lookup is built, because the lookup is made from the updated IDList.
  SyncDailyQuestsWithTable();
  SetDailyQuestIDList();
  // The daily quests are not reset while the quest list is open. If the player closed the game with an open quest list,
  // resets them now.
  const bool isResetPending = !UserDataManager::UserDailyQuestData.Active && UserDataManager::CurrentDay() > 0;
  if (isResetPending) ResetDailyQuest();
  Listen(UserScheduleManager::Get(SchedulerType::DailyReset).TimerEnd, [this] { ResetDailyQuest(); });
  Listen(PlayerDataChanged(PlayerTopic::Food), UpdateClaimableRecipeAchievements);
  SceneSingleton::Load();
}

// ---- events ----

void QuestManager::SendUserEventAction(UserEventType eventType, const BigInteger& count) {
  SendUserEventAction(eventType, count, UserDataManager::SelectedChapterNo());
}

void QuestManager::SendUserEventAction(UserEventType eventType, const BigInteger& count, int chapter) {
  UserAchievementData& achievements = UserDataManager::UserAchievementData;
  constexpr int commonAchievementNo = 0;
  achievements.AddAchievementCount(QuestType::Common, commonAchievementNo, eventType, count);
  if (eventType == UserEventType::MonsterKill)
    UnlockProfileItems(ProfileConditionType::Monster, "ProfileFrame_Monster");
  if (eventType == UserEventType::SellDish) UnlockProfileItems(ProfileConditionType::Food, "ProfileFrame_SellDish");
  // Without an instance there are no lookups, so the event only counts for the common achievements
  // and the profile items above.
  if (!IsInstance()) return;
  const QuestManager& manager = *Instance();
  // Each step of this loop can emit a refresh. A listener must not call SetDailyQuestIDList in
  // response, because that clears the lookup while it is being read.
  for (const int questID : manager.questIDsByEventType_[eventType])
    UserDataManager::UserDailyQuestData.AddDailyQuestProgress(questID, count);
  // Skips events without an achievement in the list, so that no counts are stored for them.
  if (Contains(manager.chapterAchievementEventTypes_, eventType))
    achievements.AddAchievementCount(QuestType::Chapter, chapter, eventType, count);
}

Signal<>& QuestManager::OnQuestRefresh(QuestType achievementType) {
  // Created on first use and independent of the manager, so achievements can emit a refresh even
  // when no manager exists.
  static EnumArray<QuestType, Signal<>> signals;
  return signals[achievementType];
}
void QuestManager::SendQuestRefresh(QuestType achievementType) { OnQuestRefresh(achievementType).Emit(); }

// ---- active quests and achievements ----

void QuestManager::ResetChapterAchievement() {
  // The list is empty until this function runs for the first time, and until then no event counts
  // for chapter achievements.
  chapterAchievementEventTypes_ = Table_Achievement::Instance()->GetAchievementCategoryList(
      QuestType::Chapter, UserDataManager::SelectedChapterNo());
  UpdateClaimableRecipeAchievements();
}

void QuestManager::SetDailyQuestIDList() {
  // Cleared before the check below, so inactive quests leave an empty lookup and receive no
  // progress.
  questIDsByEventType_.clear();
  const UserDailyQuestData& quests = UserDataManager::UserDailyQuestData;
  if (!quests.Active) return;
  // Ids without a table row are left out. AddIfMissing keeps an id that is listed twice from
  // counting each event twice.
  for (const int questID : quests.IDList)
    if (const TableDailyQuestData* row = Table_Quest::Instance()->GetTableDailyQuestData(questID))
      AddIfMissing(questIDsByEventType_[row->QuestType], questID);
}

void QuestManager::ResetDailyQuest() {
  UserDailyQuestData& quests = UserDataManager::UserDailyQuestData;
  // Saved before the popup check, so that a reset that has to wait isn't lost when the game
  // closes: Load finds the inactive quests and repeats it. The old lists stay intact for the open
  // popup.
  quests.Active = false;
  quests.Save(soon);
  if (IsPopupOpen("UIPopup_QuestList")) return;
  quests.ResetDailyQuest(GetAllDailyQuestIDs());
  // Must follow the reset, which activates the quests and sets their ids, and come before the
  // login event, which finds its quests through this lookup.
  SetDailyQuestIDList();
  SendUserEventAction(UserEventType::Login, 1);  // the player has already logged in today
}

// ---- unclaimed rewards ----

bool QuestManager::IsExistDailyQuestPendingReward() {
  const BigInteger points = UserDataManager::UserResourceData.GetCurrency(CurrencyType::DailyQuestPoint);
  // Every chest is compared with the same total of points. With 60 points, chests at 20, 40 and 80
  // and the first one claimed, the chest at 40 makes this true.
  return std::ranges::any_of(Table_Quest::Instance()->DailyQuest_Reward, [&](const TableDailyQuestRewardData& chest) {
    const bool isClaimed = UserDataManager::UserDailyQuestData.IsReceiveDailyQuestReward(chest.PointCount);
    return chest.PointCount <= points && !isClaimed;
  });
}
bool QuestManager::IsExistAchievementPendingReward(QuestType achievementType, int no) {
  return UserDataManager::UserAchievementData.GetPendingRewardCount(achievementType, no) > 0;
}
