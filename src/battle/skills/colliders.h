// The parts that find the monsters which a skill touches: continuously or once.
#pragma once

#include <vector>

#include "battle/skills/skill_part.h"
#include "engine/world/overlap.h"

// Reports what enters and leaves its object's collider: monsters as Enemy and EnemyLeaves, and the edge of the screen
// as OutOfCamera.
class SkillFunction_Collision : public SkillFunction {
 public:
  bool hitOnce = false;  // reports each monster only once in a cast, and doesn't report EnemyLeaves
  float ellipse = 0;     // not 0: replaces the collider by an ellipse with this radius, in the skill's proportions
  FIELDS(hitOnce, ellipse)
  void Initialize(SkillController& skillController) override;
  void Execute() override { collider_->SetEnabled(true); }
  void OnEnded() override { collider_->SetEnabled(false); }
  void Clear() override { reportedColliders_.clear(); }

 private:
  void CreateEllipseCollider(Collider& collider) const;
  Collider* collider_ = nullptr;
  std::vector<Handle<Collider>> reportedColliders_;
};

// Finds the monsters in its shapes once, after a delay, and reports each of them as Enemy.
class SkillFunction_CastCollider : public SkillFunction {
 public:
  std::vector<Shape> shapes;
  bool hitsAllMonsters = false;  // finds all monsters on the field
  float delayTime = 0;           // seconds
  FIELDS(shapes, hitsAllMonsters, delayTime)
  void Execute() override;

 private:
  Routine ReportMonsters();
  void FindMonsters();
  RoutineHandle routine_;
  std::vector<Collider*> overlaps_;
  std::vector<Handle<Collider>> hitColliders_;
};
