#include "battle/skills/spawner.h"

#include <algorithm>
#include <cmath>

#include "battle/skills/projectile.h"
#include "battle/stage/camera.h"
#include "engine/view/clip.h"
#include "foundation/values/game_random.h"

COMPONENT(SkillFunction_CopyExecute)

void SkillFunction_CopyExecute::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  for (Object* child : Owner().Children())
    if (child->Get<SkillFunction_Copy>()) templates_.push_back(child), child->SetActive(false);
}

void SkillFunction_CopyExecute::Execute() {
  const int bonusCount = Skill->GetBonusCount(UpgradeAbilityType::Skill_ProjectileCount);
  int bursts = burstCountIndex ? Skill->GetCount(burstCountIndex) : 1;
  groupSize_ = countIndex ? Skill->GetCount(countIndex) : count;
  if (kind == SpawnKind::AreaShoot) groupSize_ = std::max(1, groupSize_);
  (countIndex ? groupSize_ : bursts) += bonusCount;
  if (kind == SpawnKind::SequentialCopy) groupSize_ = 2, bursts = 1;
  launchedCount_ = endedCount_ = 0;
  timeToNext_ = 0;
  interval_ = Skill->GetValue(intervalIndex);
  if (templates_.empty() || groupSize_ < 1 || bursts < 1) return Skill->Fail("launches no projectiles");
  if ((intervalIndex || burstCountIndex) && interval_ <= 0 && groupSize_ * bursts > 1)
    return Skill->Fail("has no time between its projectiles");
  SetProjectileCount(groupSize_ * bursts);
  SetStartPositions();
  for (Vec2& position : startPositions_) position -= Owner().WorldPosition();
  if (intervalIndex && !burstCountIndex) groupSize_ = 1;
  if (animator)
    Start(LaunchAfterStart());
  else
    Launch();
}

// Creates or destroys projectiles until there are `newCount`; the others keep their number. Projectiles that another
// projectile launches are attached to its root object, so that they don't move along with it.
void SkillFunction_CopyExecute::SetProjectileCount(int newCount) {
  while (int(projectiles_.size()) > newCount) {
    projectiles_.front()->Owner().Destroy();
    projectiles_.erase(projectiles_.begin());
  }
  while (int(projectiles_.size()) < newCount) {
    const int no = int(projectiles_.size());
    Object& parent = projectile ? projectile->Owner() : Owner();
    SkillFunction_Copy& newProjectile =
        *::CopyObject(*templates_[size_t(no) % templates_.size()], parent).Get<SkillFunction_Copy>();
    newProjectile.Initialize(*Skill);
    newProjectile.SetCopy(no, *this);
    projectiles_.push_back(&newProjectile);
  }
}

// ---- start positions ----

void SkillFunction_CopyExecute::SetStartPositions() {
  const Vec2 center = Owner().WorldPosition();
  startPositions_.assign(size_t(groupSize_), center);
  switch (kind) {
    case SpawnKind::AngleShoot: return GetAnglePositions();
    case SpawnKind::AllAreaShoot:
      for (Vec2& position : startPositions_)
        position = {GetRandom().Float(areaRect.min.x, areaRect.max.x),
                    GetRandom().Float(areaRect.min.y, areaRect.max.y)};
      return;
    case SpawnKind::AreaShoot:  // the first projectile starts at the target, so that a single monster is surely hit
      for (size_t i = 1; i < startPositions_.size(); ++i)
        startPositions_[i] +=
            Owner().WorldMatrix().TransformVector(GetRandom().GetPointInCircle(range).Times(Skill->Matrix));
      return;
    case SpawnKind::SideShoot: {
      const Rect visibleArea = InGameStage::Instance()->Camera->stageCamera->VisibleArea();
      const int leftCount = (groupSize_ + 1) / 2;
      for (int i = 0; i < groupSize_; ++i) {
        const int row = i < leftCount ? i : i - leftCount, rows = i < leftCount ? leftCount : groupSize_ - leftCount;
        const float ratio = rows > 1 ? float(row) / float(rows - 1) : 0;
        startPositions_[size_t(i)] = {
            i < leftCount ? visibleArea.min.x : visibleArea.max.x,
            Lerp(visibleArea.min.y, visibleArea.max.y, Lerp(cameraHeightRatio.x, cameraHeightRatio.y, ratio))};
      }
      return;
    }
    case SpawnKind::ContinuosShoot:
    case SpawnKind::SequentialCopy: return;  // at the spawner's position
  }
}

