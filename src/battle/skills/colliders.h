// The parts of a skill that find monsters.
#pragma once

#include <vector>

#include "battle/skills/skill_part.h"
#include "engine/world/overlap.h"

// Reports the event EnemyEnters when a monster enters the collider, and EnemyLeaves when a monster leaves the collider.
// Reports OutOfCamera when the collider touches the edge of the screen.
class SkillFunction_Collision : public SkillFunction {
 public:
  bool hitOnce = false;     // reports each monster only once in a cast, and doesn't report EnemyLeaves
  float ellipseRadius = 0;  // if not 0, the collider becomes an ellipse with this radius (see SkillController::Matrix)
  FIELDS(hitOnce, ellipseRadius)
  void Initialize(SkillController& skillController) override;
  void Execute() override { collider_->SetEnabled(true); }
  void OnEnded() override { collider_->SetEnabled(false); }
  void Clear() override { reportedColliders_.clear(); }

 private:
  void CreateEllipseCollider(Collider& collider) const;
  Collider* collider_ = nullptr;
  std::vector<Handle<Collider>> reportedColliders_;
};

// Finds all monsters in `shapes` once, after `delayTime`. Reports the event EnemyEnters for each monster.
class SkillFunction_CastCollider : public SkillFunction {
 public:
  std::vector<Shape> shapes;
  bool hitsAllMonsters = false;  // finds all monsters on the field, also outside of `shapes`
  float delayTime = 0;           // seconds
  FIELDS(shapes, hitsAllMonsters, delayTime)
  void Execute() override;
  void FinishPendingHit() override;

 private:
  Routine HitAfterDelay();
  void FindMonsterColliders();
  RoutineHandle pendingHit_;
  bool isHitting_ = false;
  std::vector<Collider*> overlappingColliders_;
  std::vector<Handle<Collider>> monsterColliders_;
};
