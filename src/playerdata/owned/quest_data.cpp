/*
 * Keeps the saved progress of achievements, daily quests and attendance, and tells callers which
 * rewards are open. An event count enters through AddAchievementCount, which stores it and has
 * CheckClaimableAchievement update the pending list. A claim then takes the goal out of the count
 * and moves to the next step. Counts of owned things are instead read live from the restaurant and
 * resource data. Daily quests work on the lists that ResetDailyQuest last filled. The claim
 * functions only mark a reward, so the caller grants it after they return true.
 */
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
bool IsCountedFromOwnedItems(UserEventType eventType) {
  // These counts are never stored here. AddAchievementCount therefore adds nothing for them, and a
  // claim subtracts nothing.
  return eventType == UserEventType::Firepit || eventType == UserEventType::Table ||
         eventType == UserEventType::FoodRecipe;
}

BigInteger GetFacilityCount(int chapter, FacilityType type) {
  // The const access only reads, so asking about a chapter or facility type doesn't add an entry
  // to the saved data.
  return std::as_const(UserDataManager::UserRestaurantData.OpenFacilityDictionary)[chapter][type].size();
}

// Returns null when the table has no row for the current step, as after the last step was claimed.
// Takes non-const data because GetAchievementStep may add a missing step.
const TableAchievementData* GetCurrentStepRow(UserAchievementData& data, QuestType achievementType, int achievementNo,
                                              UserEventType eventType) {
  return Table_Achievement::Instance()->GetTableAchievementData(
      achievementType, achievementNo, eventType, data.GetAchievementStep(achievementType, achievementNo, eventType));
}
}  // namespace

void UserAchievementData::Initialize() { Version = 1; }

void UserAchievementData::AfterLoad() {
  for (const QuestType achievementType : AchievementDictionary.Keys())
    for (const int achievementNo : AchievementDictionary[achievementType].Keys()) {
      // The table may have changed since the data was saved. Event types that it no longer lists
      // must leave the pending list here, because the loop below only visits existing ones and
      // would leave their badges forever.
      const auto existingEventTypes =
          Table_Achievement::Instance()->GetAchievementCategoryList(achievementType, achievementNo);
      std::erase_if(AchievementDictionary[achievementType][achievementNo].PendingRewardList,
                    [&](UserEventType eventType) { return !Contains(existingEventTypes, eventType); });
      // Checks the remaining event types again, since their goals may be different now.
      for (const UserEventType eventType : existingEventTypes)
        CheckClaimableAchievement(achievementType, achievementNo, eventType);
    }
  // Initialize sets the version to 1, so data that starts there skips the mail below.
  const bool isOldSave = Version == 0;
  if (!isOldSave) return;

  // An update has raised the last reward of each chapter. Players who claimed it before the update get the difference
  // by mail.
  constexpr int chapterCount = 5, lastStep = 4;
  // Raised even if no reward was claimed. Otherwise a player who claims the reward later would get
  // the mail as well at the next load.
  Version = 1;
  int claimedCount = 0;
  for (int chapter = 1; chapter <= chapterCount; ++chapter)
    if (IsReceivedChapterReward(chapter, lastStep)) ++claimedCount;
  // All chapters share one mail. If the last step was claimed in chapters 1 and 3, the mail holds
  // 2 hero pieces.
  if (claimedCount > 0) {
    UserDataManager::UserMailData.AddLocalRewardInfo(
        {.Title = Translate("Mail_Title_ChapterAchieveReward_01"),
         .Desc = FormatText(Translate("Mail_Desc_ChapterAchieveReward_01")),
         .RewardList = {{MailItemType::Currency, int(CurrencyType::HeroPiece_Legend), claimedCount}}},
        TimeManager::GetCurrentTime(inLocalTime) + TimeManager::Month);
  }
  Save(soon);
}

int UserAchievementData::GetAchievementStep(QuestType achievementType, int achievementNo, UserEventType eventType) {
  auto& steps = AchievementDictionary[achievementType][achievementNo].AchievementStepDictionary;
  // Steps start at 1. TryAdd succeeds only for an event type without an entry, so this getter
  // changes and saves the data on the first call and just reads afterwards.
  if (steps.TryAdd(eventType, 1)) Save(soon);
  return steps[eventType];
}

