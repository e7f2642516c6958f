/*
 * Lays a collider and a row of pictures along a path and lets the covered part grow, stay and go.
 * SetPath and AddPoint build the path in world coordinates, and SetLength turns two distances on
 * it into everything that is seen or hit. The line between two objects does both in each fixed
 * step while it has both ends. The growing line chooses its path in Execute by its kind; after
 * that, FixedStep only moves from_ and to_, and SetLength follows them.
 */
#include "battle/skills/lines.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/monster.h"
#include "battle/stage/camera.h"
#include "battle/stage/detect.h"
#include "engine/view/visual.h"
#include "foundation/values/chance.h"
#include "foundation/values/paths.h"

COMPONENT(SkillFunction_Line_Between)
COMPONENT(SkillFunction_Line_Grow)

// ---- along a path ----

void SkillFunction_Line::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  collider_ = GetOrAdd<Collider>(Owner());
  collider_->EditShape().kind = ShapeKind::Line;
  // The piece itself is the first of the row, and SetLength copies it when more are needed.
  if (piece) pieces_.push_back(piece.Get()), piece->SetActive(false);
}

void SkillFunction_Line::Clear() {
  if (IsFadingOut()) return;
  path_.clear();
  SetLength(0, 0);
}

void SkillFunction_Line::SetPath(Vec2 start) {
  path_.clear();
  path_.push_back({start, 0});
}

// SetPath must come first, since the last point is read here. Points that almost coincide with it
// are skipped, which keeps the distances rising and the division in At away from 0.
void SkillFunction_Line::AddPoint(Vec2 point) {
  const float length = (point - path_.back().place).Length();
  if (length > 1e-4f) path_.push_back({point, path_.back().at + length});
}

// Beyond the last point it stays there, so callers needn't limit the distance at the far end. An
// empty path gives the owner's place.
Vec2 SkillFunction_Line::At(float distance) const {
  if (path_.empty()) return Owner().WorldPosition();
  for (size_t i = 1; i < path_.size(); ++i)
    if (distance < path_[i].at)
      return Lerp(path_[i - 1].place, path_[i].place, (distance - path_[i - 1].at) / (path_[i].at - path_[i - 1].at));
  return path_.back().place;
}

void SkillFunction_Line::SetLength(float from, float to) {
  const bool isThere = to > from;
  // The collider's points are relative to the owner, the path isn't.
  const Matrix inwards = Owner().WorldMatrix().Inverse();
  std::vector<Vec2>& points = collider_->EditShape().points;
  points.clear();
  points.push_back(inwards.Point(At(from)));
  if (isThere) {
    for (const Point& point : path_)
      if (point.at > from && point.at < to) points.push_back(inwards.Point(point.place));
    points.push_back(inwards.Point(At(to)));
  }

  // A stretched piece counts as long as the whole path, so one is enough. Otherwise, with pieces
  // of 1.5 units, a line up to 4 needs 3, and the last one covers only 3 to 4.
  const float each = stretches ? Length() : pieceLength;
  const size_t needed = !isThere || each <= 0 || !piece ? 0 : size_t(std::ceil(to / each));
  while (pieces_.size() < needed) pieces_.push_back(&Copy(*piece, Owner()));
  for (size_t i = 0; i < pieces_.size(); ++i) {
    const float begin = std::max(from, each * float(i)), end = std::min(to, each * float(i + 1));
    // Pieces that the start has already passed are hidden too, as their end then lies before their
    // begin.
    pieces_[i]->SetActive(i < needed && end > begin);
    if (i < needed && end > begin) Lay(*pieces_[i], begin, end);
  }
  if (root) root->SetWorldPosition(At(from));
  if (tip) tip->SetWorldPosition(At(to));
}

// Straight pieces are stretched to their length; others grow as a whole.
void SkillFunction_Line::Lay(Object& object, float from, float to) const {
  // The straight way between the two ends: where the path bends within a piece, the piece cuts the
  // corner.
  const Vec2 begin = At(from), way = At(to) - begin;
  const float scale = way.Length() / pieceLength / Owner().WorldMatrix().Vector({1, 0}).Length();
  object.SetWorldPosition(begin);
  object.SetRotation(AngleOf(way));
  object.SetScale(stretches ? Vec2{scale, piece->Scale().y} : Vec2{scale, std::min(1.f, scale * 1.5f)});
}

void SkillFunction_Line_Between::FixedStep(float seconds) {
  if (!left || !right) return;
  const Vec2 begin = left->WorldPosition(), end = right->WorldPosition();
  // Must run before SetPath, which discards the ends of the previous step. The sum of both ends is
  // twice the middle, hence the 2 in the divisor.
  Appearance::GetOrAdd(Owner()).velocity = Length() > 0 ? (begin + end - At(0) - At(Length())) / (2 * seconds) : Vec2();
  SetPath(begin);
  AddPoint(end);
  SetLength(0, Length());
}

// ---- growing ----

