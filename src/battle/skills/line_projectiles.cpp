/*
 * Keeps a line on a path of points and moves its two ends over time. The path is stored in world
 * coordinates, each point with its distance from the start, so two distances describe the part
 * that is present. A subclass builds the path with BeginPath and AddPathPoint; SetLength then
 * derives the collider, the segments, the root and the tip from it. One subclass rebuilds the path
 * between two objects in its fixed update. The other builds it in Execute, for a beam also in
 * SetDirection, and moves the two distances through its phases.
 */
#include "battle/skills/line_projectiles.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/monster.h"
#include "battle/stage/camera.h"
#include "battle/stage/monster_detection.h"
#include "engine/view/visual.h"
#include "foundation/values/curves.h"
#include "foundation/values/game_random.h"

COMPONENT(SkillFunction_Line_Between)
COMPONENT(SkillFunction_Line_Grow)

// ---- along a path ----

void SkillFunction_Line::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  collider_ = GetOrAdd<Collider>(Owner());
  collider_->EditShape().kind = ShapeKind::Line;
  // The first segment is both element 0 and the template for the copies that SetLength makes. It
  // stays hidden until a part of the line is visible.
  if (firstSegment) segments_.push_back(firstSegment.Get()), firstSegment->SetActive(false);
}

// If IsDisappearing() is true, the path and the picture stay as they are. Otherwise the empty path
// makes SetLength hide all segments and put the root and the tip at the owner.
void SkillFunction_Line::Clear() {
  if (IsDisappearing()) return;
  path_.clear();
  SetLength(0, 0);
}

void SkillFunction_Line::BeginPath(Vec2 start) {
  path_.clear();
  path_.push_back({start, 0});
}

// Needs an earlier BeginPath, because it reads the last point. A point that is hardly away from
// the last one is dropped, so that GetPointAtDistance never divides by a section of length 0.
void SkillFunction_Line::AddPathPoint(Vec2 point) {
  const float length = (point - path_.back().position).Length();
  if (length > 1e-4f) path_.push_back({point, path_.back().distance + length});
}

// Finds the first section that ends beyond the distance and interpolates in it. With points at 0,
// 3 and 5, distance 4 is halfway between the second and the third. Distances beyond the path give
// its last point, and an empty path gives the owner's position.
Vec2 SkillFunction_Line::GetPointAtDistance(float distance) const {
  if (path_.empty()) return Owner().WorldPosition();
  for (size_t i = 1; i < path_.size(); ++i)
    if (distance < path_[i].distance)
      return Lerp(path_[i - 1].position, path_[i].position,
                  (distance - path_[i - 1].distance) / (path_[i].distance - path_[i - 1].distance));
  return path_.back().position;
}

// Needs the collider from Initialize. A changed path has no effect on the collider and the picture
// until this is called again.
void SkillFunction_Line::SetLength(float startDistance, float endDistance) {
  const bool isVisible = endDistance > startDistance;
  // The path is in world coordinates, but the collider's points are relative to the owner.
  const Matrix worldToLocal = Owner().WorldMatrix().Inverse();
  std::vector<Vec2>& points = collider_->EditShape().points;
  points.clear();
  points.push_back(worldToLocal.TransformPoint(GetPointAtDistance(startDistance)));
  if (isVisible) {
    // The strict comparisons leave out points exactly at the two ends, which are added separately.
    for (const Point& point : path_)
      if (point.distance > startDistance && point.distance < endDistance)
        points.push_back(worldToLocal.TransformPoint(point.position));
    points.push_back(worldToLocal.TransformPoint(GetPointAtDistance(endDistance)));
  }

  const float distancePerSegment = hasSingleSegment ? PathLength() : segmentLength;
  // Counted from the path's start, not from startDistance, so that segments keep their places
  // while the start moves. With a segment length of 2, a line from 1 to 5 needs 3 segments: 1 to
  // 2, 2 to 4 and 4 to 5.
  const size_t segmentCount =
      !isVisible || distancePerSegment <= 0 || !firstSegment ? 0 : size_t(std::ceil(endDistance / distancePerSegment));
  while (segments_.size() < segmentCount) segments_.push_back(&CopyObject(*firstSegment, Owner()));
  // Runs over all segments ever made, so that those beyond the present count are hidden and can be
  // used again.
  for (size_t i = 0; i < segments_.size(); ++i) {
    const float begin = std::max(startDistance, distancePerSegment * float(i)),
                end = std::min(endDistance, distancePerSegment * float(i + 1));
    const bool isSegmentVisible = i < segmentCount && end > begin;
    segments_[i]->SetActive(isSegmentVisible);
    if (isSegmentVisible) StretchSegment(*segments_[i], begin, end);
  }
  if (root) root->SetWorldPosition(GetPointAtDistance(startDistance));
  if (tip) tip->SetWorldPosition(GetPointAtDistance(endDistance));
}

