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
COMPONENT(SkillFunction_PlaceAtTarget)

namespace {
Vec2 GetCurvePoint(const std::array<Vec2, 3>& controlPoints, float ratio) {
  return Function::GetBezier(controlPoints[0], controlPoints[1], controlPoints[2], ratio);
}

// Approximates the curve by 30 straight lines, and returns their total length.
float GetCurveLength(const std::array<Vec2, 3>& controlPoints) {
  constexpr int segmentCount = 30;
  float length = 0;
  for (int i = 1; i <= segmentCount; ++i)
    length += (GetCurvePoint(controlPoints, float(i) / segmentCount) -
               GetCurvePoint(controlPoints, float(i - 1) / segmentCount))
                  .Length();
  return length;
}

// Returns the velocity at the start of the curve, for an average speed of one unit per second.
Vec2 GetStartVelocityAtUnitSpeed(const std::array<Vec2, 3>& controlPoints, float length) {
  return length > 0 ? (controlPoints[1] - controlPoints[0]) * (2 / length) : Vec2();
}
}  // namespace

// ---- straight on ----

void SkillFunction_Move::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  initialPosition_ = Owner().Position();
  appearance_ = &Appearance::GetOrAdd(Owner());
}

void SkillFunction_Move::Clear() {
  if (IsDisappearing()) return;
  canMove_ = false;
  Owner().SetPosition(initialPosition_);
}

bool SkillFunction_Move::ReadSpeedOrFail() {
  speed_ = Skill->GetValue(speedColumn);
  if (speed_ <= 0) speed_ = defaultSpeed;
  canMove_ = speed_ > 0;
  appearance_->motionSmoothingVelocity = {};
  if (!canMove_) Skill->Fail("has nothing to move by: its speed is 0");
  return canMove_;
}

void SkillFunction_Move::Execute() {
  if (!ReadSpeedOrFail()) return;
  if (relativeEntryOrderRange != Vec2()) Skill->AimAtRandomMonster(relativeEntryOrderRange);
  if (mode == MoveMode::FromBelowTarget) Owner().SetWorldPosition({Skill->TargetPosition.x, Skill->CasterPosition.y});
  if (mode == MoveMode::FromScreenBottom) {
    const float bottom = InGameStage::Instance()->Camera->stageCamera->VisibleArea().min.y;
    Owner().SetWorldPosition(
        {Owner().WorldPosition().x + GetRandom().Float(-0.5f, 0.5f), bottom - GetRandom().Float(0, 2)});
  }
  SetVelocity(mode == MoveMode::Target     ? Skill->TargetPosition - Owner().WorldPosition()
              : mode == MoveMode::Straight ? Owner().WorldMatrix().TransformVector({1, 0})
                                           : Vec2{0, 1});
}

void SkillFunction_Move::SetDirection(Vec2 direction) {
  if (relativeEntryOrderRange == Vec2()) SetVelocity(direction);
}

void SkillFunction_Move::SetVelocity(Vec2 direction) {
  if (angleOffset != 0) direction = Matrix::Compose({}, angleOffset, {1, 1}).TransformVector(direction);
  velocity_ = direction.Normalized() * speed_;
  SetMotionSmoothingAndRotation(velocity_);
}

void SkillFunction_Move::SetMotionSmoothingAndRotation(Vec2 velocity) {
  appearance_->motionSmoothingVelocity = velocity;
  if (velocity != Vec2()) RotateTowards(velocity);
}

void SkillFunction_Move::SetTarget(MonsterController& monster) {
  SetVelocity(monster.GetCenter() - Owner().WorldPosition());
}

// Also moves projectiles that have ended, because they may still be fading out.
void SkillFunction_Move::OnFixedUpdate(float seconds) {
  if (canMove_) Advance(seconds);
}

void SkillFunction_Move::Advance(float seconds) {
  const Vec2 position = Owner().WorldPosition(), nextPosition = position + velocity_ * seconds,
             targetPosition = Skill->TargetPosition;
  Owner().SetWorldPosition(nextPosition);
  const bool wasBeforeTarget = (targetPosition - position).Dot(velocity_) > 0;
  const bool isPastTarget = (targetPosition - nextPosition).Dot(velocity_) <= 0;
  if (wasBeforeTarget && isPastTarget) ReportEvent(SkillEvent::Arrived);
}

