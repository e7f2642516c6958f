// The cooks of the goblins' kitchen: they stroll from place to place with what they have taken, and lose heart when
// they are hit.
#pragma once

#include "battle/actors/monster.h"

class MonsterGauge;
class PathAgent;

class MonsterMoveController_Astar : public MonsterMoveController {
 public:
  void Initialize(UnitController& unit) override;
  void Generate() override;
  void SetEnableMove(bool enable) override;
  Vec2 Ahead(float share, bool beside) const override;

  Vec2 waitTimeRange{0.4f, 1.6f};  // seconds of rest between two walks
  FIELDS_AFTER(MonsterMoveController, waitTimeRange)

 protected:
  void Frame(float seconds) override;
  void UpdateMovement() override;

 private:
  void SetIdle();
  void SetMove();
  PathAgent* ai_ = nullptr;
  float time_ = 0;  // of rest that is left
};

class HPController_Monster_GoblinChef : public HPController_Monster {
 public:
  void TakeDamage(const DamageSource& deed, float damage, bool critical = false, bool instantDeath = false) override;

  Ref<MonsterGauge> gauge;
  std::string scared, dizzy;  // figures: when half of the health is gone, and all of it
  FIELDS_AFTER(HPController, gauge, scared, dizzy)

 protected:
  void Dead() override;
};
