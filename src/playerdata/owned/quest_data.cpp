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
// Whether the count is what the player owns now, and not how often an event has happened.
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
  for (const QuestType group : AchievementDictionary.Keys())
    for (const int no : AchievementDictionary[group].Keys()) {
      const auto types = Table_Achievement::Instance()->GetAchievementCategoryList(group, no);
      std::erase_if(AchievementDictionary[group][no].PendingRewardList,  // removes rewards whose steps no longer exist
                    [&](UserEventType type) { return !Contains(types, type); });
      for (const UserEventType type : types) CheckClaimableAchievement(group, no, type);
    }
  if (Version != 0) return;

  // The last reward for a chapter's progress was raised in an update. Players who claimed it before get the difference
  // by mail.
  constexpr int chapterCount = 5, lastStep = 4;
  Version = 1;
  int claimedCount = 0;
  for (int chapter = 1; chapter <= chapterCount; ++chapter) claimedCount += IsReceivedChapterReward(chapter, lastStep);
  if (claimedCount > 0) {
    UserDataManager::UserMailData.AddLocalRewardInfo(
        {.Title = Translate("Mail_Title_ChapterAchieveReward_01"),
         .Desc = FormatText(Translate("Mail_Desc_ChapterAchieveReward_01")),
         .RewardList = {{MailItemType::Currency, int(CurrencyType::HeroPiece_Legend), claimedCount}}},
        TimeManager::GetCurrentTime(false) + TimeManager::Month);
  }
  Save(false);
}

int UserAchievementData::GetAchievementStep(QuestType achievementType, int no, UserEventType type) {
  auto& steps = AchievementDictionary[achievementType][no].AchievementStepDictionary;
  if (steps.TryAdd(type, 1)) Save(false);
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
  for (int step = GetAchievementStep(achievementType, no, type) - 1; step > 0; --step)
    if (const auto* row = Table_Achievement::Instance()->GetTableAchievementData(achievementType, no, type, step))
      total += row->Goal;
  return total;
}

void UserAchievementData::AddAchievementCount(QuestType achievementType, int no, UserEventType type,
                                              const BigInteger& count) {
  if (!CountsOwnedItems(type)) {
    AchievementDictionary[achievementType][no].AchievementCountDictionary[type] += count;
    Save(false);
  }
  CheckClaimableAchievement(achievementType, no, type);
  QuestManager::SendQuestRefresh(achievementType);
}

bool UserAchievementData::ReceiveAchievementReward(QuestType achievementType, int no, UserEventType type,
                                                   const BigInteger& count) {
  const TableAchievementData* row = GetCurrentStepRow(*this, achievementType, no, type);
  if (!row || row->Goal != count || GetAchievementCount(achievementType, no, type) < count) return false;
  AchievementData& group = AchievementDictionary[achievementType][no];
  if (!CountsOwnedItems(type)) group.AchievementCountDictionary[type] -= count;
  group.AchievementStepDictionary[type] += 1;
  CheckClaimableAchievement(achievementType, no, type);
  Save(false);
  QuestManager::SendQuestRefresh(achievementType);
  return true;
}

void UserAchievementData::CheckClaimableAchievement(QuestType achievementType, int no, UserEventType type) {
  const TableAchievementData* row = GetCurrentStepRow(*this, achievementType, no, type);
  std::vector<UserEventType>& pending = AchievementDictionary[achievementType][no].PendingRewardList;
  const bool isReached = row && GetAchievementCount(achievementType, no, type) >= row->Goal;
  if (isReached ? AddIfMissing(pending, type) : std::erase(pending, type) > 0) Save(false);
}

const std::vector<UserEventType>& UserAchievementData::GetPendingRewardList(QuestType achievementType, int no) const {
  return AchievementDictionary[achievementType][no].PendingRewardList;
}
int UserAchievementData::GetPendingRewardCount(QuestType achievementType, int no) const {
  return int(GetPendingRewardList(achievementType, no).size());
}

int UserAchievementData::GetAchievementCount(QuestType achievementType, int no) const {
  int count = 0;
  for (const auto& [type, step] : AchievementDictionary[achievementType][no].AchievementStepDictionary)
    count += std::min(Table_Achievement::Instance()->GetAchievementCount(QuestType::Chapter, no, type), step - 1);
  return count;
}

// ---- rewards for a chapter's progress ----

bool UserAchievementData::IsReceivedChapterReward(int chapter, int step) const {
  return Contains(ChapterAchievementReceivedRewardList[chapter], step);
}
bool UserAchievementData::AddReceivedChapterReward(int chapter, int step) {
  if (!AddIfMissing(ChapterAchievementReceivedRewardList[chapter], step)) return false;
  Save(false);
  QuestManager::SendQuestRefresh(QuestType::ChapterProgress);
  return true;
}

void UserAchievementData::AddPendingChapterReward(int chapter, int step) {
  if (!AddIfMissing(ChapterAchievementPendingRewardDictionary[chapter], step)) return;
  Save(false);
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
  Save(true);
}

void UserDailyQuestData::AddDailyQuestProgress(int questID, const BigInteger& count) {
  const TableDailyQuestData* row = Table_Quest::Instance()->GetTableDailyQuestData(questID);
  if (!row || IsClearDailyQuest(questID)) return;
  ObscuredBigInteger& progress = ProgressDictionary[questID];
  progress = std::min(progress + count, row->Goal);
  if (progress == row->Goal) QuestClearList.push_back(questID);
  Save(false);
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
  Save(false);
  QuestManager::SendQuestRefresh(QuestType::DailyQuest);
  return true;
}
bool UserDailyQuestData::AddReceiveDailyQuestReward(int pointCount) {
  if (!AddIfMissing(RewardReceiveList, pointCount)) return false;
  Save(false);
  QuestManager::SendQuestRefresh(QuestType::DailyQuest);
  return true;
}

// ---- attendance ----

int UserAttendanceData::CurrentAttendanceDay() const {
  const int maxDay = Table_Quest::Instance()->MaxAttendanceDay;
  return maxDay > 0 ? (AttendanceDay - 1) % maxDay + 1 : 0;
}

// Only checks days that the table has, because an update may have removed some.
bool UserAttendanceData::IsRewardAvailable() const {
  const int maxDay = std::min(int(AttendanceDay), Table_Quest::Instance()->MaxAttendanceDay);
  for (int day = 1; day <= maxDay; ++day)
    if (!IsReceivedDay(day)) return true;
  return false;
}

void UserAttendanceData::AddAttendanceDay() {
  const bool isWeekOver = AttendanceDay % 7 == 0;
  if (AttendanceDay >= Table_Quest::Instance()->MaxAttendanceDay || (isWeekOver && IsRewardAvailable())) return;
  AttendanceDay += 1;
  Save(false);
  PlayerDataChanged(PlayerTopic::Attendance).Emit();
}

bool UserAttendanceData::AddReceivedDay(int day) {
  if (!AddIfMissing(ReceivedList, day)) return false;
  Save(false);
  PlayerDataChanged(PlayerTopic::Attendance).Emit();
  return true;
}
bool UserAttendanceData::IsReceivedDay(int day) const { return Contains(ReceivedList, day); }
