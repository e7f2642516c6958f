/*
 * Prepares the dungeon tables for lookup: amounts given as text become numbers, and rows are
 * indexed by level, setting name or floor. Initialize must run first, because the lookups use
 * these indexes and the parsed amounts. The indexes point into the public vectors, which must keep
 * their rows in place afterwards. Rank rewards and tower ingredients apply to ranges, so their
 * rows are searched in table order instead.
 */
#include "tables/dungeon.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "engine/base/log.h"
#include "engine/base/ranges.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "tables/monster.h"

TABLE(Table_Dungeon)

RANGES(TableDungeonData, {"Level", 0, 10000})
RANGES(TableDungeonData_Tower, {"Stage", 0, 10000})

void TableDungeonData::Initialize() {
  // Removes the rewards of an earlier call, which could otherwise remain if a reward's amount is
  // now 0.
  RewardCurrencyDictionary.clear();
  for (const auto& [type, amount] : ReadRewards({{RewardType01, RewardCount01},
                                                 {RewardType02, RewardCount02},
                                                 {RewardType03, RewardCount03},
                                                 {RewardType04, RewardCount04}}))
    if (amount > 0) RewardCurrencyDictionary[type] = amount;
}

void TableDungeonData_Variable::Initialize() {
  float value = 0;
  const auto [end, error] = std::from_chars(Amount.data(), Amount.data() + Amount.size(), value);
  // The whole text must be a number. For "12abc", from_chars succeeds but stops at "a", so the
  // comparison of the end rejects it.
  const bool isNumber = error == std::errc() && end == Amount.data() + Amount.size();
  // After an error, Value keeps its previous content, and the row still gets indexed.
  if (!isNumber) return LogError("TableDungeonData_Variable {} Error", Variable);
  Value = ObscuredFloat(value);
}

// Both conversions start from a float, which can't hold every whole number above 16777216. A
// setting of 16777217 is read as 16777216.
int TableDungeonData_Variable::GetAmountInt() const { return Function::ToInt(GetAmountFloat()); }
BigInteger TableDungeonData_Variable::GetAmountBigInteger() const { return BigInteger::FromDouble(GetAmountFloat()); }

OrderedMap<AttributeType, float> TableDungeonData_Tower::GetResistTypeDictionary() const {
  OrderedMap<AttributeType, float> resists;
  const std::pair<AttributeType, float> resistsInTable[] = {{ResistType1, ResistValue1},
                                                            {ResistType2, ResistValue2},
                                                            {ResistType3, ResistValue3},
                                                            {ResistType4, ResistValue4},
                                                            {ResistType5, ResistValue5}};
  // Unused slots contain None and are skipped. If an element appears twice, the value of its first
  // slot counts.
  for (const auto& [type, value] : resistsInTable)
    if (type != AttributeType::None) resists.TryAdd(type, value);
  return resists;
}

std::vector<DebuffType> TableDungeonData_Tower::GetImmuneTypeList() const {
  std::vector<DebuffType> immuneDebuffs{Immune1, Immune2, Immune3, Immune4, Immune5, Immune6, Immune7};
  // Unused slots contain None. The remaining debuffs keep their order in the table.
  std::erase(immuneDebuffs, DebuffType::None);
  return immuneDebuffs;
}

int TableDungeonData_TowerIngredient::GetDropItemCount(int monsterNo) const {
  const int dropCountsByMonster[] = {DropItemCount_01, DropItemCount_02, DropItemCount_03, DropItemCount_04,
                                     DropItemCount_05, DropItemCount_06, DropItemCount_07, DropItemCount_08};
  const bool isOrdinaryMonster = monsterNo >= MonsterNumber::First && monsterNo <= MonsterNumber::Last;
  // The first ordinary monster uses DropItemCount_01. The range from First to Last must not be
  // longer than the eight counts, or the index would leave the array.
  return isOrdinaryMonster ? dropCountsByMonster[monsterNo - MonsterNumber::First] : 0;
}

void TableDungeonData_TowerReward::Initialize() {
  // The amount of a slot without a currency isn't parsed, so its text may be blank.
  if (PassType1 != CurrencyType::None) PassReward1 = ParseAmount(PassValue1);
  if (PassType2 != CurrencyType::None) PassReward2 = ParseAmount(PassValue2);
  if (NormalType1 != CurrencyType::None) NormalReward1 = ParseAmount(NormalValue1);
  if (NormalType2 != CurrencyType::None) NormalReward2 = ParseAmount(NormalValue2);
}

CurrencyType TableDungeonData_TowerReward::GetRewardType(int no, bool isPass) const {
  // Every number other than 1 selects the second reward. GetRewardAmount makes the same choice, so
  // a type and an amount requested with the same arguments belong together.
  if (isPass) return no == 1 ? PassType1 : PassType2;
  return no == 1 ? NormalType1 : NormalType2;
}

const BigInteger& TableDungeonData_TowerReward::GetRewardAmount(int no, bool isPass) const {
  if (isPass) return no == 1 ? PassReward1 : PassReward2;
  return no == 1 ? NormalReward1 : NormalReward2;
}

Rewards TableDungeonData_TowerReward::GetRewardDictionary(bool isPass) const {
  Rewards rewards;
  for (const int rewardNo : {1, 2})
    if (const CurrencyType type = GetRewardType(rewardNo, isPass); type != CurrencyType::None)
      rewards.TryAdd(type, GetRewardAmount(rewardNo, isPass));
  return rewards;
}