// Stretches a segment of the line so that it reaches from `startDistance` to `endDistance` on the path.
void SkillFunction_Line::StretchSegment(Object& segment, float startDistance, float endDistance) const {
  const Vec2 start = GetPointAtDistance(startDistance), offset = GetPointAtDistance(endDistance) - start;
  const float ownerScale = Owner().WorldMatrix().TransformVector({1, 0}).Length();
  // The owner's scale is divided out to get the right length in the world: 3 units, with a picture
  // of 2 units and an owner scale of 1.5, give 1.
  const float lengthScale = offset.Length() / segmentLength / ownerScale;
  // A short segment is also thinner, and reaches full thickness at two thirds of its length: scale
  // 0.4 gives 0.6.
  const float thicknessScale = std::min(1.f, lengthScale * 1.5f);
  segment.SetWorldPosition(start);
  segment.SetRotation(AngleOf(offset));
  segment.SetScale({lengthScale, hasSingleSegment ? firstSegment->Scale().y : thicknessScale});
}

void SkillFunction_Line_Between::OnFixedUpdate(float seconds) {
  if (!leftEnd || !rightEnd) return;
  const Vec2 begin = leftEnd->WorldPosition(), end = rightEnd->WorldPosition();
  // The old path still holds the ends of the previous step, so this must come before BeginPath. If
  // the center moves from x = 2 to x = 3 in 0.02 seconds, the velocity is 50. Without a previous
  // line it is 0.
  const Vec2 center = (begin + end) / 2,
             previousCenter = (GetPointAtDistance(0) + GetPointAtDistance(PathLength())) / 2;
  Appearance::GetOrAdd(Owner()).motionSmoothingVelocity =
      PathLength() > 0 ? (center - previousCenter) / seconds : Vec2();
  BeginPath(begin);
  AddPathPoint(end);
  SetLength(0, PathLength());
}

// ---- growing ----

void SkillFunction_Line_Grow::Execute() {
  growSpeed_ = Skill->GetValue(speedColumn);
  if (growSpeed_ <= 0) return Skill->Fail("doesn't grow: its speed is 0");
  // Speed and seconds must be set before the path is built, because SetBeamPath computes its
  // length from them.
  remainingPhaseSeconds_ =
      Skill->GetValue(growDurationColumn) + float(Skill->GetRoundedUpgradeValue(UpgradeAbilityType::Skill_Duration));
  lineStartDistance_ = lineEndDistance_ = 0;
  phase_ = Phase::Growing;
  // An earlier run may have turned the collider off when the line began to disappear.
  collider_->SetEnabled(true);
  if (growth == LineGrowth::Beam) SetBeamPath(Skill->TargetPosition - Owner().WorldPosition());
  if (growth == LineGrowth::Whip) SetWhipPath();
  if (growth == LineGrowth::Vine) GetLine();
  SetLength(0, 0);
}

void SkillFunction_Line_Grow::SetDirection(Vec2 direction) {
  if (growth == LineGrowth::Beam) SetBeamPath(direction);
}

void SkillFunction_Line_Grow::SetBeamPath(Vec2 direction) {
  const Vec2 start = Owner().WorldPosition();
  BeginPath(start);
  // The path is as long as the beam can grow in its time: 10 units per second for 0.5 seconds give
  // 5 units. The minimum keeps the end point far enough away for AddPathPoint to accept it.
  AddPathPoint(start + direction.Normalized() * std::max(0.01f, growSpeed_ * remainingPhaseSeconds_));
}

void SkillFunction_Line_Grow::SetWhipPath() {
  constexpr float halfFieldWidth = 5;
  constexpr float minRelativeEntryOrder = 0.2f, maxRelativeEntryOrder = 0.8f;
  const MonsterController* monster =
      InGameStage::Instance()->MonsterDetector->GetRandomTargetMonster(minRelativeEntryOrder, maxRelativeEntryOrder);
  const Vec2 target = monster ? monster->GetCenter() : Skill->TargetPosition;
  const float angleFromVertical =
      ToRadians(GetRandom().Float(Skill->GetValue(minAngleColumn), Skill->GetValue(maxAngleColumn)));
  // 90 degrees give a level line and 45 degrees a slope of -1. With a target at (1, 2), the latter
  // runs from (5, -2) to (-5, 8). Where the sine is almost 0, the slope is set to 0 to avoid the
  // division.
  const float slope =
      std::abs(std::sin(angleFromVertical)) > 1e-3f ? -std::cos(angleFromVertical) / std::sin(angleFromVertical) : 0;
  const float startX = GetRandom().Float() < 0.5f ? halfFieldWidth : -halfFieldWidth, endX = -startX;
  const auto getLineY = [&](float x) { return target.y + (x - target.x) * slope; };
  BeginPath({startX, getLineY(startX)});
  AddPathPoint({endX, getLineY(endX)});
}

