#include "battle/skills/movers.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/monster.h"
#include "battle/board/experience.h"
#include "battle/skills/copy.h"
#include "battle/stage/camera.h"
#include "battle/stage/detect.h"
#include "engine/view/visual.h"
#include "foundation/values/chance.h"
#include "foundation/values/paths.h"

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
Vec2 At(const std::array<Vec2, 3>& path, float ratio) { return Function::GetBezier(path[0], path[1], path[2], ratio); }

float LengthOf(const std::array<Vec2, 3>& path) {
  constexpr int parts = 30;
  float length = 0;
  for (int i = 1; i <= parts; ++i) length += (At(path, float(i) / parts) - At(path, float(i - 1) / parts)).Length();
  return length;
}

// Its direction there, for each unit that is flown.
Vec2 BeginOf(const std::array<Vec2, 3>& path, float length) {
  return length > 0 ? (path[1] - path[0]) * (2 / length) : Vec2();
}
}  // namespace

// ---- straight on ----

void SkillFunction_Move::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  home_ = Owner().Position();
  look_ = &Appearance::GetOrAdd(Owner());
}

void SkillFunction_Move::Clear() {
  if (IsFadingOut()) return;
  active_ = false;
  Owner().SetPosition(home_);
}

bool SkillFunction_Move::ReadSpeed() {
  speed_ = Skill->Value(speedIndex);
  if (speed_ <= 0) speed_ = speed;
  active_ = speed_ > 0;
  look_->velocity = {};
  if (!active_) Skill->Fail("has nothing to move by: its speed is 0");
  return active_;
}

void SkillFunction_Move::Execute() {
  if (!ReadSpeed()) return;
  if (targetRange != Vec2()) Skill->PickTarget(targetRange);
  if (mode == MoveWay::Below) Owner().SetWorldPosition({Skill->TargetPosition.x, Skill->CasterPosition.y});
  if (mode == MoveWay::Edge) {
    const float edge = InGameStage::Instance()->Camera->stageCamera->VisibleArea().min.y;
    Owner().SetWorldPosition(
        {Owner().WorldPosition().x + GetRandom().Float(-0.5f, 0.5f), edge - GetRandom().Float(0, 2)});
  }
  SetVelocity(mode == MoveWay::Target     ? Skill->TargetPosition - Owner().WorldPosition()
              : mode == MoveWay::Straight ? Owner().WorldMatrix().Vector({1, 0})
                                          : Vec2{0, 1});
}

void SkillFunction_Move::SetDirection(Vec2 direction) {
  if (targetRange == Vec2()) SetVelocity(direction);
}

void SkillFunction_Move::SetVelocity(Vec2 direction) {
  if (angleOffset != 0) direction = Matrix::Compose({}, angleOffset, {1, 1}).Vector(direction);
  velocity_ = direction.Normalized() * speed_;
  Depart(velocity_);
}

void SkillFunction_Move::Depart(Vec2 velocity) {
  look_->velocity = velocity;
  if (velocity != Vec2()) LookTo(velocity);
}

void SkillFunction_Move::SetTarget(MonsterController& monster) {
  SetVelocity(monster.GetCenter() - Owner().WorldPosition());
}

// What has ended flies on for as long as it is seen.
void SkillFunction_Move::FixedStep(float seconds) {
  if (active_) Advance(seconds);
}

void SkillFunction_Move::Advance(float seconds) {
  const Vec2 at = Owner().WorldPosition(), next = at + velocity_ * seconds, aim = Skill->TargetPosition;
  Owner().SetWorldPosition(next);
  if ((aim - at).Dot(velocity_) > 0 && (aim - next).Dot(velocity_) <= 0) Notify(SkillNews::Arrived);
}

void SkillFunction_Move::GoTo(Vec2 place, float seconds) {
  const Vec2 way = place - Owner().WorldPosition();
  look_->velocity = way / seconds;
  Owner().SetWorldPosition(place);
  if (way.SquaredLength() >= 1e-10f) LookTo(way);
}

void SkillFunction_Move::Land() {
  active_ = false;
  look_->velocity = {};
  Notify(SkillNews::Arrived);
}

// Pictures stand upright where they fly straight up. To the left they are mirrored: nobody runs backwards.
void SkillFunction_Move::LookTo(Vec2 way) {
  if (!lookRotate) return;
  constexpr float up = 90.5f;  // a hair's breadth doesn't count
  const float angle = AngleOf(way), height = std::abs(Owner().Scale().y);
  Owner().SetRotation(angle);
  Owner().SetScale({Owner().Scale().x, std::abs(angle) > up ? -height : height});
}

