#include "playerdata/owned/quest_data.h"

#include <algorithm>
#include <utility>

#include "foundation/runtime/time_manager.h"
#include "foundation/values/lists.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/language.h"
#include "tables/progress.h"

// ---- achievements ----

namespace {
// Whether this achievement counts things that the player owns, such as tables. Other achievements count events.
bool CountsOwnedItems(UserEventType type) {
  return type == UserEventType::Firepit || type == UserEventType::Table || type == UserEventType::FoodRecipe;
}

BigInteger CountFacilities(int chapter, FacilityType type) {
  return std::as_const(UserDataManager::UserRestaurantData.OpenFacilityDictionary)[chapter][type].size();
}

const TableAchievementData* GetCurrentStepRow(UserAchievementData& data, QuestType achievementType, int no,
                                              UserEventType type) {
  return Table_Achievement::Instance()->GetTableAchievementData(achievementType, no, type,
                                                                data.GetAchievementStep(achievementType, no, type));
}
}  // namespace

void UserAchievementData::Initialize() { Version = 1; }

void UserAchievementData::AfterLoad() {
  for (const QuestType achievementType : AchievementDictionary.Keys())
    for (const int no : AchievementDictionary[achievementType].Keys()) {
      const auto existingTypes = Table_Achievement::Instance()->GetAchievementCategoryList(achievementType, no);
      std::erase_if(AchievementDictionary[achievementType][no].PendingRewardList,
                    [&](UserEventType type) { return !Contains(existingTypes, type); });
      for (const UserEventType type : existingTypes) CheckClaimableAchievement(achievementType, no, type);
    }
  const bool isOldSave = Version == 0;
  if (!isOldSave) return;

  // An update has raised the last reward of each chapter. Players who claimed it before the update get the difference
  // by mail.
  constexpr int chapterCount = 5, lastStep = 4;
  Version = 1;
  int claimedCount = 0;
  for (int chapter = 1; chapter <= chapterCount; ++chapter)
    if (IsReceivedChapterReward(chapter, lastStep)) ++claimedCount;
  if (claimedCount > 0) {
    UserDataManager::UserMailData.AddLocalRewardInfo(
        {.Title = Translate("Mail_Title_ChapterAchieveReward_01"),
         .Desc = FormatText(Translate("Mail_Desc_ChapterAchieveReward_01")),
         .RewardList = {{MailItemType::Currency, int(CurrencyType::HeroPiece_Legend), claimedCount}}},
        TimeManager::GetCurrentTime(false) + TimeManager::Month);
  }
  Save(soon);
}

int UserAchievementData::GetAchievementStep(QuestType achievementType, int no, UserEventType type) {
  auto& steps = AchievementDictionary[achievementType][no].AchievementStepDictionary;
  if (steps.TryAdd(type, 1)) Save(soon);
  return steps[type];
}

BigInteger UserAchievementData::GetAchievementCount(QuestType achievementType, int no, UserEventType type) {
  switch (type) {
    case UserEventType::Table: return CountFacilities(no, FacilityType::Table);
    case UserEventType::Firepit: return CountFacilities(no, FacilityType::FirePit);
    case UserEventType::FoodRecipe: {
      const TableAchievementData* row = GetCurrentStepRow(*this, achievementType, no, type);
      const auto food = row ? Parse<CurrencyType>("Food_" + row->GoalCount) : std::nullopt;
      return food ? UserDataManager::UserResourceData.GetCurrency(*food) : 0;
    }
    default: return std::as_const(AchievementDictionary)[achievementType][no].AchievementCountDictionary[type];
  }
}

BigInteger UserAchievementData::GetTotalCount(QuestType achievementType, int no, UserEventType type) {
  BigInteger total = GetAchievementCount(achievementType, no, type);
  const int claimedStepCount = GetAchievementStep(achievementType, no, type) - 1;
  for (int step = 1; step <= claimedStepCount; ++step)
    if (const auto* row = Table_Achievement::Instance()->GetTableAchievementData(achievementType, no, type, step))
      total += row->Goal;
  return total;
}

void UserAchievementData::AddAchievementCount(QuestType achievementType, int no, UserEventType type,
                                              const BigInteger& count) {
  if (!CountsOwnedItems(type)) {
    AchievementDictionary[achievementType][no].AchievementCountDictionary[type] += count;
    Save(soon);
  }
  CheckClaimableAchievement(achievementType, no, type);
  QuestManager::SendQuestRefresh(achievementType);
}

bool UserAchievementData::ReceiveAchievementReward(QuestType achievementType, int no, UserEventType type,
                                                   const BigInteger& goal) {
  const TableAchievementData* row = GetCurrentStepRow(*this, achievementType, no, type);
  if (!row || row->Goal != goal || GetAchievementCount(achievementType, no, type) < goal) return false;
  AchievementData& achievement = AchievementDictionary[achievementType][no];
  if (!CountsOwnedItems(type)) achievement.AchievementCountDictionary[type] -= goal;
  achievement.AchievementStepDictionary[type] += 1;
  CheckClaimableAchievement(achievementType, no, type);
  Save(soon);
  QuestManager::SendQuestRefresh(achievementType);
  return true;
}

void UserAchievementData::CheckClaimableAchievement(QuestType achievementType, int no, UserEventType type) {
  const TableAchievementData* row = GetCurrentStepRow(*this, achievementType, no, type);
  std::vector<UserEventType>& claimableTypes = AchievementDictionary[achievementType][no].PendingRewardList;
  const bool isGoalReached = row && GetAchievementCount(achievementType, no, type) >= row->Goal;
  const bool hasChanged = isGoalReached ? AddIfMissing(claimableTypes, type) : std::erase(claimableTypes, type) > 0;
  if (hasChanged) Save(soon);
}

