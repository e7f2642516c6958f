// Monsters that are part of a dungeon's stage from the start, instead of spawning in waves. They are objects of the
// stage's template with a PlacedMonster component.
#pragma once

#include "battle/stage/waves.h"

// Belongs to the monster's own object. `no` is its number in Table_Monster.
class PlacedMonster : public Component {
 public:
  int no = 0;
  bool hasToDie = false;  // the battle is won when all monsters with this flag are dead; the others can only be hit
  FIELDS(no, hasToDie)
};

// Adds the stage's placed monsters to the battle, in place of the waves.
class InGameMonsterSpawnController_Dungeon : public InGameMonsterSpawnController {
 public:
  void Initialize() override;
  void Clear() override;
  void ReturnMonster(MonsterController& monster) override;
  // The monster with the dungeon's reward, such as the stone or the vault; null if there is none.
  MonsterController* Target() const { return GetBosses().empty() ? nullptr : GetBosses().front().Get(); }

 private:
  std::vector<MonsterController*> placedMonsters_;  // they belong to the stage's template, not to a pool
};