void SkillFunction_Move_Electic::SetTarget(MonsterController& monster) {
  if (monster.GetCenter().y >= Owner().WorldPosition().y) SkillFunction_Move::SetTarget(monster);
}

void SkillFunction_Move_Between::Execute() {
  comesBack_ = false;
  if (ReadSpeed() && from) Owner().SetWorldPosition(from->WorldPosition());
}

// Always on the line between the two, however fast they fly themselves.
void SkillFunction_Move_Between::Advance(float seconds) {
  if (!from || !to) return;
  const Vec2 start = (comesBack_ ? to : from)->WorldPosition(), goal = (comesBack_ ? from : to)->WorldPosition();
  const Vec2 way = goal - start;
  const float length = way.Length(), gone = (Owner().WorldPosition() - start).Dot(way.Normalized());
  const float now = std::min(std::max(gone, 0.f) + speed_ * seconds, length);
  GoTo(start + way.Normalized() * now, seconds);
  if (length - now < 0.1f) comesBack_ = !comesBack_;
}

void SkillFunction_Move_Bounce::Execute() {
  SkillFunction_Move::Execute();
  if (bounceTime <= 0) return Skill->Fail("has no time to bounce");
  if (!active_) return;
  const float way = (Skill->TargetPosition - Owner().WorldPosition()).Length() / speed_;
  const float rest = std::fmod(way, bounceTime);
  time_ = rest > 1e-4f ? bounceTime - rest : 0;
}

void SkillFunction_Move_Bounce::Advance(float seconds) {
  Owner().SetWorldPosition(Owner().WorldPosition() + velocity_ * seconds);
  time_ += seconds;
  const bool touches = time_ >= bounceTime;
  if (touches) time_ -= bounceTime;
  const float ratio = time_ / bounceTime;
  if (ball) ball->SetPosition({0, height * 4 * ratio * (1 - ratio)});
  if (touches) Notify(SkillNews::Arrived);
}

// ---- curves ----

void SkillFunction_Move_Curve::Execute() {
  if (!ReadSpeed()) return;
  const Vec2 start = Owner().WorldPosition(), aim = Skill->TargetPosition, along = aim - Skill->CasterPosition;
  const Vec2 ahead = along.Normalized();
  const Vec2 side = along.Cross(start) > 0 ? Vec2{-ahead.y, ahead.x} : Vec2{ahead.y, -ahead.x};
  path_ = {start, start + along * 0.5f + side * GetRandom().Float(middleRangeX.x, middleRangeX.y), aim};
  length_ = LengthOf(path_);
  gone_ = 0;
  behind_ = (path_[2] - path_[1]).Normalized();
  if (behind_ == Vec2()) behind_ = {0, 1};
  Depart(BeginOf(path_, length_) * (speedCurve.At(0) * speed_));
  if (targetRange != Vec2()) Skill->PickTarget(targetRange);  // for the next one
}

void SkillFunction_Move_Curve::Advance(float seconds) {
  const float ratio = length_ > 0 ? gone_ / length_ : 1;
  gone_ += speedCurve.At(ratio) * speed_ * seconds;
  if (gone_ < length_)
    GoTo(At(path_, gone_ / length_), seconds);
  else
    GoTo(path_[2] + behind_ * (gone_ - length_), seconds);
}

void SkillFunction_Move_Boomerang::Execute() {
  if (!ReadSpeed()) return;
  comesBack_ = false;
  SetBezier(Skill->CasterPosition, Skill->TargetPosition + Vec2{width, 0}, Skill->TargetPosition);
  Depart(BeginOf(path_, length_) * (speedCurve.At(0) * speed_));
}

void SkillFunction_Move_Boomerang::SetBezier(Vec2 start, Vec2 middle, Vec2 end) {
  path_ = {start, middle, end};
  length_ = LengthOf(path_);
  gone_ = 0;
}

void SkillFunction_Move_Boomerang::Advance(float seconds) {
  const float ratio = length_ > 0 ? gone_ / length_ : 1;
  gone_ += speedCurve.At(comesBack_ ? 1 - ratio : ratio) * speed_ * seconds;
  if (gone_ < length_) return GoTo(At(path_, gone_ / length_), seconds);
  GoTo(path_[2], seconds);
  if (comesBack_) return Notify(SkillNews::End);
  comesBack_ = true;
  const float rest = gone_ - length_;
  SetBezier(path_[2], path_[2] - Vec2{width, 0}, path_[0]);
  gone_ = rest;
  Notify(SkillNews::Arrived);
}

// ---- to a place ----