void Table_Dungeon::Initialize() {
  Table::Initialize();
  // The maximum levels must be cleared too: the loop below only raises them, so an old, higher
  // maximum would survive a second call.
  levels_.clear();
  maxLevels_.clear();
  const std::pair<StageType, std::vector<TableDungeonData>*> lists[] = {
      {StageType::Dungeon_Gold, &DungeonData_Gold},
      {StageType::Dungeon_Ingredient, &DungeonData_Ingredient},
      {StageType::Dungeon_Stone, &DungeonData_Stone},
      {StageType::Dungeon_Rift, &DungeonData_Rift},
      {StageType::Dungeon_InfinityTower, &DungeonData_InfinityTower}};
  for (const auto& [type, rows] : lists) {
    // This creates an entry even for a dungeon without rows, whose maximum level is then 0.
    int& maxLevel = maxLevels_[type];
    auto& levels = levels_[type];
    for (TableDungeonData& row : *rows) {
      // The rewards are read only for a row that enters the index. A repeated level is logged
      // instead, and GetTableDungeonData doesn't return its row.
      if (levels.TryAdd(row.Level, &row))
        row.Initialize();
      else
        DebugErrorLog(fmt::format("Table_Dungeon Error : {}_{}", Name(type), row.Level));
      maxLevel = std::max(maxLevel, row.Level);
    }
  }
  for (TableDungeonData_RiftRankReward& row : DungeonData_RiftRankReward)
    row.RewardDictionary = ReadRewards({{row.RewardType01, row.RewardCount01},
                                        {row.RewardType02, row.RewardCount02},
                                        {row.RewardType03, row.RewardCount03},
                                        {row.RewardType04, row.RewardCount04},
                                        {row.RewardType05, row.RewardCount05}});
  for (TableDungeonData_Variable& row : DungeonData_Variable) row.Initialize();
  // The keys are views of the names stored in the rows, so a name must not change while the index
  // is in use.
  IndexRows(variables_, DungeonData_Variable, &TableDungeonData_Variable::Variable,
            [&](auto& row) { DebugErrorLog(fmt::format("Table_Dungeon Rift Variable Error : {}", row.Variable)); });
  IndexRows(
      floors_, DungeonData_Tower, [](auto& row) { return row.Stage; },
      [&](auto& row) { DebugErrorLog(fmt::format("Table_Dungeon Tower Error : {}", row.Stage)); });
  // GetTowerData needs this maximum to limit its floor number. The rows don't have to be sorted by
  // floor.
  for (const int floor : floors_.Keys()) DungeonTowerMaxLevel = std::max(DungeonTowerMaxLevel, floor);
  for (TableDungeonData_TowerReward& row : DungeonData_TowerReward) row.Initialize();
  IndexRows(
      towerRewards_, DungeonData_TowerReward, [](auto& row) { return row.No; },
      [&](auto& row) { DebugErrorLog(fmt::format("Table_Dungeon Tower Reward Error : {}", row.No)); });
}

int Table_Dungeon::GetDungeonMaxLevel(StageType stageType) const {
  const int* maxLevel = maxLevels_.Find(stageType);
  return maxLevel ? *maxLevel : 0;
}

BigInteger Table_Dungeon::GetDungeonRiftPoint(int stageNo) const {
  const auto* firstStagePointsRow = GetDungeonVariable("Rift_LevelDropPoint");
  const auto* factorPerStageRow = GetDungeonVariable("Rift_LevelDropPointRatio");
  const BigInteger firstStagePoints = firstStagePointsRow ? firstStagePointsRow->GetAmountBigInteger() : BigInteger(0);
  // The first level gets the basic points without a factor, and so does every level if the factor
  // is missing from the table. If the basic points are missing, the result is 0.
  if (stageNo <= 1 || !factorPerStageRow) return firstStagePoints;
  // The factor applies once for each level after the first. With 100 points and a factor of 2,
  // level 4 gives 100 * 2 * 2 * 2 = 800.
  const float stageFactor = std::pow(factorPerStageRow->GetAmountFloat(), float(stageNo - 1));
  return Function::MoneyFormatter::ScaleToBigInteger(firstStagePoints, stageFactor);
}

const TableDungeonData_RiftRankReward* Table_Dungeon::GetRiftRankReward(int rank) const {
  // The first matching row wins, so the order of the rows matters if their ranges overlap. A row
  // with RankMin 101 and RankMax 0 matches rank 5000, but also rank 101.
  for (const TableDungeonData_RiftRankReward& row : DungeonData_RiftRankReward) {
    const bool hasRankLimit = row.RankMax != 0;
    if (rank >= row.RankMin && (!hasRankLimit || rank <= row.RankMax)) return &row;
  }
  return nullptr;
}

const TableDungeonData_Tower* Table_Dungeon::GetTowerData(int stageNo) const {
  // Only the upper end is limited: if the top floor is 200, floor 250 gives the row of floor 200.
  // A number below the first floor finds no row.
  return FindRow(floors_, std::min(stageNo, DungeonTowerMaxLevel));
}

const TableDungeonData_TowerIngredient* Table_Dungeon::GetTowerIngredient(int stageNo) const {
  // Both ends belong to the range. Unlike in GetTowerData, the floor number isn't limited, so a
  // floor above the last range gives a null pointer.
  for (const TableDungeonData_TowerIngredient& row : DungeonData_TowerIngredient)
    if (row.Stage_Min <= stageNo && stageNo <= row.Stage_Max) return &row;
  return nullptr;
}