void SkillFunction_Line_Grow::Execute() {
  speed_ = Skill->Value(speedIndex);
  if (speed_ <= 0) return Skill->Fail("doesn't grow: its speed is 0");
  // Counts down the present phase. GetBeam also reads it, together with speed_, so both are set
  // before the path.
  left_ = Skill->Value(durationIndex) + float(Skill->GetBonusCount(UpgradeAbilityType::Skill_Duration));
  from_ = to_ = 0;
  phase_ = Phase::Grows;
  collider_->SetEnabled(true);
  if (growth == LineGrowth::Beam) GetBeam(Skill->TargetPosition - Owner().WorldPosition());
  if (growth == LineGrowth::Whip) GetWhip();
  if (growth == LineGrowth::Vine) GetLine();
  SetLength(0, 0);
}

void SkillFunction_Line_Grow::SetDirection(Vec2 direction) {
  if (growth == LineGrowth::Beam) GetBeam(direction);
}

void SkillFunction_Line_Grow::GetBeam(Vec2 direction) {
  const Vec2 start = Owner().WorldPosition();
  SetPath(start);
  // At 8 units per second for 1.5 seconds the beam's path is 12 units long. The least length of
  // 0.01 is above the limit below which AddPoint skips a point.
  AddPoint(start + direction.Normalized() * std::max(0.01f, speed_ * left_));
}

void SkillFunction_Line_Grow::GetWhip() {
  constexpr float side = 5;  // of the field
  const MonsterController* monster = InGameStage::Instance()->Detect->GetRandomTargetMonster(0.2f, 0.8f);
  const Vec2 through = monster ? monster->GetCenter() : Skill->TargetPosition;
  const float angle = ToRadians(GetRandom().Float(Skill->Value(angle01Index), Skill->Value(angle02Index)));
  // The angle is measured from the vertical: 90 degrees lie level, 135 degrees rise by 1 per unit.
  // The test avoids a division by almost 0.
  const float rise = std::abs(std::sin(angle)) > 1e-3f ? -std::cos(angle) / std::sin(angle) : 0;
  const float first = GetRandom().Float() < 0.5f ? side : -side;
  SetPath({first, through.y + (first - through.x) * rise});
  AddPoint({-first, through.y + (-first - through.x) * rise});
}

void SkillFunction_Line_Grow::GetLine() {
  const MonsterController* monster = InGameStage::Instance()->Detect->GetRandomTargetMonster(0.5f, 0.8f);
  const Vec2 start = Skill->CasterPosition, end = monster ? monster->GetCenter() : Skill->TargetPosition;
  // A step of 0 would never end the loop, so there are at most about 50 points. From a step of 1
  // on, the curve is a straight line to the end.
  const float bend = Skill->Value(midPointIndex), step = std::max(0.02f, Skill->Value(bezierRatioIndex));
  const Vec2 along = (end - start).Normalized();
  // The control point lies beside the middle of the straight way, at a right angle to it, on a
  // random side.
  const Vec2 middle = (start + end) / 2 + Vec2{along.y, -along.x} * GetRandom().Float(-bend, bend);
  SetPath(start);
  for (float ratio = step; ratio < 1; ratio += step) AddPoint(Function::GetBezier(start, middle, end, ratio));
  AddPoint(end);
  Vec2 onwards = (end - middle).Normalized();
  // Happens if the end lies on the control point, for instance with the target at the caster's
  // place. The vine then goes on upwards.
  if (onwards == Vec2()) onwards = {0, 1};
  const Rect seen = InGameStage::Instance()->Camera->stageCamera->VisibleArea();
  // How far the vine can go on before it meets the left or right edge. If it never does, 100 is
  // meant to leave the choice to the other edge.
  const float across = onwards.x == 0 ? 100 : ((onwards.x > 0 ? seen.max.x : seen.min.x) - end.x) / onwards.x;
  const float up = onwards.y == 0 ? 100 : ((onwards.y > 0 ? seen.max.y : seen.min.y) - end.y) / onwards.y;
  AddPoint(end + onwards * std::max(0.f, std::min(across, up) + 0.5f));
}

void SkillFunction_Line_Grow::FixedStep(float seconds) {
  if (phase_ == Phase::None) return;
  left_ -= seconds;
  // Only the start moves now. It stops at to_, so the line shrinks to nothing and never turns
  // round.
  if (phase_ == Phase::Goes)
    from_ = std::min(to_, from_ + speed_ * withdrawSpeed * seconds);
  else
    to_ = std::min(Length(), to_ + speed_ * seconds);
  SetLength(from_, to_);
  // Time ends the growth if there is a column for it, otherwise the path's end does.
  if (phase_ == Phase::Grows && (durationIndex ? left_ <= 0 : to_ >= Length())) {
    phase_ = Phase::Stays;
    left_ = Skill->Value(returnTimeIndex);
    Notify(SkillNews::Arrived);
  }
  // Also reached in the step in which the growth ends, so a stay of 0 seconds takes no extra step.
  if (phase_ == Phase::Stays && left_ <= 0) {
    phase_ = Phase::Goes;
    if (!hitsToTheEnd) collider_->SetEnabled(false);
  } else if (phase_ == Phase::Goes && from_ >= to_) {
    phase_ = Phase::None;
    Notify(SkillNews::End);
  }
}