BigInteger UserAchievementData::GetAchievementCount(QuestType achievementType, int achievementNo,
                                                    UserEventType eventType) {
  switch (eventType) {
    case UserEventType::Table: return GetFacilityCount(achievementNo, FacilityType::Table);
    case UserEventType::Firepit: return GetFacilityCount(achievementNo, FacilityType::FirePit);
    case UserEventType::FoodRecipe: {
      // For dishes, GoalCount of the current step completes the name of a currency, and the amount
      // of that currency is the count. Each step can thus ask for another dish. Without a row, or
      // with a name that isn't a currency, the count is 0.
      const TableAchievementData* row = GetCurrentStepRow(*this, achievementType, achievementNo, eventType);
      const auto food = row ? Parse<CurrencyType>("Food_" + row->GoalCount) : std::nullopt;
      return food ? UserDataManager::UserResourceData.GetCurrency(*food) : 0;
    }
    default:
      return std::as_const(AchievementDictionary)[achievementType][achievementNo].AchievementCountDictionary[eventType];
  }
}

BigInteger UserAchievementData::GetTotalAchievementCount(QuestType achievementType, int achievementNo,
                                                         UserEventType eventType) {
  // A claim subtracts the goal from a stored event count, so the goals of the claimed steps are
  // added back. With goals 10 and 20, step 1 claimed and 5 counted since then, the total is 5 + 10
  // = 15. Steps without a table row add nothing.
  BigInteger total = GetAchievementCount(achievementType, achievementNo, eventType);
  const int claimedStepCount = GetAchievementStep(achievementType, achievementNo, eventType) - 1;
  for (int step = 1; step <= claimedStepCount; ++step)
    if (const auto* row =
            Table_Achievement::Instance()->GetTableAchievementData(achievementType, achievementNo, eventType, step))
      total += row->Goal;
  return total;
}

void UserAchievementData::AddAchievementCount(QuestType achievementType, int achievementNo, UserEventType eventType,
                                              const BigInteger& count) {
  // For owned things `count` is ignored. The call still matters, because it makes the check below
  // look at the new number of owned things.
  if (!IsCountedFromOwnedItems(eventType)) {
    AchievementDictionary[achievementType][achievementNo].AchievementCountDictionary[eventType] += count;
    Save(soon);
  }
  // Must follow the addition, or the goal would only be noticed at the next event.
  CheckClaimableAchievement(achievementType, achievementNo, eventType);
  QuestManager::SendQuestRefresh(achievementType);
}

bool UserAchievementData::ReceiveAchievementReward(QuestType achievementType, int achievementNo,
                                                   UserEventType eventType, const BigInteger& goal) {
  const TableAchievementData* row = GetCurrentStepRow(*this, achievementType, achievementNo, eventType);
  // `goal` must be the goal of the current step. A repeated call for a step that was just claimed
  // fails here if the next step has a different goal.
  if (!row || row->Goal != goal || GetAchievementCount(achievementType, achievementNo, eventType) < goal) return false;
  AchievementData& achievement = AchievementDictionary[achievementType][achievementNo];
  // Only the goal is taken, so the surplus counts for the next step. With 25 counted and a goal of
  // 10, 15 remain.
  if (!IsCountedFromOwnedItems(eventType)) achievement.AchievementCountDictionary[eventType] -= goal;
  achievement.AchievementStepDictionary[eventType] += 1;
  // Runs after the step has changed, so it tests the next goal. If that is 15 or less in the
  // example above, the event type stays in the pending list. Otherwise it is removed.
  CheckClaimableAchievement(achievementType, achievementNo, eventType);
  Save(soon);
  QuestManager::SendQuestRefresh(achievementType);
  return true;
}

void UserAchievementData::CheckClaimableAchievement(QuestType achievementType, int achievementNo,
                                                    UserEventType eventType) {
  const TableAchievementData* row = GetCurrentStepRow(*this, achievementType, achievementNo, eventType);
  std::vector<UserEventType>& claimableEventTypes =
      AchievementDictionary[achievementType][achievementNo].PendingRewardList;
  // A missing row counts as not reached, which removes the event type once all its steps are
  // claimed.
  const bool isGoalReached = row && GetAchievementCount(achievementType, achievementNo, eventType) >= row->Goal;
  const bool hasChanged =
      isGoalReached ? AddIfMissing(claimableEventTypes, eventType) : std::erase(claimableEventTypes, eventType) > 0;
  // Both list functions report whether they changed something, so repeated checks with the same
  // result don't cause a save.
  if (hasChanged) Save(soon);
}

const std::vector<UserEventType>& UserAchievementData::GetPendingRewardList(QuestType achievementType,
                                                                            int achievementNo) const {
  return AchievementDictionary[achievementType][achievementNo].PendingRewardList;
}
int UserAchievementData::GetPendingRewardCount(QuestType achievementType, int achievementNo) const {
  return int(GetPendingRewardList(achievementType, achievementNo).size());
}

