// Progress of achievements, daily quests and attendance. QuestManager reports the events to them. Before a reward is
// granted, it must be marked as claimed here. These functions return false if it can't be claimed, or was claimed
// before:
//
//   if (attendance.AddReceivedDay(day)) UserResourceManager::SetRewardReceivedPopup(row->RewardDictionary, ...);
#pragma once

#include <vector>

#include "foundation/ids/event_type.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

// One group of achievements. Each type of event has its own series of steps.
struct AchievementData {
  std::vector<UserEventType> PendingRewardList;  // event types whose present step can be claimed
  OrderedMap<UserEventType, ObscuredInteger> AchievementStepDictionary;
  // Progress towards the goal of the present step.
  OrderedMap<UserEventType, ObscuredBigInteger> AchievementCountDictionary;
  FIELDS(PendingRewardList, AchievementStepDictionary, AchievementCountDictionary)
};

// `no` is 0 for Common, the chapter for Chapter, and the running number of the stage for Stage.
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
  // The total count since the save began, including the part that claimed steps have used up.
  BigInteger GetTotalCount(QuestType achievementType, int no, UserEventType type);
  void AddAchievementCount(QuestType achievementType, int no, UserEventType type, const BigInteger& count);
  // Claims the present step if `count` is its goal. Progress beyond the goal counts for the next step.
  bool ReceiveAchievementReward(QuestType achievementType, int no, UserEventType type, const BigInteger& count);
  void CheckClaimableAchievement(QuestType achievementType, int no, UserEventType type);
  const std::vector<UserEventType>& GetPendingRewardList(QuestType achievementType, int no) const;
  int GetPendingRewardCount(QuestType achievementType, int no) const;
  int GetAchievementCount(QuestType achievementType, int no) const;  // number of completed steps of all event types

  // ---- rewards for a chapter's progress ----
  bool IsReceivedChapterReward(int chapter, int step) const;
  bool AddReceivedChapterReward(int chapter, int step);
  void AddPendingChapterReward(int chapter, int step);
  bool IsPendingChapterReward(int chapter, int step) const;
  bool IsPendingChapterReward(int chapter) const;
};

struct UserDailyQuestData : SaveData {
  bool Active = false;  // whether the quests belong to the present day
  ObscuredInteger Day;
  std::vector<int> IDList, QuestClearList, QuestClaimedList;
  std::vector<int> RewardReceiveList;  // claimed chests, by the points that they need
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
  ObscuredInteger AttendanceDay;  // number of days with attendance
  std::vector<int> ReceivedList;
  FIELDS(AttendanceDay, ReceivedList)
  PROPERTIES(CurrentAttendanceDay)
  int CurrentAttendanceDay() const;

  void AddAttendanceDay();
  bool IsRewardAvailable() const;
  bool AddReceivedDay(int day);
  bool IsReceivedDay(int day) const;
};
