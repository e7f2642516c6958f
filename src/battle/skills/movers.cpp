#include "battle/skills/movers.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/monster.h"
#include "battle/board/experience.h"
#include "battle/skills/projectile.h"
#include "battle/stage/camera.h"
#include "battle/stage/monster_detection.h"
#include "engine/view/visual.h"
#include "foundation/values/curves.h"
#include "foundation/values/game_random.h"

COMPONENT(SkillFunction_Move)
COMPONENT(SkillFunction_Move_Electic)
COMPONENT(SkillFunction_Move_Between)
COMPONENT(SkillFunction_Move_Bounce)
COMPONENT(SkillFunction_Move_Curve)
COMPONENT(SkillFunction_Move_Boomerang)
COMPONENT(SkillFunction_Move_GoToTarget)
COMPONENT(SkillFunction_Move_Parabola)
COMPONENT(SkillFunction_Move_Trace)
COMPONENT(SkillFunction_Pick)

namespace {
Vec2 GetPoint(const std::array<Vec2, 3>& path, float ratio) {
  return Function::GetBezier(path[0], path[1], path[2], ratio);
}

float GetLength(const std::array<Vec2, 3>& path) {
  constexpr int parts = 30;
  float length = 0;
  for (int i = 1; i <= parts; ++i)
    length += (GetPoint(path, float(i) / parts) - GetPoint(path, float(i - 1) / parts)).Length();
  return length;
}

// Returns the path's direction at its start, scaled for a flight at one unit per second.
Vec2 GetStartDirection(const std::array<Vec2, 3>& path, float length) {
  return length > 0 ? (path[1] - path[0]) * (2 / length) : Vec2();
}
}  // namespace

// ---- straight on ----

void SkillFunction_Move::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  initialPosition_ = Owner().Position();
  appearance_ = &Appearance::GetOrAdd(Owner());
}

void SkillFunction_Move::Clear() {
  if (IsFadingOut()) return;
  isActive_ = false;
  Owner().SetPosition(initialPosition_);
}

bool SkillFunction_Move::ReadSpeed() {
  speed_ = Skill->GetValue(speedIndex);
  if (speed_ <= 0) speed_ = speed;
  isActive_ = speed_ > 0;
  appearance_->velocity = {};
  if (!isActive_) Skill->Fail("has nothing to move by: its speed is 0");
  return isActive_;
}

void SkillFunction_Move::Execute() {
  if (!ReadSpeed()) return;
  if (targetRange != Vec2()) Skill->PickTarget(targetRange);
  if (mode == MoveMode::Below) Owner().SetWorldPosition({Skill->TargetPosition.x, Skill->CasterPosition.y});
  if (mode == MoveMode::Edge) {
    const float bottom = InGameStage::Instance()->Camera->stageCamera->VisibleArea().min.y;
    Owner().SetWorldPosition(
        {Owner().WorldPosition().x + GetRandom().Float(-0.5f, 0.5f), bottom - GetRandom().Float(0, 2)});
  }
  SetVelocity(mode == MoveMode::Target     ? Skill->TargetPosition - Owner().WorldPosition()
              : mode == MoveMode::Straight ? Owner().WorldMatrix().TransformVector({1, 0})
                                           : Vec2{0, 1});
}

void SkillFunction_Move::SetDirection(Vec2 direction) {
  if (targetRange == Vec2()) SetVelocity(direction);
}

void SkillFunction_Move::SetVelocity(Vec2 direction) {
  if (angleOffset != 0) direction = Matrix::Compose({}, angleOffset, {1, 1}).TransformVector(direction);
  velocity_ = direction.Normalized() * speed_;
  ShowStartVelocity(velocity_);
}

void SkillFunction_Move::ShowStartVelocity(Vec2 velocity) {
  appearance_->velocity = velocity;
  if (velocity != Vec2()) LookTo(velocity);
}