int UserAchievementData::GetAchievementCount(QuestType achievementType, int achievementNo) const {
  int claimedStepCount = 0;
  for (const auto& [eventType, currentStep] :
       AchievementDictionary[achievementType][achievementNo].AchievementStepDictionary) {
    // The cap matters if the table now has fewer steps than the player has claimed. At step 6 the
    // player has claimed 5, but with 4 existing steps only 4 count.
    const int existingStepCount =
        Table_Achievement::Instance()->GetAchievementCount(QuestType::Chapter, achievementNo, eventType);
    claimedStepCount += std::min(existingStepCount, currentStep - 1);
  }
  return claimedStepCount;
}

// ---- rewards for a chapter's progress ----

bool UserAchievementData::IsReceivedChapterReward(int chapter, int step) const {
  return Contains(ChapterAchievementReceivedRewardList[chapter], step);
}
bool UserAchievementData::AddReceivedChapterReward(int chapter, int step) {
  // A claimed step stays in the pending list. That is why the check for a single pending step also
  // has to look at the received list.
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
  // Comparing the sizes is enough as long as each claimed step was added as pending first. With
  // steps 1, 2 and 3 pending and 1 and 2 received, 2 < 3 means that one is open.
  return ChapterAchievementReceivedRewardList[chapter].size() <
         ChapterAchievementPendingRewardDictionary[chapter].size();
}

// ---- daily quests ----

void UserDailyQuestData::ResetDailyQuest(const std::vector<int>& idList) {
  // The points must go together with the claimed chests. If the points stayed while
  // RewardReceiveList is emptied, the same chests could be claimed again.
  UserDataManager::UserResourceData.ResetCurrency(CurrencyType::DailyQuestPoint);
  Active = true;
  Day = TimeManager::GetCurrentDay(inLocalTime);
  IDList = idList;
  QuestClearList.clear();
  QuestClaimedList.clear();
  RewardReceiveList.clear();
  ProgressDictionary.clear();
  Save(atOnce);
}

void UserDailyQuestData::AddDailyQuestProgress(int questID, const BigInteger& count) {
  const TableDailyQuestData* row = Table_Quest::Instance()->GetTableDailyQuestData(questID);
  // A completed quest takes no more progress, so its id enters QuestClearList only once.
  if (!row || IsClearDailyQuest(questID)) return;
  ObscuredBigInteger& progress = ProgressDictionary[questID];
  // Progress stops at the goal: 4 + 3 with a goal of 5 gives 5. The equality test below relies on
  // this limit. A count of 0 is useful too, since it compares old progress with a goal that the
  // table has lowered.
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
  // Only prevents a second claim. The caller checks with IsClearDailyQuest whether the quest is
  // completed.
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
  // Maps the day onto 1 to maxDay. With 7 days, day 7 stays 7 and day 8 becomes 1. Subtracting 1
  // before the modulo keeps the last day from becoming 0. An empty table gives 0 instead of a
  // division by zero.
  const int maxDay = Table_Quest::Instance()->MaxAttendanceDay;
  return maxDay > 0 ? (AttendanceDay - 1) % maxDay + 1 : 0;
}

// Whether the player has an attendance reward to claim.
bool UserAttendanceData::IsRewardAvailable() const {
  // Days beyond the table have no reward, so they are not searched.
  const int lastReachedDay = std::min(int(AttendanceDay), Table_Quest::Instance()->MaxAttendanceDay);
  for (int day = 1; day <= lastReachedDay; ++day)
    if (!IsReceivedDay(day)) return true;
  return false;
}

void UserAttendanceData::AddAttendanceDay() {
  const bool areAllDaysReached = AttendanceDay >= Table_Quest::Instance()->MaxAttendanceDay;
  constexpr int daysPerWeek = 7;
  // This is also true for day 0, but then no day has been reached and IsRewardAvailable returns
  // false, so the first day can be added. On day 7 with day 3 unclaimed, the count stays at 7.
  const bool isWeekOver = AttendanceDay % daysPerWeek == 0;
  const bool mustClaimFirst = isWeekOver && IsRewardAvailable();
  if (areAllDaysReached || mustClaimFirst) return;
  AttendanceDay += 1;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Attendance).Emit();
}

bool UserAttendanceData::AddReceivedDay(int day) {
  // Claiming the last open day of a full week also lets AddAttendanceDay count again.
  if (!AddIfMissing(ReceivedList, day)) return false;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Attendance).Emit();
  return true;
}
bool UserAttendanceData::IsReceivedDay(int day) const { return Contains(ReceivedList, day); }
