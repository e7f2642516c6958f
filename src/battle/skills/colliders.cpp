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
  if (ellipseRadius > 0) CreateEllipseCollider(collider);
  Listen(collider.entered, [this](Collider& other) {
    if (!IsPlaying()) return;
    if (other.layer == "OutOfCamera") return ReportEvent(SkillEvent::OutOfCamera);
    if (hitOnce) {
      const bool wasReported =
          std::find(reportedColliders_.begin(), reportedColliders_.end(), &other) != reportedColliders_.end();
      if (wasReported) return;
      reportedColliders_.push_back(other);
    }
    ReportEvent(SkillEvent::EnemyEnters, &other);
  });
  Listen(collider.exited, [this](Collider& other) {
    if (IsPlaying() && !hitOnce && other.layer == "Enemy") ReportEvent(SkillEvent::EnemyLeaves, &other);
  });
}

void SkillFunction_Collision::CreateEllipseCollider(Collider& collider) const {
  constexpr int segments = 16;
  Shape shape;
  shape.kind = ShapeKind::Polygon;
  for (int i = 0; i < segments; ++i) {
    const Vec2 pointOnCircle = DirectionOf(360.f * float(i) / segments);
    shape.points.push_back(pointOnCircle.Times(Skill->Matrix) * ellipseRadius);
  }
  collider.SetShape(shape);
}

void SkillFunction_CastCollider::Execute() {
  pendingHit_.Stop();
  pendingHit_ = Start(HitAfterDelay());
}

Routine SkillFunction_CastCollider::HitAfterDelay() {
  if (delayTime > 0) co_await Seconds(delayTime);
  co_await NextFrame();
  FinishPendingHit();
}

void SkillFunction_CastCollider::FinishPendingHit() {
  // An event can restart this part. The new hit must wait until all monsters of the present hit are reported.
  if (isHitting_ || !pendingHit_.IsRunning()) return;
  pendingHit_.Stop();
  FindMonsterColliders();
  isHitting_ = true;
  for (size_t i = 0; i < monsterColliders_.size() && IsPlaying(); ++i)
    if (monsterColliders_[i]) ReportEvent(SkillEvent::EnemyEnters, monsterColliders_[i].Get());
  isHitting_ = false;
}

void SkillFunction_CastCollider::FindMonsterColliders() {
  monsterColliders_.clear();
  if (hitsAllMonsters)
    for (const Handle<MonsterController>& monster : InGameStage::Instance()->Spawner->GetMonsters())
      if (monster && monster->IsAlive() && monster->Owner().IsShown())
        monsterColliders_.push_back(monster->Owner().Get<Collider>());
  CollisionSystem& collisionSystem = GetWorld().GetCollisionSystem();
  for (const Shape& shape : shapes) {
    collisionSystem.FindInShape(shape, Owner().WorldMatrix(), collisionSystem.GetLayerMask("Enemy"),
                                overlappingColliders_);
    for (Collider* other : overlappingColliders_)
      if (std::find(monsterColliders_.begin(), monsterColliders_.end(), other) == monsterColliders_.end())
        monsterColliders_.push_back(other);
  }
}