void SkillFunction_Move::MoveTo(Vec2 position, float stepSeconds) {
  const Vec2 offset = position - Owner().WorldPosition();
  appearance_->motionSmoothingVelocity = offset / stepSeconds;
  Owner().SetWorldPosition(position);
  if (offset.SquaredLength() >= 1e-10f) RotateTowards(offset);
}

void SkillFunction_Move::StopAndReportArrived() {
  canMove_ = false;
  appearance_->motionSmoothingVelocity = {};
  ReportEvent(SkillEvent::Arrived);
}

// Rotates the object so that it points in this direction. An object that flies to the left is also mirrored, so that
// its picture isn't upside down.
void SkillFunction_Move::RotateTowards(Vec2 direction) {
  if (!facesMoveDirection) return;
  constexpr float maxUnmirroredAngle = 90.5f;  // a bit more than 90 degrees (straight up), because of rounding errors
  const float angle = AngleOf(direction), scaleY = std::abs(Owner().Scale().y);
  Owner().SetRotation(angle);
  Owner().SetScale({Owner().Scale().x, std::abs(angle) > maxUnmirroredAngle ? -scaleY : scaleY});
}

void SkillFunction_Move_Electic::SetTarget(MonsterController& monster) {
  if (monster.GetCenter().y >= Owner().WorldPosition().y) SkillFunction_Move::SetTarget(monster);
}

void SkillFunction_Move_Between::Execute() {
  isReturning_ = false;
  if (ReadSpeedOrFail() && from) Owner().SetWorldPosition(from->WorldPosition());
}

// Keeps the projectile on the straight line between `from` and `to`, even if these objects move fast.
void SkillFunction_Move_Between::Advance(float seconds) {
  if (!from || !to) return;
  const Vec2 start = (isReturning_ ? to : from)->WorldPosition(), end = (isReturning_ ? from : to)->WorldPosition();
  const Vec2 direction = (end - start).Normalized();
  const float totalDistance = (end - start).Length();
  const float previousDistance = (Owner().WorldPosition() - start).Dot(direction);
  const float distance = std::min(std::max(previousDistance, 0.f) + speed_ * seconds, totalDistance);
  MoveTo(start + direction * distance, seconds);
  const bool hasReachedEnd = totalDistance - distance < 0.1f;
  if (hasReachedEnd) isReturning_ = !isReturning_;
}

void SkillFunction_Move_Bounce::Execute() {
  SkillFunction_Move::Execute();
  if (secondsPerBounce <= 0) return Skill->Fail("has no time to bounce");
  if (!canMove_) return;
  const float flightTime = (Skill->TargetPosition - Owner().WorldPosition()).Length() / speed_;
  // The first bounce is shorter than the others, so that one of the bounces ends exactly at the target position.
  const float leftoverFlightSeconds = std::fmod(flightTime, secondsPerBounce);
  elapsedBounceSeconds_ = leftoverFlightSeconds > 1e-4f ? secondsPerBounce - leftoverFlightSeconds : 0;
}

void SkillFunction_Move_Bounce::Advance(float seconds) {
  Owner().SetWorldPosition(Owner().WorldPosition() + velocity_ * seconds);
  elapsedBounceSeconds_ += seconds;
  const bool hasLanded = elapsedBounceSeconds_ >= secondsPerBounce;
  if (hasLanded) elapsedBounceSeconds_ -= secondsPerBounce;
  const float progress = elapsedBounceSeconds_ / secondsPerBounce;
  if (ball) ball->SetPosition({0, height * 4 * progress * (1 - progress)});
  if (hasLanded) ReportEvent(SkillEvent::Arrived);
}

// ---- curves ----

