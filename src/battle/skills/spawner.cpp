#include "battle/skills/spawner.h"

#include <algorithm>
#include <cmath>

#include "battle/skills/copy.h"
#include "battle/stage/camera.h"
#include "engine/view/clip.h"
#include "foundation/values/chance.h"

COMPONENT(SkillFunction_CopyExecute)

void SkillFunction_CopyExecute::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  for (Object* child : Owner().Children())
    if (child->Get<SkillFunction_Copy>()) templates_.push_back(child), child->SetActive(false);
}

void SkillFunction_CopyExecute::Execute() {
  const int more = Skill->GetBonusCount(UpgradeAbilityType::Skill_ProjectileCount);
  int bursts = burstCountIndex ? Skill->Count(burstCountIndex) : 1;
  volley_ = countIndex ? Skill->Count(countIndex) : count;
  if (kind == SpawnKind::AreaShoot) volley_ = std::max(1, volley_);
  (countIndex ? volley_ : bursts) += more;
  if (kind == SpawnKind::SequentialCopy) volley_ = 2, bursts = 1;
  launched_ = back_ = 0;
  wait_ = 0;
  interval_ = Skill->Value(intervalIndex);
  if (templates_.empty() || volley_ < 1 || bursts < 1) return Skill->Fail("launches nothing");
  if ((intervalIndex || burstCountIndex) && interval_ <= 0 && volley_ * bursts > 1)
    return Skill->Fail("has no time between its copies");
  SetProjectileCount(volley_ * bursts);
  SetStartPositions();
  for (Vec2& place : places_) place -= Owner().WorldPosition();
  if (intervalIndex && !burstCountIndex) volley_ = 1;
  if (animator)
    Start(Open());
  else
    Launch();
}

// Numbers stay with their copies. What is thrown on the way isn't carried along by who throws it.
void SkillFunction_CopyExecute::SetProjectileCount(int wanted) {
  while (int(projectiles_.size()) > wanted) {
    projectiles_.front()->Owner().Destroy();
    projectiles_.erase(projectiles_.begin());
  }
  while (int(projectiles_.size()) < wanted) {
    const int no = int(projectiles_.size());
    Object& parent = projectile ? projectile->Owner() : Owner();
    SkillFunction_Copy& made = *::Copy(*templates_[size_t(no) % templates_.size()], parent).Get<SkillFunction_Copy>();
    made.Initialize(*Skill);
    made.SetCopy(no, *this);
    projectiles_.push_back(&made);
  }
}

// ---- places ----

void SkillFunction_CopyExecute::SetStartPositions() {
  const Vec2 middle = Owner().WorldPosition();
  places_.assign(size_t(volley_), middle);
  switch (kind) {
    case SpawnKind::AngleShoot: return GetAnglePositions();
    case SpawnKind::AllAreaShoot:
      for (Vec2& place : places_)
        place = {GetRandom().Float(areaRect.min.x, areaRect.max.x), GetRandom().Float(areaRect.min.y, areaRect.max.y)};
      return;
    case SpawnKind::AreaShoot:  // the first where it was aimed: a lone monster isn't missed by all
      for (size_t i = 1; i < places_.size(); ++i)
        places_[i] += Owner().WorldMatrix().Vector(GetRandom().InCircle(range).Times(Skill->Matrix));
      return;
    case SpawnKind::SideShoot: {
      const Rect seen = InGameStage::Instance()->Camera->stageCamera->VisibleArea();
      const int left = (volley_ + 1) / 2;
      for (int i = 0; i < volley_; ++i) {
        const int row = i < left ? i : i - left, rows = i < left ? left : volley_ - left;
        const float share = rows > 1 ? float(row) / float(rows - 1) : 0;
        places_[size_t(i)] = {i < left ? seen.min.x : seen.max.x,
                              Lerp(seen.min.y, seen.max.y, Lerp(cameraHeightRatio.x, cameraHeightRatio.y, share))};
      }
      return;
    }
    case SpawnKind::ContinuosShoot:
    case SpawnKind::SequentialCopy: return;  // from where it stands
  }
}