void SkillFunction_CopyExecute::GetAnglePositions() {
  const bool hasTarget = generateToTarget && (!burstCountIndex || Skill->PickTarget({0.2f, 0.5f}));
  const Vec2 center = randomGenerate ? Skill->CasterPosition : Owner().WorldPosition();
  const Vec2 targetDirection = (Skill->TargetPosition - Owner().WorldPosition()).Normalized();
  if (groupSize_ == 1) {
    startPositions_[0] = center + (hasTarget ? targetDirection : Vec2{0, 1}) * spreadRange;
    return;
  }
  Vec2 angleRange = angle;
  if (randomGenerateBetweenAngle)
    angleRange = {GetRandom().Float(angle.x, angle.y), GetRandom().Float(angle.x, angle.y)};
  const float step = (angleRange.y - angleRange.x) / float(connected ? groupSize_ : groupSize_ - 1);
  float firstAngle = angleRange.x + (hasTarget ? AngleOf(targetDirection) - 90 : 0);
  // With an even number, no projectile flies in the fan's middle, and both beside it would miss a single monster. So
  // the fan is turned by half a step, and one projectile flies to the target.
  constexpr float maxHitAngle = 4;  // degrees; at a smaller step, both projectiles beside the middle hit the monster
  if (hasTarget && !connected && groupSize_ % 2 == 0 && std::abs(step) > maxHitAngle) firstAngle -= step / 2;
  for (int i = 0; i < groupSize_; ++i)
    startPositions_[size_t(i)] = center + DirectionOf(firstAngle + step * float(i)) * spreadRange;
  if (randomGenerate)
    for (size_t i = startPositions_.size() - 1; i > 0; --i)
      std::swap(startPositions_[i], startPositions_[size_t(GetRandom().Int(0, int(i) + 1))]);
}

// ---- launching ----

void SkillFunction_CopyExecute::Launch() {
  isLaunching_ = true;
  timeToNext_ += interval_;
  const Vec2 center = Owner().WorldPosition();
  const int chosenNo = kind == SpawnKind::SequentialCopy ? GetRandom().Int(0, 2) : -1;
  for (int i = 0; i < groupSize_ && launchedCount_ < int(projectiles_.size()) && IsPlaying(); ++i) {
    const size_t no = size_t(launchedCount_++);
    if (chosenNo >= 0 && int(no) != chosenNo) {
      ++endedCount_;
      continue;
    }
    if (no > 0 && randomTarget != Vec2()) Skill->PickTarget(randomTarget);
    const Vec2 offset = startPositions_[no % startPositions_.size()];
    SkillFunction_Copy& nextProjectile = *projectiles_[no];
    nextProjectile.Owner().SetWorldPosition(center + offset);
    if (kind == SpawnKind::SideShoot) nextProjectile.Owner().SetScale({offset.x > 0 ? -1.f : 1.f, 1});
    nextProjectile.Owner().SetActive(true);
    nextProjectile.IndexInCast = int(no);
    nextProjectile.Execute();
    if (kind == SpawnKind::AngleShoot || kind == SpawnKind::AllAreaShoot) nextProjectile.SetDirection(offset);
  }
}

void SkillFunction_CopyExecute::Frame(float seconds) {
  if (!isLaunching_ || !IsPlaying() || launchedCount_ >= int(projectiles_.size())) return;
  for (timeToNext_ -= seconds; timeToNext_ < 0 && launchedCount_ < int(projectiles_.size());) Launch();
}

// ---- the end ----

void SkillFunction_CopyExecute::OnProjectileEnded() {
  if (++endedCount_ < int(projectiles_.size())) return;
  if (animator)
    Start(ReturnAfterEnd());
  else
    CopyReturn();
}

void SkillFunction_CopyExecute::CopyReturn() {
  isLaunching_ = false;
  if (projectile)
    Notify(SkillEvent::End);
  else
    Skill->Return();
}

void SkillFunction_CopyExecute::OnEnded() {
  for (SkillFunction_Copy* launchedProjectile : projectiles_) launchedProjectile->CopyReturn();
}

void SkillFunction_CopyExecute::Clear() {
  isLaunching_ = false;
  for (SkillFunction_Copy* launchedProjectile : projectiles_) {
    if (!launchedProjectile->IsFadingOut()) launchedProjectile->Owner().SetActive(false);
    launchedProjectile->Clear();
  }
}

bool SkillFunction_CopyExecute::IsVisible() const {
  return std::ranges::any_of(
      projectiles_, [](const SkillFunction_Copy* launchedProjectile) { return launchedProjectile->IsFadingOut(); });
}

Routine SkillFunction_CopyExecute::LaunchAfterStart() {
  co_await Seconds(startTime);
  Launch();
}

Routine SkillFunction_CopyExecute::ReturnAfterEnd() {
  animator->SetTrigger("End");
  co_await Seconds(endTime);
  CopyReturn();
}
