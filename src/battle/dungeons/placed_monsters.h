// The monsters of resource dungeons, which are on the field from the start. The stage's template has a PlacedMonster
// component for each monster.
#pragma once

#include "battle/stage/waves.h"

class PlacedMonster : public Component {
 public:
  int no = 0;             // the monster's number in Table_Monster
  bool hasToDie = false;  // the player wins when all monsters with this flag are dead
  FIELDS(no, hasToDie)
};

// Adds the monsters in the dungeon's template to the battle, instead of spawning new ones.
class InGameMonsterSpawnController_Dungeon : public InGameMonsterSpawnController {
 public:
  void Initialize() override;
  void Clear() override;
  void ReturnMonster(MonsterController& monster) override;
  // Returns the stone or the vault, which contains the dungeon's reward. Returns null in the kitchen.
  MonsterController* Target() const { return GetBosses().empty() ? nullptr : GetBosses().front().Get(); }

 private:
  std::vector<MonsterController*> placedMonsters_;
};
