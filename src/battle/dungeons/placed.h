// Monsters that stand in a dungeon from the start, instead of waves. The stage's template has them, each with a
// PlacedMonster.
#pragma once

#include "battle/stage/waves.h"

// On a monster's own object: his number in the stage's set.
class PlacedMonster : public Component {
 public:
  int no = 0;
  bool hasToDie = false;  // else he is only there to be hit
  FIELDS(no, hasToDie)
};

// The battle is won when all have fallen who have to.
class InGameMonsterSpawnController_Dungeon : public InGameMonsterSpawnController {
 public:
  void Initialize() override;
  void Clear() override;
  void ReturnMonster(MonsterController& monster) override;
  MonsterController* Target() const { return GetBosses().empty() ? nullptr : GetBosses().front().Get(); }

 private:
  std::vector<MonsterController*> placed_;  // they belong to the stage, not to a pool
};
