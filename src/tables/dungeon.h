// The five dungeons: their levels and rewards, and settings of the rift and the tower. Functions that need the player's
// save are defined in playerdata/owned/table_player_functions.cpp.
#pragma once

#include "foundation/ids/types.h"
#include "foundation/values/masked.h"
#include "tables/table.h"

struct TableDungeonData {
  int Level = 0;
  int UnlockChapterNo = 0, UnlockStageNo = 0;  // the normal stage that unlocks this level
  CurrencyType RewardType01{}, RewardType02{}, RewardType03{}, RewardType04{};
  std::string RewardCount01, RewardCount02, RewardCount03, RewardCount04;
  FIELDS(Level, UnlockChapterNo, UnlockStageNo, RewardType01, RewardType02, RewardType03, RewardType04, RewardCount01,
         RewardCount02, RewardCount03, RewardCount04)
  void Initialize();
  Rewards RewardCurrencyDictionary;  // without rewards whose amount is 0
};

// A setting for the dungeons: its name, such as "Rift_DropGold", and its value.
struct TableDungeonData_Variable {
  std::string Variable, Amount;
  FIELDS(Variable, Amount)
  void Initialize();
  float GetAmountFloat() const { return Value.Value(); }
  int GetAmountInt() const;
  BigInteger GetAmountBigInteger() const;
  ObscuredFloat Value;
};

// The weekly rift reward for players with a rank from RankMin to RankMax. If RankMax is 0, all players with the rank
// RankMin or a worse rank get the reward.
struct TableDungeonData_RiftRankReward {
  int RankMin = 0, RankMax = 0;
  CurrencyType RewardType01{}, RewardType02{}, RewardType03{}, RewardType04{}, RewardType05{};
  std::string RewardCount01, RewardCount02, RewardCount03, RewardCount04, RewardCount05;
  std::string RewardImage;
  FIELDS(RankMin, RankMax, RewardType01, RewardType02, RewardType03, RewardType04, RewardType05, RewardCount01,
         RewardCount02, RewardCount03, RewardCount04, RewardCount05, RewardImage)
  Rewards RewardDictionary;
};

struct TableDungeonData_Tower {
  int Stage = 0;  // the floor
  float HPRatio = 1, DamageRatio = 1;
  AttributeType ResistType1{}, ResistType2{}, ResistType3{}, ResistType4{}, ResistType5{};
  float ResistValue1 = 0, ResistValue2 = 0, ResistValue3 = 0, ResistValue4 = 0, ResistValue5 = 0;
  DebuffType Immune1{}, Immune2{}, Immune3{}, Immune4{}, Immune5{}, Immune6{}, Immune7{};
  FIELDS(Stage, HPRatio, DamageRatio, ResistType1, ResistType2, ResistType3, ResistType4, ResistType5, ResistValue1,
         ResistValue2, ResistValue3, ResistValue4, ResistValue5, Immune1, Immune2, Immune3, Immune4, Immune5, Immune6,
         Immune7)
  OrderedMap<AttributeType, float> GetResistTypeDictionary() const;
  std::vector<DebuffType> GetImmuneTypeList() const;
};

struct TableDungeonData_TowerIngredient {
  int Stage_Min = 0, Stage_Max = 0;
  int DropItemCount_01 = 0, DropItemCount_02 = 0, DropItemCount_03 = 0, DropItemCount_04 = 0, DropItemCount_05 = 0,
      DropItemCount_06 = 0, DropItemCount_07 = 0, DropItemCount_08 = 0;
  FIELDS(Stage_Min, Stage_Max, DropItemCount_01, DropItemCount_02, DropItemCount_03, DropItemCount_04, DropItemCount_05,
         DropItemCount_06, DropItemCount_07, DropItemCount_08)
  int GetDropItemCount(int monsterNo) const;  // only ordinary monsters drop ingredients; returns 0 for others
};

struct TableDungeonData_TowerReward {
  int No = 0;  // the floor
  CurrencyType NormalType1{}, NormalType2{}, PassType1{}, PassType2{};
  std::string NormalValue1, NormalValue2, PassValue1, PassValue2;
  FIELDS(No, NormalType1, NormalType2, PassType1, PassType2, NormalValue1, NormalValue2, PassValue1, PassValue2)
  void Initialize();
  // Each floor has two rewards (`no` is 1 or 2) for all players, and two for owners of the pass (`isPass`).
  CurrencyType GetRewardType(int no, bool isPass) const;
  const BigInteger& GetRewardAmount(int no, bool isPass) const;
  Rewards GetRewardDictionary(bool isPass) const;
  BigInteger NormalReward1, NormalReward2, PassReward1, PassReward2;
};

class Table_Dungeon : public Table<Table_Dungeon> {
 public:
  std::vector<TableDungeonData> DungeonData_Gold, DungeonData_Ingredient, DungeonData_Stone, DungeonData_Rift,
      DungeonData_InfinityTower;
  std::vector<TableDungeonData_Variable> DungeonData_Variable;
  std::vector<TableDungeonData_RiftRankReward> DungeonData_RiftRankReward;
  std::vector<TableDungeonData_Tower> DungeonData_Tower;
  std::vector<TableDungeonData_TowerIngredient> DungeonData_TowerIngredient;
  std::vector<TableDungeonData_TowerReward> DungeonData_TowerReward;
  FIELDS(DungeonData_Gold, DungeonData_Ingredient, DungeonData_Stone, DungeonData_Rift, DungeonData_InfinityTower,
         DungeonData_Variable, DungeonData_RiftRankReward, DungeonData_Tower, DungeonData_TowerIngredient,
         DungeonData_TowerReward)
  void Initialize() override;

  const TableDungeonData* GetTableDungeonData(StageType stageType, int lv) const {
    return FindRow(levels_, stageType, lv);
  }
  int GetDungeonMaxLevel(StageType stageType) const;
  // Whether the player has cleared the normal stage that unlocks this level of the dungeon.
  bool IsOpenDungeonCondition(StageType dungeonType, int lv) const;
  // Whether the player may enter this level of the dungeon: IsOpenDungeonCondition is true, and the player has cleared
  // all lower levels of the dungeon.
  bool IsOpenDungen(StageType dungeonType, int lv) const;
  const TableDungeonData_Variable* GetDungeonVariable(std::string_view variable) const {
    return FindRow(variables_, variable);
  }
  BigInteger GetDungeonRiftPoint(int stageNo) const;  // the points that a level of the rift gives
  const TableDungeonData_RiftRankReward* GetRiftRankReward(int rank) const;
  // For numbers above the top floor, returns the top floor.
  const TableDungeonData_Tower* GetTowerData(int stageNo) const;
  const TableDungeonData_TowerIngredient* GetTowerIngredient(int stageNo) const;
  const TableDungeonData_TowerReward* GetTowerRewardData(int stageNo) const { return FindRow(towerRewards_, stageNo); }
  int DungeonTowerMaxLevel = 0;

 private:
  OrderedMap<StageType, RowMap<int, TableDungeonData>> levels_;
  OrderedMap<StageType, int> maxLevels_;
  RowMap<std::string_view, TableDungeonData_Variable> variables_;
  RowMap<int, TableDungeonData_Tower> floors_;
  RowMap<int, TableDungeonData_TowerReward> towerRewards_;
};