void SkillFunction_Move::SetTarget(MonsterController& monster) {
  SetVelocity(monster.GetCenter() - Owner().WorldPosition());
}

// Doesn't check IsPlaying, because a projectile that has ended flies on while it is visible.
void SkillFunction_Move::FixedStep(float seconds) {
  if (isActive_) Advance(seconds);
}

void SkillFunction_Move::Advance(float seconds) {
  const Vec2 position = Owner().WorldPosition(), nextPosition = position + velocity_ * seconds,
             targetPosition = Skill->TargetPosition;
  Owner().SetWorldPosition(nextPosition);
  if ((targetPosition - position).Dot(velocity_) > 0 && (targetPosition - nextPosition).Dot(velocity_) <= 0)
    Notify(SkillEvent::Arrived);
}

void SkillFunction_Move::MoveTo(Vec2 position, float seconds) {
  const Vec2 offset = position - Owner().WorldPosition();
  appearance_->velocity = offset / seconds;
  Owner().SetWorldPosition(position);
  if (offset.SquaredLength() >= 1e-10f) LookTo(offset);
}

void SkillFunction_Move::Land() {
  isActive_ = false;
  appearance_->velocity = {};
  Notify(SkillEvent::Arrived);
}

// The sprites are turned, and mirrored when they fly to the left, because they would otherwise be upside down.
void SkillFunction_Move::LookTo(Vec2 direction) {
  if (!lookRotate) return;
  constexpr float maxUnmirroredAngle = 90.5f;  // 90 degrees are straight up; the rest allows for rounding errors
  const float angle = AngleOf(direction), height = std::abs(Owner().Scale().y);
  Owner().SetRotation(angle);
  Owner().SetScale({Owner().Scale().x, std::abs(angle) > maxUnmirroredAngle ? -height : height});
}

void SkillFunction_Move_Electic::SetTarget(MonsterController& monster) {
  if (monster.GetCenter().y >= Owner().WorldPosition().y) SkillFunction_Move::SetTarget(monster);
}

void SkillFunction_Move_Between::Execute() {
  isReturning_ = false;
  if (ReadSpeed() && from) Owner().SetWorldPosition(from->WorldPosition());
}

// The position is always on the line between the two objects, however fast they move.
void SkillFunction_Move_Between::Advance(float seconds) {
  if (!from || !to) return;
  const Vec2 start = (isReturning_ ? to : from)->WorldPosition(), end = (isReturning_ ? from : to)->WorldPosition();
  const Vec2 offset = end - start;
  const float length = offset.Length(), previousDistance = (Owner().WorldPosition() - start).Dot(offset.Normalized());
  const float distance = std::min(std::max(previousDistance, 0.f) + speed_ * seconds, length);
  MoveTo(start + offset.Normalized() * distance, seconds);
  if (length - distance < 0.1f) isReturning_ = !isReturning_;
}

void SkillFunction_Move_Bounce::Execute() {
  SkillFunction_Move::Execute();
  if (bounceTime <= 0) return Skill->Fail("has no time to bounce");
  if (!isActive_) return;
  const float flightTime = (Skill->TargetPosition - Owner().WorldPosition()).Length() / speed_;
  const float lastBounceTime = std::fmod(flightTime, bounceTime);
  time_ = lastBounceTime > 1e-4f ? bounceTime - lastBounceTime : 0;
}

void SkillFunction_Move_Bounce::Advance(float seconds) {
  Owner().SetWorldPosition(Owner().WorldPosition() + velocity_ * seconds);
  time_ += seconds;
  const bool hasLanded = time_ >= bounceTime;
  if (hasLanded) time_ -= bounceTime;
  const float ratio = time_ / bounceTime;
  if (ball) ball->SetPosition({0, height * 4 * ratio * (1 - ratio)});
  if (hasLanded) Notify(SkillEvent::Arrived);
}

// ---- curves ----