void SkillFunction_Move_GoToTarget::Execute() {
  if (!ReadSpeed()) return;
  Owner().SetPosition(home_);
  goal_ = Owner().WorldPosition();
  Owner().SetWorldPosition(goal_ + Vec2{GetRandom().Float(randomPos.min.x, randomPos.max.x),
                                        GetRandom().Float(randomPos.min.y, randomPos.max.y)});
  Depart((goal_ - Owner().WorldPosition()).Normalized() * speed_);
}

void SkillFunction_Move_GoToTarget::Advance(float seconds) {
  const Vec2 way = goal_ - Owner().WorldPosition();
  const float step = speed_ * seconds;
  if (way.Length() > step) return GoTo(Owner().WorldPosition() + way.Normalized() * step, seconds);
  GoTo(goal_, seconds);
  Land();
}

void SkillFunction_Move_Parabola::Execute() {
  if (!ReadSpeed()) return;
  from_ = Owner().WorldPosition();
  to_ = onTheWay ? OnTheWay() : Skill->TargetPosition;
  length_ = (to_ - from_).Length() / speed_;
  time_ = 0;
  if (length_ > 0) Depart((to_ - from_ + Vec2{0, 4 * height}) / length_);
}

// A cast's copies are dealt out among the monsters. Theirs lie before them, or right under who stays where he is: in
// the vault, or at the wall. What is left over is strewn about.
Vec2 SkillFunction_Move_Parabola::OnTheWay() const {
  constexpr float goldenRatio = 0.618034f;
  constexpr size_t prime = 7919;
  const InGameStage& stage = *InGameStage::Instance();
  const std::vector<MonsterController*>& monsters = stage.Detect->GetAllMonsters();
  if (monsters.empty()) return stage.Exp->GetRandomMapPosition();
  const size_t no = size_t(projectile ? projectile->IndexInCast : 0);
  const MonsterController& monster = *monsters[no * prime % monsters.size()];  // far apart, and nobody twice in a round
  const bool isHis = no / monsters.size() < size_t(each);
  if (isHis && (monster.Status->MoveSpeed() <= 0 || monster.Attack->ActiveAttack))
    return monster.GetClosetPosition({monster.RandomPoint().x, monster.Feet().y});
  const float share = float(no) * goldenRatio;
  return monster.Move->Ahead(share - std::floor(share), !isHis);
}

void SkillFunction_Move_Parabola::Advance(float seconds) {
  time_ += seconds;
  const float ratio = length_ > 0 ? std::min(1.f, time_ / length_) : 1;
  GoTo(Lerp(from_, to_, ratio) + Vec2{0, height * 4 * ratio * (1 - ratio)}, seconds);
  if (ratio >= 1) Land();
}

void SkillFunction_Move_Trace::Execute() {
  if (!ReadSpeed()) return;
  target_ = Skill->TargetUnit;
  goal_ = Skill->TargetPosition;
  Depart(((target_ ? target_->GetCenter() : goal_) - Owner().WorldPosition()).Normalized() * speed_);
}

void SkillFunction_Move_Trace::SetTarget(MonsterController& monster) {
  target_ = monster;
  goal_ = monster.GetCenter();
  Depart((goal_ - Owner().WorldPosition()).Normalized() * speed_);
}

void SkillFunction_Move_Trace::Advance(float seconds) {
  if (target_ && target_->IsLive())
    goal_ = target_->GetCenter();
  else
    target_ = nullptr;
  const Vec2 at = Owner().WorldPosition(), way = goal_ - at;
  const float step = speed_ * seconds;
  if (way.Length() > std::max(step, 0.1f)) return GoTo(at + way.Normalized() * step, seconds);
  Owner().SetWorldPosition(goal_);
  look_->velocity = {};
  Notify(SkillNews::Arrived);
}

// ---- at once ----

void SkillFunction_Pick::Execute() {
  target_ = own ? Skill->TargetUnit.Get()
                : InGameStage::Instance()->Detect->GetRandomTargetMonster(targetRange.x, targetRange.y);
  if (target_ && !target_->IsLive()) target_ = nullptr;
  Owner().SetWorldPosition((target_ ? target_->GetCenter() : Skill->TargetPosition) + GetRandom().InCircle(scatter));
  if (fits) Owner().SetScale(target_ ? std::clamp(target_->EffectScale(), 1.f, 1.5f) : 1);
}

void SkillFunction_Pick::Frame(float) {
  if (!follow || !target_) return;
  if (target_->IsLive())
    Owner().SetWorldPosition(target_->GetCenter());
  else
    target_ = nullptr;
}
