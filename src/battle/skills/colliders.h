// Whom a skill touches: at once, or all the time.
#pragma once

#include <vector>

#include "battle/skills/function.h"
#include "engine/world/overlap.h"

// Tells what enters and leaves the collider beside it: monsters, and the edge of what is seen.
class SkillFunction_Collision : public SkillFunction {
 public:
  bool hitOnce = false;  // tells each monster once a cast, and none that leaves
  float ellipse = 0;     // makes the collider an area of this radius, in the skill's proportions
  FIELDS(hitOnce, ellipse)
  void Initialize(SkillController& skillController) override;
  void Execute() override { collider_->SetEnabled(true); }
  void OnEnded() override { collider_->SetEnabled(false); }
  void Clear() override { met_.clear(); }

 private:
  void CreateEllipseCollider(Collider& collider) const;
  Collider* collider_ = nullptr;
  std::vector<Handle<Collider>> met_;
};

// Looks once, after a delay, who is inside of its shapes, or who is on the field at all. Tells each of them once.
class SkillFunction_CastCollider : public SkillFunction {
 public:
  std::vector<Shape> shapes;
  bool everybody = false;
  float delayTime = 0;
  FIELDS(shapes, everybody, delayTime)
  void Execute() override;

 private:
  Routine Cast();
  void Find();
  RoutineHandle cast_;
  std::vector<Collider*> found_;
  std::vector<Handle<Collider>> hits_;
};
