/*
 * Builds lookup maps from the monster rows: by chapter, stage and number, by type for the drop,
 * and by role and type for the lowest stage level of a first appearance. The lookups read only
 * these maps, so Initialize must run first. The stage map holds pointers to the rows, so the row
 * vector must not change afterwards unless Initialize runs again.
 */
#include "tables/monster.h"

#include <fmt/format.h>

#include <algorithm>

#include "tables/stage_number.h"

TABLE(Table_Monster)

void Table_Monster::Initialize() {
  Table::Initialize();
  monstersByStage_.clear();
  firstAppearancesByRole_.clear();
  dropItemsByMonster_.clear();
  for (const ::MonsterData& row : MonsterData) {
    if (!monstersByStage_[row.Chapter][row.Stage].TryAdd(row.No, &row))
      DebugErrorLog(fmt::format("Table_Monster Error : {}_{}_{}", row.Chapter, row.Stage, row.No));
    // The first row of a type decides its drop; later rows don't replace it.
    dropItemsByMonster_.TryAdd(row.MonsterType, row.DropItemID01);
    // Rows that fail this test can still be found by stage and can still set a drop, but never
    // count as a first appearance.
    if (!Function::IsChapter(row.Chapter)) continue;
    auto& firstAppearances = firstAppearancesByRole_[GetMonsterRole(row.No)];
    if (row.MonsterType == MonsterType::None) continue;
    const int stageLevel = Function::GetStageLevel(row.Chapter, row.Stage);
    // A known type keeps the smaller level, so the order of the rows doesn't matter: levels 12, 5
    // and 9 leave 5.
    if (!firstAppearances.TryAdd(row.MonsterType, stageLevel)) {
      int& firstAppearanceStageLevel = firstAppearances[row.MonsterType];
      firstAppearanceStageLevel = std::min(firstAppearanceStageLevel, stageLevel);
    }
  }
}

const Table_Monster::Set* Table_Monster::GetMonsterData(int chapter, int stage) const {
  const auto* stages = monstersByStage_.Find(chapter);
  return stages ? stages->Find(stage) : nullptr;
}

int Table_Monster::GetShowMinimumLevel(MonsterType type) const {
  for (const auto& [role, firstAppearances] : firstAppearancesByRole_)
    if (const int* firstAppearanceStageLevel = firstAppearances.Find(type))
      return Function::GetChapterNo(*firstAppearanceStageLevel);
  return 0;
}

std::vector<MonsterType> Table_Monster::GetRandomMonsterList(MonsterRole role, int maxStageLevel) const {
  std::vector<MonsterType> monsters;
  if (const auto* firstAppearances = firstAppearancesByRole_.Find(role))
    for (const auto& [monster, firstAppearanceStageLevel] : *firstAppearances)
      if (firstAppearanceStageLevel <= maxStageLevel) monsters.push_back(monster);
  return monsters;
}

CurrencyType Table_Monster::GetMonsterDropItem(MonsterType monsterType) const {
  const CurrencyType* found = dropItemsByMonster_.Find(monsterType);
  return found ? *found : CurrencyType::None;
}
