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
#include "playerdata/saving/player_changes.h"
#include "tables/progress.h"

COMPONENT(QuestManager)

namespace {
void GrantProfileReward(ProfileConditionType type, const std::string& eventName) {
  const RewardLists rewards = UserDataManager::UserProfileData.CheckProfileReward(type);
  if (rewards.empty()) return;
  if (Session::Current().GameStep == GameStep::OutGame)
    return UserResourceManager::SetRewardReceivedPopup(rewards, eventName, {}, true);
  for (const auto& [currency, entries] : rewards)
    for (const BigInteger& entry : entries) UserDataManager::UserResourceData.AddInGameRewardCurrency(currency, entry);
}

std::vector<int> DailyQuestIDs() {
  std::vector<int> ids;
  for (const TableDailyQuestData& row : Table_Quest::Instance()->DailyQuest) ids.push_back(row.QuestID);
  return ids;
}

// Newer tables may have other quests or goals for the same day. What was claimed stays so, also if its quest comes
// back.
void UpdateDailyQuests() {
  UserDailyQuestData& quests = UserDataManager::UserDailyQuestData;
  if (!quests.Active) return;
  const std::vector<int> before = std::exchange(quests.IDList, DailyQuestIDs());
  std::erase_if(quests.QuestClearList, [&](int id) {  // nobody could claim those that are gone
    return !Contains(quests.IDList, id) && !quests.IsClaimedDailyQuestPoint(id);
  });
  for (const int id : quests.IDList) {
    const bool hasCome =  // the player did that before the quest was there
        !Contains(before, id) && Table_Quest::Instance()->GetTableDailyQuestData(id)->QuestType == UserEventType::Login;
    if (hasCome || quests.GetDailyQuestProgress(id) > 0) quests.AddDailyQuestProgress(id, hasCome);
  }
  quests.Save(false);
}

// Dishes are learnt without an event.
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
  const bool isDayUnbegun = !UserDataManager::UserDailyQuestData.Active && UserDataManager::CurrentDay() > 0;
  if (isDayUnbegun) ResetDailyQuest();  // the game ended while the list was open
  Listen(UserScheduleManager::Get(SchedulerType::DailyReset).TimerEnd, [this] { ResetDailyQuest(); });
  Listen(Changed(PlayerTopic::Food), CheckRecipes);
  SceneSingleton::Load();
}

// ---- events ----

void QuestManager::SendUserEventAction(UserEventType type, const BigInteger& count) {
  SendUserEventAction(type, count, UserDataManager::SelectedChapterNo());
}

void QuestManager::SendUserEventAction(UserEventType type, const BigInteger& count, int chapter) {
  UserAchievementData& achievements = UserDataManager::UserAchievementData;
  achievements.AddAchievementCount(QuestType::Common, 0, type, count);
  if (type == UserEventType::MonsterKill) GrantProfileReward(ProfileConditionType::Monster, "ProfileFrame_Monster");
  if (type == UserEventType::SellDish) GrantProfileReward(ProfileConditionType::Food, "ProfileFrame_SellDish");
  if (!IsInstance()) return;
  const QuestManager& manager = *Instance();
  for (const int questID : manager.dailyQuests_[type])
    UserDataManager::UserDailyQuestData.AddDailyQuestProgress(questID, count);
  if (Contains(manager.chapterEvents_, type))
    achievements.AddAchievementCount(QuestType::Chapter, chapter, type, count);
}

Signal<>& QuestManager::OnQuestRefresh(QuestType achievementType) {
  static PerMember<QuestType, Signal<>> signals;
  return signals[achievementType];
}
void QuestManager::SendQuestRefresh(QuestType achievementType) { OnQuestRefresh(achievementType).Emit(); }

// ---- what counts now ----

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
      AddNew(dailyQuests_[row->QuestType], id);
}

void QuestManager::ResetDailyQuest() {
  UserDailyQuestData& quests = UserDataManager::UserDailyQuestData;
  quests.Active = false;
  quests.Save(false);
  if (IsPopupOpen("UIPopup_QuestList")) return;
  quests.ResetDailyQuest(DailyQuestIDs());
  SetDailyQuestIDList();
  SendUserEventAction(UserEventType::Login, 1);  // counts for the new quests
}

// ---- rewards that wait ----

bool QuestManager::IsExistDailyQuestPendingReward() {
  const BigInteger points = UserDataManager::UserResourceData.GetCurrency(CurrencyType::DailyQuestPoint);
  return std::ranges::any_of(Table_Quest::Instance()->DailyQuest_Reward, [&](const TableDailyQuestRewardData& row) {
    return row.PointCount <= points && !UserDataManager::UserDailyQuestData.IsReceiveDailyQuestReward(row.PointCount);
  });
}
bool QuestManager::IsExistAchievementPendingReward(QuestType achievementType, int no) {
  return UserDataManager::UserAchievementData.GetPendingRewardCount(achievementType, no) > 0;
}