void SkillFunction_CopyExecute::GetAnglePositions() {
  const bool aims = generateToTarget && (!burstCountIndex || Skill->PickTarget({0.2f, 0.5f}));
  const Vec2 middle = randomGenerate ? Skill->CasterPosition : Owner().WorldPosition();
  const Vec2 aim = (Skill->TargetPosition - Owner().WorldPosition()).Normalized();
  if (volley_ == 1) {
    places_[0] = middle + (aims ? aim : Vec2{0, 1}) * spreadRange;
    return;
  }
  Vec2 ends = angle;
  if (randomGenerateBetweenAngle) ends = {GetRandom().Float(angle.x, angle.y), GetRandom().Float(angle.x, angle.y)};
  const float step = (ends.y - ends.x) / float(connected ? volley_ : volley_ - 1);
  float first = ends.x + (aims ? AngleOf(aim) - 90 : 0);
  // An even fan has no middle, and both copies beside it would fly past a lone monster: one of them goes to the aim.
  constexpr float narrow = 4;  // degrees between two that both hit him, wherever he is
  if (aims && !connected && volley_ % 2 == 0 && std::abs(step) > narrow) first -= step / 2;
  for (int i = 0; i < volley_; ++i) places_[size_t(i)] = middle + Towards(first + step * float(i)) * spreadRange;
  if (randomGenerate)
    for (size_t i = places_.size() - 1; i > 0; --i)
      std::swap(places_[i], places_[size_t(GetRandom().Int(0, int(i) + 1))]);
}

// ---- launching ----

void SkillFunction_CopyExecute::Launch() {
  active_ = true;
  wait_ += interval_;
  const Vec2 middle = Owner().WorldPosition();
  const int chosen = kind == SpawnKind::SequentialCopy ? GetRandom().Int(0, 2) : -1;
  for (int i = 0; i < volley_ && launched_ < int(projectiles_.size()) && IsPlaying(); ++i) {
    const size_t no = size_t(launched_++);
    if (chosen >= 0 && int(no) != chosen) {
      ++back_;
      continue;
    }
    if (no > 0 && randomTarget != Vec2()) Skill->PickTarget(randomTarget);
    const Vec2 way = places_[no % places_.size()];
    SkillFunction_Copy& next = *projectiles_[no];
    next.Owner().SetWorldPosition(middle + way);
    if (kind == SpawnKind::SideShoot) next.Owner().SetScale({way.x > 0 ? -1.f : 1.f, 1});
    next.Owner().SetActive(true);
    next.IndexInCast = int(no);
    next.Execute();
    if (kind == SpawnKind::AngleShoot || kind == SpawnKind::AllAreaShoot) next.SetDirection(way);
  }
}

void SkillFunction_CopyExecute::Frame(float seconds) {
  if (!active_ || !IsPlaying() || launched_ >= int(projectiles_.size())) return;
  for (wait_ -= seconds; wait_ < 0 && launched_ < int(projectiles_.size());) Launch();
}

// ---- the end ----

void SkillFunction_CopyExecute::Back() {
  if (++back_ < int(projectiles_.size())) return;
  if (animator)
    Start(Close());
  else
    CopyReturn();
}

void SkillFunction_CopyExecute::CopyReturn() {
  active_ = false;
  if (projectile)
    Notify(SkillNews::End);
  else
    Skill->Return();
}

void SkillFunction_CopyExecute::OnEnded() {
  for (SkillFunction_Copy* made : projectiles_) made->CopyReturn();
}

void SkillFunction_CopyExecute::Clear() {
  active_ = false;
  for (SkillFunction_Copy* made : projectiles_) {
    if (!made->IsLeaving()) made->Owner().SetActive(false);
    made->Clear();
  }
}

bool SkillFunction_CopyExecute::IsVisible() const {
  return std::ranges::any_of(projectiles_, [](const SkillFunction_Copy* made) { return made->IsLeaving(); });
}

Routine SkillFunction_CopyExecute::Open() {
  co_await Seconds(startTime);
  Launch();
}

Routine SkillFunction_CopyExecute::Close() {
  animator->SetTrigger("End");
  co_await Seconds(endTime);
  CopyReturn();
}
