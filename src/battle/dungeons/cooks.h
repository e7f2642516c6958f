// The cooks of the goblins' kitchen. They walk between random positions, and their figures change when they are hit.
#pragma once

#include "battle/actors/monster.h"

class MonsterGauge;
class PathAgent;

class MonsterMoveController_Astar : public MonsterMoveController {
 public:
  void Initialize(UnitController& unit) override;
  void Generate() override;
  void SetEnableMove(bool enable) override;
  Vec2 GetPointAhead(float ratio, bool isAnywhere) const override;

  Vec2 waitTimeRange{0.4f, 1.6f};  // seconds between two walks
  FIELDS_AFTER(MonsterMoveController, waitTimeRange)

 protected:
  void Frame(float seconds) override;
  void UpdateMovement() override;

 private:
  void SetIdle();
  void SetMove();
  PathAgent* pathAgent_ = nullptr;
  float remainingWait_ = 0;  // remaining seconds before the next walk
};

class HPController_Monster_GoblinChef : public HPController_Monster {
 public:
  void TakeDamage(const DamageSource& source, float damage, bool critical = false, bool instantDeath = false) override;

  Ref<MonsterGauge> gauge;
  std::string hurtFigure, defeatedFigure;  // the figures below half of the health, and without health
  FIELDS_AFTER(HPController, gauge, hurtFigure, defeatedFigure)

 protected:
  void Dead() override;
};
