#include "tables/monster.h"

#include <fmt/format.h>

#include <algorithm>

#include "tables/stage_number.h"

TABLE(Table_Monster)

void Table_Monster::Initialize() {
  Table::Initialize();
  monstersByStage_.clear();
  firstStageLevelsByRole_.clear();
  dropItemsByMonster_.clear();
  for (const ::MonsterData& row : MonsterData) {
    if (!monstersByStage_[row.Chapter][row.Stage].TryAdd(row.No, &row))
      DebugErrorLog(fmt::format("Table_Monster Error : {}_{}_{}", row.Chapter, row.Stage, row.No));
    dropItemsByMonster_.TryAdd(row.MonsterType, row.DropItemID01);
    constexpr int firstDungeonNumber = 900;  // the chapter number of a dungeon is the value of its StageType
    const bool isInNormalStage = row.Chapter >= 1 && row.Chapter < firstDungeonNumber;
    if (!isInNormalStage) continue;
    auto& firstStageLevels = firstStageLevelsByRole_[GetMonsterRole(row.No)];
    if (row.MonsterType == MonsterType::None) continue;
    const int stageLevel = Function::GetStageLevel(row.Chapter, row.Stage);
    if (!firstStageLevels.TryAdd(row.MonsterType, stageLevel)) {
      int& firstStageLevel = firstStageLevels[row.MonsterType];
      firstStageLevel = std::min(firstStageLevel, stageLevel);
    }
  }
}

const Table_Monster::Set* Table_Monster::GetMonsterData(int chapter, int stage) const {
  const auto* stages = monstersByStage_.Find(chapter);
  return stages ? stages->Find(stage) : nullptr;
}

int Table_Monster::GetShowMinimumLevel(MonsterType type) const {
  for (const auto& [role, firstStageLevels] : firstStageLevelsByRole_)
    if (const int* firstStageLevel = firstStageLevels.Find(type)) return Function::GetChapterNo(*firstStageLevel);
  return 0;
}

std::vector<MonsterType> Table_Monster::GetRandomMonsterList(MonsterRole role, int maxStageLevel) const {
  std::vector<MonsterType> monsters;
  if (const auto* firstStageLevels = firstStageLevelsByRole_.Find(role))
    for (const auto& [monster, firstStageLevel] : *firstStageLevels)
      if (firstStageLevel <= maxStageLevel) monsters.push_back(monster);
  return monsters;
}

CurrencyType Table_Monster::GetMonsterDropItem(MonsterType monsterType) const {
  const CurrencyType* found = dropItemsByMonster_.Find(monsterType);
  return found ? *found : CurrencyType::None;
}