void SkillFunction_Move_Curve::Execute() {
  if (!ReadSpeed()) return;
  const Vec2 start = Owner().WorldPosition(), target = Skill->TargetPosition, offset = target - Skill->CasterPosition;
  const Vec2 direction = offset.Normalized();
  const Vec2 side = offset.Cross(start) > 0 ? Vec2{-direction.y, direction.x} : Vec2{direction.y, -direction.x};
  path_ = {start, start + offset * 0.5f + side * GetRandom().Float(middleRangeX.x, middleRangeX.y), target};
  length_ = GetLength(path_);
  flownDistance_ = 0;
  endDirection_ = (path_[2] - path_[1]).Normalized();
  if (endDirection_ == Vec2()) endDirection_ = {0, 1};
  ShowStartVelocity(GetStartDirection(path_, length_) * (speedCurve.GetValue(0) * speed_));
  if (targetRange != Vec2()) Skill->PickTarget(targetRange);  // the target of the next projectile
}

void SkillFunction_Move_Curve::Advance(float seconds) {
  const float ratio = length_ > 0 ? flownDistance_ / length_ : 1;
  flownDistance_ += speedCurve.GetValue(ratio) * speed_ * seconds;
  if (flownDistance_ < length_)
    MoveTo(GetPoint(path_, flownDistance_ / length_), seconds);
  else
    MoveTo(path_[2] + endDirection_ * (flownDistance_ - length_), seconds);
}

void SkillFunction_Move_Boomerang::Execute() {
  if (!ReadSpeed()) return;
  isReturning_ = false;
  SetBezier(Skill->CasterPosition, Skill->TargetPosition + Vec2{width, 0}, Skill->TargetPosition);
  ShowStartVelocity(GetStartDirection(path_, length_) * (speedCurve.GetValue(0) * speed_));
}

void SkillFunction_Move_Boomerang::SetBezier(Vec2 start, Vec2 middle, Vec2 end) {
  path_ = {start, middle, end};
  length_ = GetLength(path_);
  flownDistance_ = 0;
}

void SkillFunction_Move_Boomerang::Advance(float seconds) {
  const float ratio = length_ > 0 ? flownDistance_ / length_ : 1;
  flownDistance_ += speedCurve.GetValue(isReturning_ ? 1 - ratio : ratio) * speed_ * seconds;
  if (flownDistance_ < length_) return MoveTo(GetPoint(path_, flownDistance_ / length_), seconds);
  MoveTo(path_[2], seconds);
  if (isReturning_) return Notify(SkillEvent::End);
  isReturning_ = true;
  const float extraDistance = flownDistance_ - length_;
  SetBezier(path_[2], path_[2] - Vec2{width, 0}, path_[0]);
  flownDistance_ = extraDistance;
  Notify(SkillEvent::Arrived);
}

// ---- to a position ----

void SkillFunction_Move_GoToTarget::Execute() {
  if (!ReadSpeed()) return;
  Owner().SetPosition(initialPosition_);
  targetPosition_ = Owner().WorldPosition();
  Owner().SetWorldPosition(targetPosition_ + Vec2{GetRandom().Float(randomPos.min.x, randomPos.max.x),
                                                  GetRandom().Float(randomPos.min.y, randomPos.max.y)});
  ShowStartVelocity((targetPosition_ - Owner().WorldPosition()).Normalized() * speed_);
}

void SkillFunction_Move_GoToTarget::Advance(float seconds) {
  const Vec2 offset = targetPosition_ - Owner().WorldPosition();
  const float step = speed_ * seconds;
  if (offset.Length() > step) return MoveTo(Owner().WorldPosition() + offset.Normalized() * step, seconds);
  MoveTo(targetPosition_, seconds);
  Land();
}

void SkillFunction_Move_Parabola::Execute() {
  if (!ReadSpeed()) return;
  start_ = Owner().WorldPosition();
  end_ = landsAheadOfMonster ? FindPointOnTheWay() : Skill->TargetPosition;
  length_ = (end_ - start_).Length() / speed_;
  time_ = 0;
  if (length_ > 0) ShowStartVelocity((end_ - start_ + Vec2{0, 4 * height}) / length_);
}

