#include "battle/dungeons/placed_monsters.h"

#include "battle/actors/monster.h"
#include "battle/stage/display_values.h"

COMPONENT(PlacedMonster)
COMPONENT(InGameMonsterSpawnController_Dungeon)

void InGameMonsterSpawnController_Dungeon::Initialize() {
  InGameMonsterSpawnController::Initialize();
  for (const PlacedMonster* placedMonster : Stage().Owner().GetAllInTree<PlacedMonster>(true)) {
    MonsterController& monster = *GetOrAdd<MonsterController>(placedMonster->Owner());
    monster.Initialize();
    monster.Generate({GetGenerateMonsterType(placedMonster->no), placedMonster->no, monster.GetFeetPosition(),
                      GetMonsterRole(placedMonster->no) == MonsterRole::Boss});
    placedMonsters_.push_back(&monster);
    AddMonster(monster);
    AllMonsterCount += placedMonster->hasToDie;
  }
  Stage().Delegate->BossInfoChange.Execute();
}

// Clears the monsters, because the effects that are attached to them belong to pools.
void InGameMonsterSpawnController_Dungeon::Clear() {
  InGameMonsterSpawnController::Clear();
  for (MonsterController* monster : placedMonsters_) monster->Clear();
  placedMonsters_.clear();
}

// Leaves the stone and the vault visible after their death, to show what was in them.
void InGameMonsterSpawnController_Dungeon::ReturnMonster(MonsterController& monster) {
  const bool isBoss = monster.IsBoss;
  InGameMonsterSpawnController::ReturnMonster(monster);
  if (!isBoss) monster.Owner().SetActive(false);
}
