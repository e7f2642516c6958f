// Progress of achievements, daily quests and attendance. Events arrive through QuestManager. Whoever gives a reward
// claims it here first; a claim answers false if it can't be made, or was made before:
//
//   if (attendance.AddReceivedDay(day)) UserResourceManager::SetRewardReceivedPopup(row->RewardDictionary, ...);
#pragma once

#include <vector>

#include "foundation/ids/event_type.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

// One group of achievements: each event kind is a line of steps.
struct AchievementData {
  std::vector<UserEventType> PendingRewardList;  // lines whose step can be claimed
  OrderedMap<UserEventType, ObscuredInteger> AchievementStepDictionary;
  OrderedMap<UserEventType, ObscuredBigInteger> AchievementCountDictionary;  // towards the step's goal
  FIELDS(PendingRewardList, AchievementStepDictionary, AchievementCountDictionary)
};

// `no` is 0 for Common, the chapter for Chapter, the running stage number for Stage.
struct UserAchievementData : SaveData {
  int Version = 0;
  OrderedMap<int, std::vector<int>> ChapterAchievementReceivedRewardList, ChapterAchievementPendingRewardDictionary;
  OrderedMap<QuestType, OrderedMap<int, AchievementData>> AchievementDictionary;
  FIELDS(Version, ChapterAchievementReceivedRewardList, ChapterAchievementPendingRewardDictionary,
         AchievementDictionary)
  void Initialize();
  void AfterLoad();

  int GetAchievementStep(QuestType achievementType, int no, UserEventType type);
  BigInteger GetAchievementCount(QuestType achievementType, int no, UserEventType type);
  // Ever, with what the claimed steps have used up.
  BigInteger GetTotalCount(QuestType achievementType, int no, UserEventType type);
  void AddAchievementCount(QuestType achievementType, int no, UserEventType type, const BigInteger& count);
  // Claims the line's step, whose goal is `count`. What was counted beyond it counts for the next one.
  bool ReceiveAchievementReward(QuestType achievementType, int no, UserEventType type, const BigInteger& count);
  void CheckClaimableAchievement(QuestType achievementType, int no, UserEventType type);
  const std::vector<UserEventType>& GetPendingRewardList(QuestType achievementType, int no) const;
  int GetPendingRewardCount(QuestType achievementType, int no) const;
  int GetAchievementCount(QuestType achievementType, int no) const;  // completed steps of all lines

  // ---- rewards for a chapter's progress ----
  bool IsReceivedChapterReward(int chapter, int step) const;
  bool AddReceivedChapterReward(int chapter, int step);
  void AddPendingChapterReward(int chapter, int step);
  bool IsPendingChapterReward(int chapter, int step) const;
  bool IsPendingChapterReward(int chapter) const;
};

struct UserDailyQuestData : SaveData {
  bool Active = false;  // the quests are today's
  ObscuredInteger Day;
  std::vector<int> IDList, QuestClearList, QuestClaimedList;
  std::vector<int> RewardReceiveList;  // by points
  OrderedMap<int, ObscuredBigInteger> ProgressDictionary;
  FIELDS(Active, Day, IDList, QuestClearList, QuestClaimedList, RewardReceiveList, ProgressDictionary)

  void ResetDailyQuest(const std::vector<int>& idList);
  void AddDailyQuestProgress(int questID, const BigInteger& count);
  BigInteger GetDailyQuestProgress(int questID) const;
  bool IsClearDailyQuest(int questID) const;
  bool IsClaimedDailyQuestPoint(int questID) const;
  bool AddClaimedDailyQuestPoint(int questID);
  bool IsReceiveDailyQuestReward(int pointCount) const;
  bool AddReceiveDailyQuestReward(int pointCount);
  bool IsExistPendingReward() const { return QuestClaimedList.size() < QuestClearList.size(); }
};

struct UserAttendanceData : SaveData {
  ObscuredInteger AttendanceDay;  // days reached
  std::vector<int> ReceivedList;
  FIELDS(AttendanceDay, ReceivedList)
  PROPERTIES(CurrentAttendanceDay)
  int CurrentAttendanceDay() const;

  void AddAttendanceDay();
  bool IsRewardAvailable() const;
  bool AddReceivedDay(int day);
  bool IsReceivedDay(int day) const;
};