void SkillFunction_Move_Curve::Execute() {
  if (!ReadSpeedOrFail()) return;
  const Vec2 start = Owner().WorldPosition(), target = Skill->TargetPosition,
             casterToTarget = target - Skill->CasterPosition;
  const Vec2 direction = casterToTarget.Normalized();
  const Vec2 bendDirection =
      casterToTarget.Cross(start) > 0 ? Vec2{-direction.y, direction.x} : Vec2{direction.y, -direction.x};
  const float bendDistance = GetRandom().Float(bendDistanceRange.x, bendDistanceRange.y);
  const Vec2 controlPoint = start + casterToTarget * 0.5f + bendDirection * bendDistance;
  controlPoints_ = {start, controlPoint, target};
  curveLength_ = GetCurveLength(controlPoints_);
  flownDistance_ = 0;
  endDirection_ = (target - controlPoint).Normalized();
  if (endDirection_ == Vec2()) endDirection_ = {0, 1};
  SetMotionSmoothingAndRotation(GetStartVelocityAtUnitSpeed(controlPoints_, curveLength_) *
                                (speedCurve.GetValue(0) * speed_));
  if (relativeEntryOrderRange != Vec2())
    Skill->AimAtRandomMonster(relativeEntryOrderRange);  // chooses the target of the next projectile
}

void SkillFunction_Move_Curve::Advance(float seconds) {
  const float progress = curveLength_ > 0 ? flownDistance_ / curveLength_ : 1;
  flownDistance_ += speedCurve.GetValue(progress) * speed_ * seconds;
  if (flownDistance_ < curveLength_)
    MoveTo(GetCurvePoint(controlPoints_, flownDistance_ / curveLength_), seconds);
  else
    MoveTo(controlPoints_[2] + endDirection_ * (flownDistance_ - curveLength_), seconds);
}

void SkillFunction_Move_Boomerang::Execute() {
  if (!ReadSpeedOrFail()) return;
  isReturning_ = false;
  SetBezier(Skill->CasterPosition, Skill->TargetPosition + Vec2{loopWidth, 0}, Skill->TargetPosition);
  SetMotionSmoothingAndRotation(GetStartVelocityAtUnitSpeed(controlPoints_, curveLength_) *
                                (speedCurve.GetValue(0) * speed_));
}

void SkillFunction_Move_Boomerang::SetBezier(Vec2 start, Vec2 controlPoint, Vec2 end) {
  controlPoints_ = {start, controlPoint, end};
  curveLength_ = GetCurveLength(controlPoints_);
  flownDistance_ = 0;
}

void SkillFunction_Move_Boomerang::Advance(float seconds) {
  const float progress = curveLength_ > 0 ? flownDistance_ / curveLength_ : 1;
  flownDistance_ += speedCurve.GetValue(isReturning_ ? 1 - progress : progress) * speed_ * seconds;
  if (flownDistance_ < curveLength_)
    return MoveTo(GetCurvePoint(controlPoints_, flownDistance_ / curveLength_), seconds);
  MoveTo(controlPoints_[2], seconds);
  if (isReturning_) return ReportEvent(SkillEvent::End);
  isReturning_ = true;
  const float distancePastTarget = flownDistance_ - curveLength_;
  const Vec2 target = controlPoints_[2], heroPosition = controlPoints_[0];
  SetBezier(target, target - Vec2{loopWidth, 0}, heroPosition);
  flownDistance_ = distancePastTarget;
  ReportEvent(SkillEvent::Arrived);
}

// ---- to a position ----

void SkillFunction_Move_GoToTarget::Execute() {
  if (!ReadSpeedOrFail()) return;
  Owner().SetPosition(initialPosition_);
  targetPosition_ = Owner().WorldPosition();
  Owner().SetWorldPosition(targetPosition_ + Vec2{GetRandom().Float(startOffsetRange.min.x, startOffsetRange.max.x),
                                                  GetRandom().Float(startOffsetRange.min.y, startOffsetRange.max.y)});
  SetMotionSmoothingAndRotation((targetPosition_ - Owner().WorldPosition()).Normalized() * speed_);
}

void SkillFunction_Move_GoToTarget::Advance(float seconds) {
  const Vec2 offset = targetPosition_ - Owner().WorldPosition();
  const float distance = speed_ * seconds;
  if (offset.Length() > distance) return MoveTo(Owner().WorldPosition() + offset.Normalized() * distance, seconds);
  MoveTo(targetPosition_, seconds);
  StopAndReportArrived();
}

void SkillFunction_Move_Parabola::Execute() {
  if (!ReadSpeedOrFail()) return;
  start_ = Owner().WorldPosition();
  end_ = landsAheadOfMonster ? ChooseLandingPoint() : Skill->TargetPosition;
  flightSeconds_ = (end_ - start_).Length() / speed_;
  elapsedSeconds_ = 0;
  if (flightSeconds_ > 0) SetMotionSmoothingAndRotation((end_ - start_ + Vec2{0, 4 * height}) / flightSeconds_);
}

