/*
 * Brings the monsters that already stand in the stage into the battle. Initialize gives each
 * marked object a controller, generates the monster where it stands, and remembers it in placed_,
 * which Clear later goes through and empties.
 */
#include "battle/dungeons/placed.h"

#include "battle/actors/monster.h"
#include "battle/stage/channels.h"

COMPONENT(PlacedMonster)
COMPONENT(InGameMonsterSpawnController_Dungeon)

void InGameMonsterSpawnController_Dungeon::Initialize() {
  InGameMonsterSpawnController::Initialize();
  for (const PlacedMonster* mark : Stage().Owner().All<PlacedMonster>(true)) {
    MonsterController& monster = *GetOrAdd<MonsterController>(mark->Owner());
    monster.Initialize();
    monster.Generate(
        {GetGenerateMonsterType(mark->no), mark->no, monster.Feet(), RoleOf(mark->no) == MonsterRole::Boss});
    placed_.push_back(&monster);
    Join(monster);
    // The flag adds 1 or 0, so a monster that doesn't have to die leaves the count as it is.
    AllMonsterCount += mark->hasToDie;
  }
  Stage().Delegate->BossInfoChange.Execute();
}

// What hangs on them belongs to pools.
void InGameMonsterSpawnController_Dungeon::Clear() {
  InGameMonsterSpawnController::Clear();
  for (MonsterController* monster : placed_) monster->Clear();
  placed_.clear();
}

// The large ones stay and show what was in them.
void InGameMonsterSpawnController_Dungeon::ReturnMonster(MonsterController& monster) {
  // Read before the base class handles the monster, so that the choice below doesn't depend on
  // what that call changes.
  const bool isLarge = monster.IsBoss;
  InGameMonsterSpawnController::ReturnMonster(monster);
  if (!isLarge) monster.Owner().SetActive(false);
}