const std::vector<UserEventType>& UserAchievementData::GetPendingRewardList(QuestType achievementType, int no) const {
  return AchievementDictionary[achievementType][no].PendingRewardList;
}
int UserAchievementData::GetPendingRewardCount(QuestType achievementType, int no) const {
  return int(GetPendingRewardList(achievementType, no).size());
}

int UserAchievementData::GetAchievementCount(QuestType achievementType, int no) const {
  int claimedStepCount = 0;
  for (const auto& [type, currentStep] : AchievementDictionary[achievementType][no].AchievementStepDictionary) {
    const int existingStepCount = Table_Achievement::Instance()->GetAchievementCount(QuestType::Chapter, no, type);
    claimedStepCount += std::min(existingStepCount, currentStep - 1);
  }
  return claimedStepCount;
}

// ---- rewards for a chapter's progress ----

bool UserAchievementData::IsReceivedChapterReward(int chapter, int step) const {
  return Contains(ChapterAchievementReceivedRewardList[chapter], step);
}
bool UserAchievementData::AddReceivedChapterReward(int chapter, int step) {
  if (!AddIfMissing(ChapterAchievementReceivedRewardList[chapter], step)) return false;
  Save(soon);
  QuestManager::SendQuestRefresh(QuestType::ChapterProgress);
  return true;
}

void UserAchievementData::AddPendingChapterReward(int chapter, int step) {
  if (!AddIfMissing(ChapterAchievementPendingRewardDictionary[chapter], step)) return;
  Save(soon);
  QuestManager::SendQuestRefresh(QuestType::ChapterProgress);
}
bool UserAchievementData::IsPendingChapterReward(int chapter, int step) const {
  return Contains(ChapterAchievementPendingRewardDictionary[chapter], step) && !IsReceivedChapterReward(chapter, step);
}
bool UserAchievementData::IsPendingChapterReward(int chapter) const {
  return ChapterAchievementReceivedRewardList[chapter].size() <
         ChapterAchievementPendingRewardDictionary[chapter].size();
}

// ---- daily quests ----

void UserDailyQuestData::ResetDailyQuest(const std::vector<int>& idList) {
  UserDataManager::UserResourceData.ResetCurrency(CurrencyType::DailyQuestPoint);
  Active = true;
  Day = TimeManager::GetCurrentDay(false);
  IDList = idList;
  QuestClearList.clear();
  QuestClaimedList.clear();
  RewardReceiveList.clear();
  ProgressDictionary.clear();
  Save(atOnce);
}

void UserDailyQuestData::AddDailyQuestProgress(int questID, const BigInteger& count) {
  const TableDailyQuestData* row = Table_Quest::Instance()->GetTableDailyQuestData(questID);
  if (!row || IsClearDailyQuest(questID)) return;
  ObscuredBigInteger& progress = ProgressDictionary[questID];
  progress = std::min(progress + count, row->Goal);
  if (progress == row->Goal) QuestClearList.push_back(questID);
  Save(soon);
  QuestManager::SendQuestRefresh(QuestType::DailyQuest);
}

BigInteger UserDailyQuestData::GetDailyQuestProgress(int questID) const { return ProgressDictionary[questID]; }
bool UserDailyQuestData::IsClearDailyQuest(int questID) const { return Contains(QuestClearList, questID); }
bool UserDailyQuestData::IsClaimedDailyQuestPoint(int questID) const { return Contains(QuestClaimedList, questID); }
bool UserDailyQuestData::IsReceiveDailyQuestReward(int pointCount) const {
  return Contains(RewardReceiveList, pointCount);
}

bool UserDailyQuestData::AddClaimedDailyQuestPoint(int questID) {
  if (!AddIfMissing(QuestClaimedList, questID)) return false;
  Save(soon);
  QuestManager::SendQuestRefresh(QuestType::DailyQuest);
  return true;
}
bool UserDailyQuestData::AddReceiveDailyQuestReward(int neededPoints) {
  if (!AddIfMissing(RewardReceiveList, neededPoints)) return false;
  Save(soon);
  QuestManager::SendQuestRefresh(QuestType::DailyQuest);
  return true;
}

// ---- attendance ----

int UserAttendanceData::CurrentAttendanceDay() const {
  const int maxDay = Table_Quest::Instance()->MaxAttendanceDay;
  return maxDay > 0 ? (AttendanceDay - 1) % maxDay + 1 : 0;
}

// Whether the player has an attendance reward to claim.
bool UserAttendanceData::IsRewardAvailable() const {
  const int lastReachedDay = std::min(int(AttendanceDay), Table_Quest::Instance()->MaxAttendanceDay);
  for (int day = 1; day <= lastReachedDay; ++day)
    if (!IsReceivedDay(day)) return true;
  return false;
}

void UserAttendanceData::AddAttendanceDay() {
  const bool areAllDaysReached = AttendanceDay >= Table_Quest::Instance()->MaxAttendanceDay;
  const bool isWeekOver = AttendanceDay % 7 == 0;
  const bool mustClaimFirst = isWeekOver && IsRewardAvailable();
  if (areAllDaysReached || mustClaimFirst) return;
  AttendanceDay += 1;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Attendance).Emit();
}

bool UserAttendanceData::AddReceivedDay(int day) {
  if (!AddIfMissing(ReceivedList, day)) return false;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Attendance).Emit();
  return true;
}
bool UserAttendanceData::IsReceivedDay(int day) const { return Contains(ReceivedList, day); }
