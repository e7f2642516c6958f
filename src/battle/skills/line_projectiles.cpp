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
  if (piece) pieces_.push_back(piece.Get()), piece->SetActive(false);
}

void SkillFunction_Line::Clear() {
  if (IsFadingOut()) return;
  path_.clear();
  SetLength(0, 0);
}

void SkillFunction_Line::BeginPath(Vec2 start) {
  path_.clear();
  path_.push_back({start, 0});
}

void SkillFunction_Line::AddPathPoint(Vec2 point) {
  const float length = (point - path_.back().position).Length();
  if (length > 1e-4f) path_.push_back({point, path_.back().distance + length});
}

Vec2 SkillFunction_Line::GetPointAtDistance(float distance) const {
  if (path_.empty()) return Owner().WorldPosition();
  for (size_t i = 1; i < path_.size(); ++i)
    if (distance < path_[i].distance)
      return Lerp(path_[i - 1].position, path_[i].position,
                  (distance - path_[i - 1].distance) / (path_[i].distance - path_[i - 1].distance));
  return path_.back().position;
}

void SkillFunction_Line::SetLength(float rootDistance, float tipDistance) {
  const bool isVisible = tipDistance > rootDistance;
  const Matrix worldToLocal = Owner().WorldMatrix().Inverse();
  std::vector<Vec2>& points = collider_->EditShape().points;
  points.clear();
  points.push_back(worldToLocal.TransformPoint(GetPointAtDistance(rootDistance)));
  if (isVisible) {
    for (const Point& point : path_)
      if (point.distance > rootDistance && point.distance < tipDistance)
        points.push_back(worldToLocal.TransformPoint(point.position));
    points.push_back(worldToLocal.TransformPoint(GetPointAtDistance(tipDistance)));
  }

  const float distancePerPiece = stretches ? PathLength() : pieceLength;
  const size_t pieceCount =
      !isVisible || distancePerPiece <= 0 || !piece ? 0 : size_t(std::ceil(tipDistance / distancePerPiece));
  while (pieces_.size() < pieceCount) pieces_.push_back(&CopyObject(*piece, Owner()));
  for (size_t i = 0; i < pieces_.size(); ++i) {
    const float begin = std::max(rootDistance, distancePerPiece * float(i)),
                end = std::min(tipDistance, distancePerPiece * float(i + 1));
    const bool isPieceVisible = i < pieceCount && end > begin;
    pieces_[i]->SetActive(isPieceVisible);
    if (isPieceVisible) StretchPiece(*pieces_[i], begin, end);
  }
  if (root) root->SetWorldPosition(GetPointAtDistance(rootDistance));
  if (tip) tip->SetWorldPosition(GetPointAtDistance(tipDistance));
}

// Stretches a piece of the line so that it reaches from `startDistance` to `endDistance` on the path.
void SkillFunction_Line::StretchPiece(Object& pieceObject, float startDistance, float endDistance) const {
  const Vec2 start = GetPointAtDistance(startDistance), offset = GetPointAtDistance(endDistance) - start;
  const float ownerScale = Owner().WorldMatrix().TransformVector({1, 0}).Length();
  const float lengthScale = offset.Length() / pieceLength / ownerScale;
  const float thicknessScale = std::min(1.f, lengthScale * 1.5f);
  pieceObject.SetWorldPosition(start);
  pieceObject.SetRotation(AngleOf(offset));
  pieceObject.SetScale({lengthScale, stretches ? piece->Scale().y : thicknessScale});
}

void SkillFunction_Line_Between::OnFixedUpdate(float seconds) {
  if (!left || !right) return;
  const Vec2 begin = left->WorldPosition(), end = right->WorldPosition();
  const Vec2 center = (begin + end) / 2,
             previousCenter = (GetPointAtDistance(0) + GetPointAtDistance(PathLength())) / 2;
  Appearance::GetOrAdd(Owner()).velocity = PathLength() > 0 ? (center - previousCenter) / seconds : Vec2();
  BeginPath(begin);
  AddPathPoint(end);
  SetLength(0, PathLength());
}

