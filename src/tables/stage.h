// Battle stages: how long they last, what they reward, and when their monsters spawn.
#pragma once

#include <map>

#include "foundation/ids/types.h"
#include "tables/table.h"

// One stage. For a stage of a dungeon, Chapter is the value of its StageType, and StageNo is the level of the dungeon.
struct InGameStageInfoData {
  int Chapter = 0, StageNo = 0;
  StageType Type{};
  int SpawnInfoIndex = 0;
  int Time = 0;  // seconds
  int Exp = 0, CrystalJar = 0;
  CurrencyType Goblin_Type{};
  std::string Goblin_Min, Goblin_Max;
  CurrencyType MidBoss_Type{};
  std::string MidBoss_Min, MidBoss_Max;
  CurrencyType LastBoss_Type{};
  std::string LastBoss_Min, LastBoss_Max;
  std::string Stone_Min, Stone_Max;
  // The minimum and maximum chance that the boss drops a rift stone, in percent.
  float MidBoss_RSMin = 0, MidBoss_RSMax = 0, LastBoss_RSMin = 0, LastBoss_RSMax = 0;
  FIELDS(Chapter, StageNo, Type, SpawnInfoIndex, Time, Exp, CrystalJar, Goblin_Type, Goblin_Min, Goblin_Max,
         MidBoss_Type, MidBoss_Min, MidBoss_Max, LastBoss_Type, LastBoss_Min, LastBoss_Max, Stone_Min, Stone_Max,
         MidBoss_RSMin, MidBoss_RSMax, LastBoss_RSMin, LastBoss_RSMax)

  void Initialize();
  // The amounts that a goblin (G), the middle boss (MB) and the last boss (LB) drop, and the number of hero stones (S).
  // Initialize converts them from the texts above.
  BigInteger G_Min, G_Max, MB_Min, MB_Max, LB_Min, LB_Max, S_Min, S_Max;

  // These functions return a random amount between the minimum and the maximum.
  BigInteger GetGoblinValue() const;
  BigInteger GetMidBossValue() const;
  BigInteger GetLastBossValue() const;
  BigInteger GetStoneValue() const;
  // These functions decide randomly whether the boss drops a rift stone.
  bool DropMidBossRiftStone() const;
  bool DropLastBossRiftStone() const;
  std::string Name() const;
  int SpawnIndex() const { return SpawnInfoIndex; }
};

// The ingredients that monsters drop in a stage. Stage is the number of the stage, counted from the first stage of
// chapter 1.
struct InGameStageDropInfoData {
  int Stage = 0;
  CurrencyType DropItemID_01{}, DropItemID_02{}, DropItemID_03{}, DropItemID_04{};
  int DropItemCount_01 = 0, DropItemCount_02 = 0, DropItemCount_03 = 0, DropItemCount_04 = 0;
  FIELDS(Stage, DropItemID_01, DropItemID_02, DropItemID_03, DropItemID_04, DropItemCount_01, DropItemCount_02,
         DropItemCount_03, DropItemCount_04)
  int GetDropCount(CurrencyType currencyType) const;
};

// The levels of the rift stones that bosses drop in a stage. A rift stone level with a higher ratio is more likely.
// Stage is the number of the stage, counted from the first stage of chapter 1.
struct InGameStageRiftStoneDropInfoData {
  int Stage = 0;
  int Level_01 = 0, Level_02 = 0, Level_03 = 0, Level_04 = 0;
  float Ratio_01 = 0, Ratio_02 = 0, Ratio_03 = 0, Ratio_04 = 0;
  FIELDS(Stage, Level_01, Level_02, Level_03, Level_04, Ratio_01, Ratio_02, Ratio_03, Ratio_04)
  int GetRiftStoneLevel() const;  // a random level, weighted by the ratios
};

struct InGameStageExpInfoData {
  int Level = 0;  // the hero level-ups in this battle; a level without a row uses the next lower row
  float Exp = 0;
  FIELDS(Level, Exp)
};

class Table_InGameStage : public Table<Table_InGameStage> {
 public:
  std::vector<InGameStageInfoData> StageInfo;
  std::vector<InGameStageDropInfoData> StageDropInfo;
  std::vector<InGameStageRiftStoneDropInfoData> StageRiftStoneDropInfo;
  std::vector<InGameStageExpInfoData> StageExpInfo;
  FIELDS(StageInfo, StageDropInfo, StageRiftStoneDropInfo, StageExpInfo)
  void Initialize() override;

  // Returns the last stage if `stageNo` is higher than all stages of the chapter. Returns null if the chapter is
  // unknown.
  const InGameStageInfoData* GetInGameStageInfoData(int chapter, int stageNo) const;
  int GetChapterMaxLevel(int chapter) const;  // the number of the chapter's last stage
  float GetStageLevelExp(int level) const;    // see InGameStageExpInfoData
  const InGameStageDropInfoData* GetStageDropInfoData(int stageNo) const { return FindRow(dropRows_, stageNo); }
  const InGameStageDropInfoData* GetStageDropInfoData(int chapter, int stage) const;
  const InGameStageRiftStoneDropInfoData* GetStageRiftStoneDropInfoData(int stageNo) const {
    return FindRow(riftStoneDropRows_, stageNo);
  }
  const InGameStageRiftStoneDropInfoData* GetStageRiftStoneDropInfoData(int chapter, int stage) const;
  bool IsPlayableChapterLevel(int chapter) const { return stages_.Find(chapter) != nullptr; }
  int GetInfinityTowerStageIndex(int stageNo) const;  // which of the tower's three stages is used for this floor
  int MaxChapter = 0;                                 // the last chapter with normal stages

 private:
  OrderedMap<int, RowMap<int, InGameStageInfoData>> stages_;
  OrderedMap<int, int> maxStageNumbers_;
  std::map<int, float> expByLevel_;
  RowMap<int, InGameStageDropInfoData> dropRows_;
  RowMap<int, InGameStageRiftStoneDropInfoData> riftStoneDropRows_;
};

// A group of monsters that spawn together. They spawn when the stage clock shows Min:Sec. If this time is below 0, they
// spawn at the start.
struct InGameStageSpawnInfoData {
  int Index = 0, Min = 0, Sec = 0;
  int No = 0;  // the number of the monster within the stage; 0 for a box
  int SpawnCount = 0, SpawnRepeat = 0;
  float SpawnInterval = 0;
  bool RushHour = false, Boss = false, TimeStop = false, ClearMonster = false;
  std::string BoxReward;  // the id of a hidden box, which is on the field or carried by the monsters of this entry
  FIELDS(Index, Min, Sec, No, SpawnCount, SpawnRepeat, SpawnInterval, RushHour, Boss, TimeStop, ClearMonster, BoxReward)
  bool IsBox() const { return No == 0 && !BoxReward.empty(); }
};

class Table_InGameStage_Wave : public Table<Table_InGameStage_Wave> {
 public:
  using Schedule = OrderedMap<int, std::vector<const InGameStageSpawnInfoData*>>;  // by second

  std::vector<InGameStageSpawnInfoData> StageSpawnInfo_Common, StageSpawnInfo_v1, StageSpawnInfo_v2,
      StageSpawnInfo_InfinityTower;
  FIELDS(StageSpawnInfo_Common, StageSpawnInfo_v1, StageSpawnInfo_v2, StageSpawnInfo_InfinityTower)
  void Initialize() override;

  void AddData(const InGameStageSpawnInfoData& data);
  const Schedule& GetInGameStageSpawnInfoData(int index) const;

 private:
  OrderedMap<int, Schedule> spawnSchedules_;
};