void SkillFunction_Line_Grow::GetLine() {
  constexpr float minRelativeEntryOrder = 0.5f, maxRelativeEntryOrder = 0.8f;
  const MonsterController* monster =
      InGameStage::Instance()->MonsterDetector->GetRandomTargetMonster(minRelativeEntryOrder, maxRelativeEntryOrder);
  const Vec2 start = Skill->CasterPosition, end = monster ? monster->GetCenter() : Skill->TargetPosition;
  // The lower limit keeps the loop below from running endlessly with a step of 0. A step of 0.25
  // gives points at 0.25, 0.5 and 0.75; the end is added after the loop.
  const float maxBend = Skill->GetValue(maxBendColumn), ratioStep = std::max(0.02f, Skill->GetValue(bezierRatioColumn));
  const Vec2 direction = (end - start).Normalized();
  const Vec2 controlPoint = (start + end) / 2 + Vec2{direction.y, -direction.x} * GetRandom().Float(-maxBend, maxBend);
  BeginPath(start);
  for (float ratio = ratioStep; ratio < 1; ratio += ratioStep)
    AddPathPoint(Function::GetBezier(start, controlPoint, end, ratio));
  AddPathPoint(end);
  // A curve with one control point arrives at its end in this direction, so the straight rest
  // continues it without a kink.
  Vec2 endDirection = (end - controlPoint).Normalized();
  if (endDirection == Vec2()) endDirection = {0, 1};
  const Rect visibleArea = InGameStage::Instance()->Camera->stageCamera->VisibleArea();
  constexpr float farAway = 100;
  const float distanceToSide =
      endDirection.x == 0 ? farAway
                          : ((endDirection.x > 0 ? visibleArea.max.x : visibleArea.min.x) - end.x) / endDirection.x;
  const float distanceToTopOrBottom =
      endDirection.y == 0 ? farAway
                          : ((endDirection.y > 0 ? visibleArea.max.y : visibleArea.min.y) - end.y) / endDirection.y;
  // The nearer edge is where the vine leaves the screen. From (1, 2) in direction (0.6, 0.8), with
  // edges at x = 5 and y = 8, the distances are 6.67 and 7.5, so the rest is 7.17 long. A negative
  // result becomes 0, and AddPathPoint then drops the point.
  const float distanceOffScreen = std::min(distanceToSide, distanceToTopOrBottom) + 0.5f;
  AddPathPoint(end + endDirection * std::max(0.f, distanceOffScreen));
}

void SkillFunction_Line_Grow::OnFixedUpdate(float seconds) {
  if (phase_ == Phase::None) return;
  remainingPhaseSeconds_ -= seconds;
  if (phase_ == Phase::Disappearing)
    lineStartDistance_ = std::min(lineEndDistance_, lineStartDistance_ + growSpeed_ * withdrawSpeedFactor * seconds);
  else
    lineEndDistance_ = std::min(PathLength(), lineEndDistance_ + growSpeed_ * seconds);
  SetLength(lineStartDistance_, lineEndDistance_);
  // With a duration column the time alone decides, even if the path's end isn't reached.
  const bool isFullyGrown =
      growDurationColumn != noColumn ? remainingPhaseSeconds_ <= 0 : lineEndDistance_ >= PathLength();
  if (phase_ == Phase::Growing && isFullyGrown) {
    phase_ = Phase::Staying;
    remainingPhaseSeconds_ = Skill->GetValue(stayTimeColumn);
    ReportEvent(SkillEvent::Arrived);
  }
  // Not an else of the block above: with a stay time of 0, the line passes from Growing to
  // Disappearing in one step. Its start moves from the next step on.
  if (phase_ == Phase::Staying && remainingPhaseSeconds_ <= 0) {
    phase_ = Phase::Disappearing;
    if (!hitsWhileDisappearing) collider_->SetEnabled(false);
  } else if (phase_ == Phase::Disappearing && lineStartDistance_ >= lineEndDistance_) {
    // Set before the event, so that a listener that executes the line again doesn't have its new
    // phase overwritten.
    phase_ = Phase::None;
    ReportEvent(SkillEvent::End);
  }
}