// ---- growing ----

void SkillFunction_Line_Grow::Execute() {
  growSpeed_ = Skill->GetValue(speedIndex);
  if (growSpeed_ <= 0) return Skill->Fail("doesn't grow: its speed is 0");
  remainingPhaseSeconds_ =
      Skill->GetValue(durationIndex) + float(Skill->GetBonusCount(UpgradeAbilityType::Skill_Duration));
  rootDistance_ = tipDistance_ = 0;
  phase_ = Phase::Growing;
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
  AddPathPoint(start + direction.Normalized() * std::max(0.01f, growSpeed_ * remainingPhaseSeconds_));
}

void SkillFunction_Line_Grow::SetWhipPath() {
  constexpr float halfFieldWidth = 5;
  constexpr float minArrivalRank = 0.2f, maxArrivalRank = 0.8f;
  const MonsterController* monster =
      InGameStage::Instance()->Detect->GetRandomTargetMonster(minArrivalRank, maxArrivalRank);
  const Vec2 target = monster ? monster->GetCenter() : Skill->TargetPosition;
  const float angle = ToRadians(GetRandom().Float(Skill->GetValue(angle01Index), Skill->GetValue(angle02Index)));
  const float slope = std::abs(std::sin(angle)) > 1e-3f ? -std::cos(angle) / std::sin(angle) : 0;
  const float startX = GetRandom().Float() < 0.5f ? halfFieldWidth : -halfFieldWidth, endX = -startX;
  const auto getLineY = [&](float x) { return target.y + (x - target.x) * slope; };
  BeginPath({startX, getLineY(startX)});
  AddPathPoint({endX, getLineY(endX)});
}

void SkillFunction_Line_Grow::GetLine() {
  const MonsterController* monster = InGameStage::Instance()->Detect->GetRandomTargetMonster(0.5f, 0.8f);
  const Vec2 start = Skill->CasterPosition, end = monster ? monster->GetCenter() : Skill->TargetPosition;
  const float maxBend = Skill->GetValue(midPointIndex), ratioStep = std::max(0.02f, Skill->GetValue(bezierRatioIndex));
  const Vec2 direction = (end - start).Normalized();
  const Vec2 controlPoint = (start + end) / 2 + Vec2{direction.y, -direction.x} * GetRandom().Float(-maxBend, maxBend);
  BeginPath(start);
  for (float ratio = ratioStep; ratio < 1; ratio += ratioStep)
    AddPathPoint(Function::GetBezier(start, controlPoint, end, ratio));
  AddPathPoint(end);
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
  const float distanceOffScreen = std::min(distanceToSide, distanceToTopOrBottom) + 0.5f;
  AddPathPoint(end + endDirection * std::max(0.f, distanceOffScreen));
}

void SkillFunction_Line_Grow::OnFixedUpdate(float seconds) {
  if (phase_ == Phase::None) return;
  remainingPhaseSeconds_ -= seconds;
  if (phase_ == Phase::Disappearing)
    rootDistance_ = std::min(tipDistance_, rootDistance_ + growSpeed_ * withdrawSpeed * seconds);
  else
    tipDistance_ = std::min(PathLength(), tipDistance_ + growSpeed_ * seconds);
  SetLength(rootDistance_, tipDistance_);
  const bool isFullyGrown = durationIndex ? remainingPhaseSeconds_ <= 0 : tipDistance_ >= PathLength();
  if (phase_ == Phase::Growing && isFullyGrown) {
    phase_ = Phase::Staying;
    remainingPhaseSeconds_ = Skill->GetValue(returnTimeIndex);
    ReportEvent(SkillEvent::Arrived);
  }
  if (phase_ == Phase::Staying && remainingPhaseSeconds_ <= 0) {
    phase_ = Phase::Disappearing;
    if (!hitsToTheEnd) collider_->SetEnabled(false);
  } else if (phase_ == Phase::Disappearing && rootDistance_ >= tipDistance_) {
    phase_ = Phase::None;
    ReportEvent(SkillEvent::End);
  }
}
