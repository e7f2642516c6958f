// The rewards for a player's progress: achievements, attendance, daily quests and account levels.
#pragma once

#include "foundation/ids/event_type.h"
#include "tables/table.h"

// One step of an achievement, with its goal and its rewards.
struct TableAchievementData {
  int No = 0;  // the achievement's number; for chapter achievements, the chapter's number
  UserEventType AchieveCategory{};
  int Step = 0;
  std::string GoalCount;
  CurrencyType RewardType01{}, RewardType02{}, RewardType03{}, RewardType04{};
  std::string RewardCount01, RewardCount02, RewardCount03, RewardCount04;
  FIELDS(No, AchieveCategory, Step, GoalCount, RewardType01, RewardType02, RewardType03, RewardType04, RewardCount01,
         RewardCount02, RewardCount03, RewardCount04)

  void Initialize();
  Rewards RewardDictionary;
  BigInteger Goal;
};

struct TableChapterRewardData {
  int No = 0;  // the chapter
  int Step = 0;
  std::string RewardImage;  // the picture of a box that contains the reward; empty if the reward itself is shown
  float Progress = 0;
  CurrencyType RewardType01{}, RewardType02{}, RewardType03{}, RewardType04{};
  std::string RewardCount01, RewardCount02, RewardCount03, RewardCount04;
  FIELDS(No, Step, RewardImage, Progress, RewardType01, RewardType02, RewardType03, RewardType04, RewardCount01,
         RewardCount02, RewardCount03, RewardCount04)

  bool IsBox() const { return !RewardImage.empty(); }
  Rewards RewardDictionary;
};

class Table_Achievement : public Table<Table_Achievement> {
 public:
  std::vector<TableAchievementData> Common, Chapter;
  std::vector<TableChapterRewardData> ChapterReward;
  std::vector<TableAchievementData> Stage;
  FIELDS(Common, Chapter, ChapterReward, Stage)
  void Initialize() override;

  std::vector<int> GetAchievementNoList(QuestType questType) const;
  std::vector<UserEventType> GetAchievementCategoryList(QuestType questType, int no) const;
  const TableAchievementData* GetTableAchievementData(QuestType questType, int no, UserEventType category,
                                                      int step) const;
  // These two functions return the number of steps, not of achievements.
  int GetAchievementCount(QuestType questType, int no) const;
  int GetAchievementCount(QuestType questType, int no, UserEventType category) const;
  const RowMap<int, TableChapterRewardData>* GetChapterAchievementReward(int chapter) const;
  const TableChapterRewardData* GetChapterRewardData(int chapter, int step) const;

 private:
  using Steps = RowMap<int, TableAchievementData>;
  using Categories = OrderedMap<UserEventType, Steps>;
  void IndexAchievements(QuestType questType, std::vector<TableAchievementData>& rows);
  OrderedMap<QuestType, OrderedMap<int, Categories>> achievements_;
  OrderedMap<int, RowMap<int, TableChapterRewardData>> chapterRewards_;
};

struct TableDailyAttendance {
  int Day = 0;
  CurrencyType RewardType01{}, RewardType02{}, RewardType03{}, RewardType04{};
  std::string RewardCount01, RewardCount02, RewardCount03, RewardCount04;
  FIELDS(Day, RewardType01, RewardType02, RewardType03, RewardType04, RewardCount01, RewardCount02, RewardCount03,
         RewardCount04)
  Rewards RewardDictionary;
};

struct TableDailyQuestData {
  int QuestID = 0;
  UserEventType QuestType{};
  std::string GoalCount;
  int RewardCount = 0;  // the quest points that the player gets
  FIELDS(QuestID, QuestType, GoalCount, RewardCount)
  BigInteger Goal;
};

struct TableDailyQuestRewardData {
  int PointCount = 0;  // the quest points that the player needs for this reward
  CurrencyType RewardType01{};
  std::string RewardCount01;
  CurrencyType RewardType02{};
  std::string RewardCount02;
  CurrencyType RewardType03{};
  std::string RewardCount03;
  CurrencyType RewardType04{};
  std::string RewardCount04;
  CurrencyType RewardType05{};
  std::string RewardCount05;
  FIELDS(PointCount, RewardType01, RewardCount01, RewardType02, RewardCount02, RewardType03, RewardCount03,
         RewardType04, RewardCount04, RewardType05, RewardCount05)

  const Rewards& GetRewardDictionary() const { return rewards; }
  Rewards rewards;
};

class Table_Quest : public Table<Table_Quest> {
 public:
  std::vector<TableDailyAttendance> DailyAttendance;
  std::vector<TableDailyQuestData> DailyQuest;
  std::vector<TableDailyQuestRewardData> DailyQuest_Reward;
  FIELDS(DailyAttendance, DailyQuest, DailyQuest_Reward)
  void Initialize() override;

  const TableDailyAttendance* GetTableDailyAttendance(int day) const { return FindRow(attendance_, day); }
  const TableDailyQuestData* GetTableDailyQuestData(int questID) const { return FindRow(quests_, questID); }
  int MaxAttendanceDay = 0;

 private:
  RowMap<int, TableDailyAttendance> attendance_;
  RowMap<int, TableDailyQuestData> quests_;
};

struct TableLevelData {
  int Level = 0;
  int Exp = 0;  // needed for the next level
  FIELDS(Level, Exp)
};

// The rewards of an account level: two for all players, and two for owners of the pass.
struct TableLevelRewardData {
  int Level = 0;
  CurrencyType RewardType01{}, RewardType02{}, PassRewardType01{}, PassRewardType02{};
  std::string RewardCount01, RewardCount02, PassRewardCount01, PassRewardCount02;
  FIELDS(Level, RewardType01, RewardType02, PassRewardType01, PassRewardType02, RewardCount01, RewardCount02,
         PassRewardCount01, PassRewardCount02)

  // Each level has two rewards (`no` is 1 or 2) for all players, and two for owners of the pass (`pass`).
  CurrencyType GetRewardType(int no, bool pass) const;
  const BigInteger& GetRewardAmount(int no, bool pass) const;
  BigInteger Reward01, Reward02, PassReward01, PassReward02;
};

class Table_Level : public Table<Table_Level> {
 public:
  std::vector<TableLevelData> Level;
  std::vector<TableLevelRewardData> LevelReward;
  FIELDS(Level, LevelReward)
  void Initialize() override;

  // Returns the experience needed to get from `level` to the next level. Returns null for the highest level.
  const TableLevelData* GetTableLevelData(int level) const { return FindRow(levels_, level); }
  const TableLevelRewardData* GetTableLevelRewardData(int level) const { return FindRow(rewards_, level); }
  int MinimumLevel = 0, MaximumLevel = 0;  // the levels of the first and the last reward

 private:
  RowMap<int, TableLevelData> levels_;
  RowMap<int, TableLevelRewardData> rewards_;
};
