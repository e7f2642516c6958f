/*
 * Registers the monsters of the stage's template with the battle. Initialize prepares a controller
 * on each marked object and counts those that have to die in AllMonsterCount, which the stage
 * compares with the kills. The pointers stay in placedMonsters_ until Clear has cleaned up each
 * monster.
 */
#include "battle/dungeons/placed_monsters.h"

#include "battle/actors/monster.h"
#include "battle/stage/display_values.h"

COMPONENT(PlacedMonster)
COMPONENT(InGameMonsterSpawnController_Dungeon)

void InGameMonsterSpawnController_Dungeon::Initialize() {
  InGameMonsterSpawnController::Initialize();
  for (const PlacedMonster* placedMonster : Stage().Owner().GetAllInTree<PlacedMonster>(includeHidden)) {
    MonsterController& monster = *GetOrAdd<MonsterController>(placedMonster->Owner());
    monster.Initialize();
    const bool isBoss = GetMonsterRole(placedMonster->no) == MonsterRole::Boss;
    // The position is the monster's own, so it stays where the template has placed it.
    monster.Generate({.type = GetGenerateMonsterType(placedMonster->no),
                      .no = placedMonster->no,
                      .position = monster.GetFeetPosition(),
                      .isBoss = isBoss});
    placedMonsters_.push_back(&monster);
    AddMonster(monster);
    if (placedMonster->hasToDie) ++AllMonsterCount;
  }
  // Sent once after the loop, so that the listeners find all monsters already added.
  Stage().Delegate->BossInfoChange.Execute();
}

// Calls Clear of each monster, so that the effects on the monsters return to their pools.
void InGameMonsterSpawnController_Dungeon::Clear() {
  InGameMonsterSpawnController::Clear();
  for (MonsterController* monster : placedMonsters_) monster->Clear();
  placedMonsters_.clear();
}

// Hides a dead goblin. A destroyed stone or vault stays visible.
void InGameMonsterSpawnController_Dungeon::ReturnMonster(MonsterController& monster) {
  const bool isBoss = monster.IsBoss;
  InGameMonsterSpawnController::ReturnMonster(monster);
  if (!isBoss) monster.Owner().SetActive(false);
}