// Returns the point where this projectile lands. The projectiles of a cast are spread over all monsters.
Vec2 SkillFunction_Move_Parabola::ChooseLandingPoint() const {
  constexpr float goldenRatio = 0.618034f;      // spreads the projectiles evenly between monster and wall
  constexpr size_t monsterScatterPrime = 7919;  // a large prime, so that each monster is chosen equally often
  const InGameStage& stage = *InGameStage::Instance();
  const std::vector<MonsterController*>& monsters = stage.MonsterDetector->GetAllMonsters();
  if (monsters.empty()) return stage.Exp->GetRandomMapPosition();
  const size_t projectileIndex = size_t(parentProjectile ? parentProjectile->IndexInCast : 0);
  const MonsterController& monster = *monsters[projectileIndex * monsterScatterPrime % monsters.size()];
  const bool isAimedAtMonster = projectileIndex / monsters.size() < size_t(projectilesPerMonster);
  const bool isStanding = monster.Status->MoveSpeed() <= 0 || monster.Attack->ActiveAttack;
  if (isAimedAtMonster && isStanding)
    return monster.GetClosetPosition({monster.GetRandomPointInBody().x, monster.GetFeetPosition().y});
  const float evenSpreadValue = float(projectileIndex) * goldenRatio,
              progressToWall = evenSpreadValue - std::floor(evenSpreadValue);
  const bool usesRandomMapX = !isAimedAtMonster;
  return monster.Move->GetPointTowardsWall(progressToWall, usesRandomMapX);
}

void SkillFunction_Move_Parabola::Advance(float seconds) {
  elapsedSeconds_ += seconds;
  const float progress = flightSeconds_ > 0 ? std::min(1.f, elapsedSeconds_ / flightSeconds_) : 1;
  MoveTo(Lerp(start_, end_, progress) + Vec2{0, height * 4 * progress * (1 - progress)}, seconds);
  if (progress >= 1) StopAndReportArrived();
}

void SkillFunction_Move_Trace::Execute() {
  if (!ReadSpeedOrFail()) return;
  target_ = Skill->TargetUnit;
  targetPosition_ = Skill->TargetPosition;
  SetMotionSmoothingAndRotation(
      ((target_ ? target_->GetCenter() : targetPosition_) - Owner().WorldPosition()).Normalized() * speed_);
}

void SkillFunction_Move_Trace::SetTarget(MonsterController& monster) {
  target_ = monster;
  targetPosition_ = monster.GetCenter();
  SetMotionSmoothingAndRotation((targetPosition_ - Owner().WorldPosition()).Normalized() * speed_);
}

void SkillFunction_Move_Trace::Advance(float seconds) {
  if (target_ && target_->IsAlive())
    targetPosition_ = target_->GetCenter();
  else
    target_ = nullptr;
  const Vec2 position = Owner().WorldPosition(), offset = targetPosition_ - position;
  const float distance = speed_ * seconds;
  if (offset.Length() > std::max(distance, 0.1f)) return MoveTo(position + offset.Normalized() * distance, seconds);
  Owner().SetWorldPosition(targetPosition_);
  appearance_->motionSmoothingVelocity = {};
  ReportEvent(SkillEvent::Arrived);
}

// ---- without a flight ----

void SkillFunction_PlaceAtTarget::Execute() {
  target_ = usesSkillTarget ? Skill->TargetUnit.Get()
                            : InGameStage::Instance()->MonsterDetector->GetRandomTargetMonster(
                                  relativeEntryOrderRange.x, relativeEntryOrderRange.y);
  if (target_ && !target_->IsAlive()) target_ = nullptr;
  Owner().SetWorldPosition((target_ ? target_->GetCenter() : Skill->TargetPosition) +
                           GetRandom().GetPointInCircle(scatterRadius));
  if (scalesWithTarget) Owner().SetScale(target_ ? std::clamp(target_->EffectScale(), 1.f, 1.5f) : 1);
}

void SkillFunction_PlaceAtTarget::OnUpdate(float) {
  if (!followsTarget || !target_) return;
  if (target_->IsAlive())
    Owner().SetWorldPosition(target_->GetCenter());
  else
    target_ = nullptr;
}
