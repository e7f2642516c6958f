// The goblins of the mine. They never fall: each time their health runs out, they strike the stone instead, for as much
// as they have taken.
#pragma once

#include "battle/actors/monster.h"
#include "battle/stage/detect.h"

class MonsterGauge;

class HPController_Monster_GoblinMineWorker : public HPController_Monster {
 public:
  void TakeDamage(const DamageSource& deed, float damage, bool critical = false, bool instantDeath = false) override;
  Ref<MonsterGauge> gauge;
  FIELDS_AFTER(HPController, gauge)
};

class MonsterStateController_GoblinMineWorker : public MonsterStateController {
 public:
  void Generate() override;
  void Clear() override;
  void AddAttackCount(int count) { addAttackCount_ += count; }

  std::string clips = "figure/miner";
  FIELDS_AFTER(MonsterStateController, clips)

 protected:
  void SendNormalAttack() override;  // all that is due, in one blow
  void Frame(float seconds) override;

 private:
  int addAttackCount_ = 0;
};

// The heroes aim at any of the goblins, so that all of them have to work.
class InGameMonsterDetectController_Dungeon_Stone : public InGameMonsterDetectController {
 public:
  MonsterController* GetNormalTargetMonster(MonsterController*) override { return GetRandomTargetMonster(0.2f, 0.5f); }
};
