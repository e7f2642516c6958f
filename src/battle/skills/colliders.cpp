#include "battle/skills/colliders.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "battle/stage/waves.h"
#include "engine/world/world.h"

COMPONENT(SkillFunction_Collision)
COMPONENT(SkillFunction_CastCollider)

void SkillFunction_Collision::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  collider_ = GetOrAdd<Collider>(Owner());
  Collider& collider = *collider_;
  if (ellipse > 0) CreateEllipseCollider(collider);
  Listen(collider.entered, [this](Collider& other) {
    if (!IsPlaying()) return;
    if (other.layer == "OutOfCamera") return Notify(SkillNews::OutOfCamera);
    if (hitOnce) {
      if (std::find(met_.begin(), met_.end(), &other) != met_.end()) return;
      met_.push_back(other);
    }
    Notify(SkillNews::Enemy, &other);
  });
  Listen(collider.exited, [this](Collider& other) {
    if (IsPlaying() && !hitOnce && other.layer == "Enemy") Notify(SkillNews::EnemyLeaves, &other);
  });
}

void SkillFunction_Collision::CreateEllipseCollider(Collider& collider) const {
  constexpr int segments = 16;
  Shape shape;
  shape.kind = ShapeKind::Polygon;
  for (int i = 0; i < segments; ++i)
    shape.points.push_back(Towards(360.f * float(i) / segments).Times(Skill->Matrix) * ellipse);
  collider.SetShape(shape);
}

void SkillFunction_CastCollider::Execute() {
  cast_.Stop();
  cast_ = Start(Cast());
}

Routine SkillFunction_CastCollider::Cast() {
  if (delayTime > 0) co_await Seconds(delayTime);
  co_await NextFrame();
  Find();
  for (size_t i = 0; i < hits_.size() && IsPlaying(); ++i)
    if (hits_[i]) Notify(SkillNews::Enemy, hits_[i].Get());
}

void SkillFunction_CastCollider::Find() {
  hits_.clear();
  if (everybody)
    for (const Handle<MonsterController>& monster : InGameStage::Instance()->Spawner->GetMonsters())
      if (monster && monster->IsLive() && monster->Owner().IsShown()) hits_.push_back(monster->Owner().Get<Collider>());
  Overlaps& overlaps = GetWorld().GetOverlaps();
  for (const Shape& shape : shapes) {
    overlaps.InShape(shape, Owner().WorldMatrix(), overlaps.Mask("Enemy"), found_);
    for (Collider* other : found_)
      if (std::find(hits_.begin(), hits_.end(), other) == hits_.end()) hits_.push_back(other);
  }
}
