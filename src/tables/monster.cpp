#include "tables/monster.h"

#include <fmt/format.h>

#include <algorithm>

#include "tables/stage_number.h"

TABLE(Table_Monster)

void Table_Monster::Initialize() {
  Table::Initialize();
  monstersByStage_.clear();
  firstStageLevels_.clear();
  drops_.clear();
  for (const ::MonsterData& row : MonsterData) {
    if (!monstersByStage_[row.Chapter][row.Stage].TryAdd(row.No, &row))
      DebugErrorLog(fmt::format("Table_Monster Error : {}_{}_{}", row.Chapter, row.Stage, row.No));
    drops_.TryAdd(row.MonsterType, row.DropItemID01);
    constexpr int firstDungeonNumber = 900;  // the chapter number of a dungeon is the value of its StageType
    if (row.Chapter < 1 || row.Chapter >= firstDungeonNumber) continue;
    auto& firstLevels = firstStageLevels_[GetMonsterRole(row.No)];
    if (row.MonsterType == MonsterType::None) continue;
    const int level = Function::GetStageLevel(row.Chapter, row.Stage);
    if (!firstLevels.TryAdd(row.MonsterType, level)) {
      int& lowest = firstLevels[row.MonsterType];
      lowest = std::min(lowest, level);
    }
  }
}

const Table_Monster::Set* Table_Monster::GetMonsterData(int chapter, int stage) const {
  const auto* stages = monstersByStage_.Find(chapter);
  return stages ? stages->Find(stage) : nullptr;
}

int Table_Monster::GetShowMinimumLevel(MonsterType type) const {
  for (const auto& [role, firstLevels] : firstStageLevels_)
    if (const int* level = firstLevels.Find(type)) return Function::GetChapterNo(*level);
  return 0;
}

std::vector<MonsterType> Table_Monster::GetRandomMonsterList(MonsterRole role, int higherLevel) const {
  std::vector<MonsterType> monsters;
  if (const auto* firstLevels = firstStageLevels_.Find(role))
    for (const auto& [monster, level] : *firstLevels)
      if (level <= higherLevel) monsters.push_back(monster);
  return monsters;
}

CurrencyType Table_Monster::GetMonsterDropItem(MonsterType monsterType) const {
  const CurrencyType* found = drops_.Find(monsterType);
  return found ? *found : CurrencyType::None;
}
