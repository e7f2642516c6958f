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
void GrantProfileItems(ProfileConditionType type, const std::string& eventName) {
  const RewardLists rewards = UserDataManager::UserProfileData.CheckProfileReward(type);
  if (rewards.empty()) return;
  if (Session::Current().GameStep == GameStep::OutGame)
    return UserResourceManager::SetRewardReceivedPopup(rewards, eventName, {}, true);
  for (const auto& [currency, entries] : rewards)
    for (const BigInteger& entry : entries) UserDataManager::UserResourceData.AddInGameRewardCurrency(currency, entry);
}

std::vector<int> GetDailyQuestIDs() {
  std::vector<int> ids;
  for (const TableDailyQuestData& row : Table_Quest::Instance()->DailyQuest) ids.push_back(row.QuestID);
  return ids;
}

// Adopts changes of the tables for the present day's quests and goals. Claimed quests stay claimed, even if a quest is
// removed and added again.
void UpdateDailyQuests() {
  UserDailyQuestData& quests = UserDataManager::UserDailyQuestData;
  if (!quests.Active) return;
  const std::vector<int> previousIDs = std::exchange(quests.IDList, GetDailyQuestIDs());
  std::erase_if(quests.QuestClearList, [&](int id) {  // removes unclaimed quests that no longer exist
    return !Contains(quests.IDList, id) && !quests.IsClaimedDailyQuestPoint(id);
  });
  for (const int id : quests.IDList) {
    const bool isNewLoginQuest =  // the player's login was counted before this quest existed
        !Contains(previousIDs, id) &&
        Table_Quest::Instance()->GetTableDailyQuestData(id)->QuestType == UserEventType::Login;
    if (isNewLoginQuest || quests.GetDailyQuestProgress(id) > 0) quests.AddDailyQuestProgress(id, isNewLoginQuest);
  }
  quests.Save(false);
}

// Checks the achievements for recipes, because learning a dish sends no event.
void CheckRecipes() {
  for (const int chapter : Table_Achievement::Instance()->GetAchievementNoList(QuestType::Chapter))
    UserDataManager::UserAchievementData.CheckClaimableAchievement(QuestType::Chapter, chapter,
                                                                   UserEventType::FoodRecipe);
  QuestManager::SendQuestRefresh(QuestType::Chapter);
}
}  // namespace

void QuestManager::Load() {
  UpdateDailyQuests();
  SetDailyQuestIDList();
  const bool isResetPending = !UserDataManager::UserDailyQuestData.Active && UserDataManager::CurrentDay() > 0;
  if (isResetPending) ResetDailyQuest();  // the game was closed while the quest list was open
  Listen(UserScheduleManager::Get(SchedulerType::DailyReset).TimerEnd, [this] { ResetDailyQuest(); });
  Listen(PlayerDataChanged(PlayerTopic::Food), CheckRecipes);
  SceneSingleton::Load();
}

// ---- events ----

void QuestManager::SendUserEventAction(UserEventType type, const BigInteger& count) {
  SendUserEventAction(type, count, UserDataManager::SelectedChapterNo());
}

void QuestManager::SendUserEventAction(UserEventType type, const BigInteger& count, int chapter) {
  UserAchievementData& achievements = UserDataManager::UserAchievementData;
  achievements.AddAchievementCount(QuestType::Common, 0, type, count);
  if (type == UserEventType::MonsterKill) GrantProfileItems(ProfileConditionType::Monster, "ProfileFrame_Monster");
  if (type == UserEventType::SellDish) GrantProfileItems(ProfileConditionType::Food, "ProfileFrame_SellDish");
  if (!IsInstance()) return;
  const QuestManager& manager = *Instance();
  for (const int questID : manager.dailyQuests_[type])
    UserDataManager::UserDailyQuestData.AddDailyQuestProgress(questID, count);
  if (Contains(manager.chapterEvents_, type))
    achievements.AddAchievementCount(QuestType::Chapter, chapter, type, count);
}

Signal<>& QuestManager::OnQuestRefresh(QuestType achievementType) {
  static EnumArray<QuestType, Signal<>> signals;
  return signals[achievementType];
}
void QuestManager::SendQuestRefresh(QuestType achievementType) { OnQuestRefresh(achievementType).Emit(); }

// ---- active quests and achievements ----

void QuestManager::ResetChapterAchievement() {
  chapterEvents_ = Table_Achievement::Instance()->GetAchievementCategoryList(QuestType::Chapter,
                                                                             UserDataManager::SelectedChapterNo());
  CheckRecipes();
}

void QuestManager::SetDailyQuestIDList() {
  dailyQuests_.clear();
  const UserDailyQuestData& quests = UserDataManager::UserDailyQuestData;
  if (!quests.Active) return;
  for (const int id : quests.IDList)
    if (const TableDailyQuestData* row = Table_Quest::Instance()->GetTableDailyQuestData(id))
      AddIfMissing(dailyQuests_[row->QuestType], id);
}

void QuestManager::ResetDailyQuest() {
  UserDailyQuestData& quests = UserDataManager::UserDailyQuestData;
  quests.Active = false;
  quests.Save(false);
  if (IsPopupOpen("UIPopup_QuestList")) return;
  quests.ResetDailyQuest(GetDailyQuestIDs());
  SetDailyQuestIDList();
  SendUserEventAction(UserEventType::Login, 1);  // the player's login also counts for the new quests
}

// ---- unclaimed rewards ----

bool QuestManager::IsExistDailyQuestPendingReward() {
  const BigInteger points = UserDataManager::UserResourceData.GetCurrency(CurrencyType::DailyQuestPoint);
  return std::ranges::any_of(Table_Quest::Instance()->DailyQuest_Reward, [&](const TableDailyQuestRewardData& row) {
    return row.PointCount <= points && !UserDataManager::UserDailyQuestData.IsReceiveDailyQuestReward(row.PointCount);
  });
}
bool QuestManager::IsExistAchievementPendingReward(QuestType achievementType, int no) {
  return UserDataManager::UserAchievementData.GetPendingRewardCount(achievementType, no) > 0;
}
