// The cooks in the goblins' kitchen. They walk around at random, and look hurt when they have lost half of their
// health.
#pragma once

#include "battle/actors/monster.h"

class MonsterGauge;
class PathAgent;

class MonsterMoveController_Astar : public MonsterMoveController {
 public:
  void Initialize(UnitController& unit) override;
  void Generate() override;
  void SetEnableMove(bool enable) override;
  Vec2 GetPointTowardsWall(float progressToWall, bool usesRandomMapX) const override;

  Vec2 waitTimeRange{0.4f, 1.6f};  // seconds between two walks
  FIELDS_AFTER(MonsterMoveController, waitTimeRange)

 protected:
  void OnUpdate(float seconds) override;
  void UpdateMovement() override;

 private:
  void StartWaiting();
  void StartWalking();
  PathAgent* pathAgent_ = nullptr;
  float remainingWaitSeconds_ = 0;  // seconds until the next walk
};

class HPController_Monster_GoblinChef : public HPController_Monster {
 public:
  void TakeDamage(const DamageSource& source, float damage, bool critical = false, bool instantDeath = false) override;

  Ref<MonsterGauge> gauge;
  std::string hurtFigure, defeatedFigure;  // the figure below half of the health, and after death
  FIELDS_AFTER(HPController, gauge, hurtFigure, defeatedFigure)

 protected:
  void Dead() override;
};
