// The goblins in the mine. They never die. A goblin who has lost all his health hits the stone once, and is healed.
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
  void AddAttackCount(int count) { pendingAttacks_ += count; }  // makes the goblin hit the stone `count` times

  std::string clips = "figure/miner";  // the file with the animations of the goblins
  FIELDS_AFTER(MonsterStateController, clips)

 protected:
  void SendNormalAttack() override;  // does the damage of all pending attacks at once
  void OnUpdate(float seconds) override;

 private:
  int pendingAttacks_ = 0;
};

// Gives each attack of a hero a random target, so that all goblins are hit.
class InGameMonsterDetectController_Dungeon_Stone : public InGameMonsterDetectController {
 public:
  MonsterController* GetNormalTargetMonster(MonsterController*) override { return GetRandomTargetMonster(0.2f, 0.5f); }
};
