// The player's progress in achievements, daily quests and attendance. QuestManager counts the events for them. Before
// you grant a reward, mark the reward as claimed with a function of these classes. The function returns false if the
// reward can't be claimed or was claimed before:
//
//   if (attendance.AddReceivedDay(day)) UserResourceManager::SetRewardReceivedPopup(row->RewardDictionary, ...);
#pragma once

#include <vector>

#include "foundation/ids/event_type.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "playerdata/saving/save_data.h"

// A group of achievements. Each event type has one achievement with several steps.
struct AchievementData {
  // Event types whose achievement has reached the goal of its current step.
  std::vector<UserEventType> PendingRewardList;
  OrderedMap<UserEventType, ObscuredInteger> AchievementStepDictionary;
  // By event type: the progress towards the goal of the achievement's current step.
  OrderedMap<UserEventType, ObscuredBigInteger> AchievementCountDictionary;
  FIELDS(PendingRewardList, AchievementStepDictionary, AchievementCountDictionary)
};

// The progress of all achievements. The type and the number `achievementNo` identify a group of achievements:
//   Common   `achievementNo` is 0
//   Chapter  `achievementNo` is the chapter
//   Stage    `achievementNo` is the result of Function::GetStageLevel
struct UserAchievementData : SaveData {
  int Version = 0;
  OrderedMap<int, std::vector<int>> ChapterAchievementReceivedRewardList, ChapterAchievementPendingRewardDictionary;
  OrderedMap<QuestType, OrderedMap<int, AchievementData>> AchievementDictionary;
  FIELDS(Version, ChapterAchievementReceivedRewardList, ChapterAchievementPendingRewardDictionary,
         AchievementDictionary)
  void Initialize();
  void AfterLoad();

  // Returns the number of the current step, that is, the first unclaimed step. If the player has claimed all steps,
  // returns the number of the last step + 1.
  int GetAchievementStep(QuestType achievementType, int achievementNo, UserEventType eventType);
  BigInteger GetAchievementCount(QuestType achievementType, int achievementNo, UserEventType eventType);
  // Returns the progress since the first step. GetAchievementCount only returns the progress of the current step.
  BigInteger GetTotalAchievementCount(QuestType achievementType, int achievementNo, UserEventType eventType);
  void AddAchievementCount(QuestType achievementType, int achievementNo, UserEventType eventType,
                           const BigInteger& count);
  // Marks the current step of the achievement as claimed. Returns false if the player hasn't reached `goal`.
  bool ReceiveAchievementReward(QuestType achievementType, int achievementNo, UserEventType eventType,
                                const BigInteger& goal);
  // Updates PendingRewardList.
  void CheckClaimableAchievement(QuestType achievementType, int achievementNo, UserEventType eventType);
  const std::vector<UserEventType>& GetPendingRewardList(QuestType achievementType, int achievementNo) const;
  int GetPendingRewardCount(QuestType achievementType, int achievementNo) const;
  // Returns how many steps of this group of achievements the player has claimed.
  int GetAchievementCount(QuestType achievementType, int achievementNo) const;

  // ---- rewards for a chapter's progress ----
  bool IsReceivedChapterReward(int chapter, int step) const;
  // Marks a reward as claimed, but doesn't grant it. Returns false if it was claimed before.
  bool AddReceivedChapterReward(int chapter, int step);
  void AddPendingChapterReward(int chapter, int step);
  bool IsPendingChapterReward(int chapter, int step) const;
  bool IsPendingChapterReward(int chapter) const;
};

struct UserDailyQuestData : SaveData {
  bool Active = false;  // false after a daily reset, until the quests of the new day start
  ObscuredInteger Day;
  std::vector<int> IDList, QuestClearList, QuestClaimedList;  // ids of all, completed and claimed quests
  std::vector<int> RewardReceiveList;  // claimed chests; a chest is identified by the points that it needs
  OrderedMap<int, ObscuredBigInteger> ProgressDictionary;
  FIELDS(Active, Day, IDList, QuestClearList, QuestClaimedList, RewardReceiveList, ProgressDictionary)

  // Replaces all daily quests with these quests, and removes the player's quest points.
  void ResetDailyQuest(const std::vector<int>& idList);
  void AddDailyQuestProgress(int questID, const BigInteger& count);
  BigInteger GetDailyQuestProgress(int questID) const;
  bool IsClearDailyQuest(int questID) const;
  bool IsClaimedDailyQuestPoint(int questID) const;
  // Marks a quest as claimed, but doesn't grant its points. Returns false if it was claimed before.
  bool AddClaimedDailyQuestPoint(int questID);
  bool IsReceiveDailyQuestReward(int pointCount) const;
  // Marks a chest as claimed, but doesn't grant its rewards. Returns false if it was claimed before.
  bool AddReceiveDailyQuestReward(int neededPoints);
  // Whether the player can claim a completed quest.
  bool IsExistPendingReward() const { return QuestClaimedList.size() < QuestClearList.size(); }
};

struct UserAttendanceData : SaveData {
  ObscuredInteger AttendanceDay;  // on how many days the player has played
  std::vector<int> ReceivedList;  // the days whose rewards were claimed
  FIELDS(AttendanceDay, ReceivedList)
  PROPERTIES(CurrentAttendanceDay)
  int CurrentAttendanceDay() const;

  // Adds 1 to AttendanceDay, but not after the last day that has a reward. After each full week, does nothing until the
  // player has claimed all rewards.
  void AddAttendanceDay();
  bool IsRewardAvailable() const;
  // Marks a day's reward as claimed, but doesn't grant it. Returns false if it was claimed before.
  bool AddReceivedDay(int day);
  bool IsReceivedDay(int day) const;
};
