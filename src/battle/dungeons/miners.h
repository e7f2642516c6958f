// The goblins of the mine. They never die: each time their health is used up, they hit the stone, with the damage that
// they have received.
#pragma once

#include "battle/actors/monster.h"
#include "battle/stage/monster_detection.h"

class MonsterGauge;

class HPController_Monster_GoblinMineWorker : public HPController_Monster {
 public:
  void TakeDamage(const DamageSource& source, float damage, bool critical = false, bool instantDeath = false) override;
  Ref<MonsterGauge> gauge;
  FIELDS_AFTER(HPController, gauge)
};

class MonsterStateController_GoblinMineWorker : public MonsterStateController {
 public:
  void Generate() override;
  void Clear() override;
  void AddAttackCount(int count) { pendingAttacks_ += count; }  // hits on the stone

  std::string clips = "figure/miner";  // the clips for the figure's states
  FIELDS_AFTER(MonsterStateController, clips)

 protected:
  void SendNormalAttack() override;  // does the damage of all pending hits at once
  void Frame(float seconds) override;

 private:
  int pendingAttacks_ = 0;
};

// Gives each attack a random target, so that all goblins have to work.
class InGameMonsterDetectController_Dungeon_Stone : public InGameMonsterDetectController {
 public:
  MonsterController* GetNormalTargetMonster(MonsterController*) override { return GetRandomTargetMonster(0.2f, 0.5f); }
};