// Distributes the projectiles of a cast among the monsters. A projectile lands in front of its monster, or below it if
// the monster doesn't walk. Projectiles that are left over land to the left or right of a monster.
Vec2 SkillFunction_Move_Parabola::FindPointOnTheWay() const {
  constexpr float goldenRatio = 0.618034f;
  constexpr size_t prime = 7919;
  const InGameStage& stage = *InGameStage::Instance();
  const std::vector<MonsterController*>& monsters = stage.Detect->GetAllMonsters();
  if (monsters.empty()) return stage.Exp->GetRandomMapPosition();
  const size_t index = size_t(projectile ? projectile->IndexInCast : 0);
  // The prime number selects monsters that are far apart, and no monster twice in one round.
  const MonsterController& monster = *monsters[index * prime % monsters.size()];
  const bool isForThisMonster = index / monsters.size() < size_t(projectilesPerMonster);
  if (isForThisMonster && (monster.Status->MoveSpeed() <= 0 || monster.Attack->ActiveAttack))
    return monster.GetClosetPosition({monster.RandomPoint().x, monster.GetFeetPosition().y});
  const float ratio = float(index) * goldenRatio;
  return monster.Move->GetPointAhead(ratio - std::floor(ratio), !isForThisMonster);
}

void SkillFunction_Move_Parabola::Advance(float seconds) {
  time_ += seconds;
  const float ratio = length_ > 0 ? std::min(1.f, time_ / length_) : 1;
  MoveTo(Lerp(start_, end_, ratio) + Vec2{0, height * 4 * ratio * (1 - ratio)}, seconds);
  if (ratio >= 1) Land();
}

void SkillFunction_Move_Trace::Execute() {
  if (!ReadSpeed()) return;
  target_ = Skill->TargetUnit;
  targetPosition_ = Skill->TargetPosition;
  ShowStartVelocity(((target_ ? target_->GetCenter() : targetPosition_) - Owner().WorldPosition()).Normalized() *
                    speed_);
}

void SkillFunction_Move_Trace::SetTarget(MonsterController& monster) {
  target_ = monster;
  targetPosition_ = monster.GetCenter();
  ShowStartVelocity((targetPosition_ - Owner().WorldPosition()).Normalized() * speed_);
}

void SkillFunction_Move_Trace::Advance(float seconds) {
  if (target_ && target_->IsAlive())
    targetPosition_ = target_->GetCenter();
  else
    target_ = nullptr;
  const Vec2 position = Owner().WorldPosition(), offset = targetPosition_ - position;
  const float step = speed_ * seconds;
  if (offset.Length() > std::max(step, 0.1f)) return MoveTo(position + offset.Normalized() * step, seconds);
  Owner().SetWorldPosition(targetPosition_);
  appearance_->velocity = {};
  Notify(SkillEvent::Arrived);
}

// ---- without a flight ----

void SkillFunction_Pick::Execute() {
  target_ = usesSkillTarget ? Skill->TargetUnit.Get()
                            : InGameStage::Instance()->Detect->GetRandomTargetMonster(targetRange.x, targetRange.y);
  if (target_ && !target_->IsAlive()) target_ = nullptr;
  Owner().SetWorldPosition((target_ ? target_->GetCenter() : Skill->TargetPosition) +
                           GetRandom().GetPointInCircle(scatter));
  if (scalesWithTarget) Owner().SetScale(target_ ? std::clamp(target_->EffectScale(), 1.f, 1.5f) : 1);
}

void SkillFunction_Pick::Frame(float) {
  if (!followsTarget || !target_) return;
  if (target_->IsAlive())
    Owner().SetWorldPosition(target_->GetCenter());
  else
    target_ = nullptr;
}
