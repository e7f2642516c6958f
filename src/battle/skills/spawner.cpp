/*
 * Turns one start of the skill into a set of projectiles and notices when the last of them has
 * ended. Execute works out the groups, brings projectiles_ to the total number, and stores start
 * positions relative to the spawner. LaunchGroup starts the first group, and OnUpdate calls it
 * again until launchedCount_ reaches the total. OnProjectileEnded counts the ends, and the last
 * one leads to CopyReturn. Initialize must run first, because it collects the templates that
 * Execute copies.
 */
#include "battle/skills/spawner.h"

#include <algorithm>
#include <cmath>

#include "battle/skills/projectile.h"
#include "battle/stage/camera.h"
#include "engine/view/clip.h"
#include "foundation/values/game_random.h"

COMPONENT(SkillFunction_CopyExecute)

void SkillFunction_CopyExecute::Initialize(SkillController& skillController) {
  // The templates are collected before any copy exists. SetProjectileCount can add copies as
  // children of the same object, and a later search would take them for templates.
  SkillFunction::Initialize(skillController);
  for (Object* child : Owner().Children())
    if (child->Get<SkillFunction_Copy>()) projectileTemplates_.push_back(child), child->SetActive(false);
}

void SkillFunction_CopyExecute::Execute() {
  const int bonusCount = Skill->GetRoundedUpgradeValue(UpgradeAbilityType::Skill_ProjectileCount);
  int groupCount = burstCountColumn != noColumn ? Skill->GetCount(burstCountColumn) : 1;
  groupSize_ = countColumn != noColumn ? Skill->GetCount(countColumn) : count;
  if (kind == SpawnKind::AreaShoot) groupSize_ = std::max(1, groupSize_);
  // Upgrades enlarge the group if its size comes from a column, otherwise they add groups. With 3
  // in the column and a bonus of 1, a group has 4 projectiles. With `count` 2, 3 bursts and a
  // bonus of 1, there are 4 groups of 2.
  if (countColumn)
    groupSize_ += bonusCount;
  else
    groupCount += bonusCount;
  if (kind == SpawnKind::SequentialCopy) groupSize_ = 2, groupCount = 1;
  launchedCount_ = endedProjectileCount_ = 0;
  timeToNextGroup_ = 0;
  interval_ = Skill->GetValue(intervalColumn);
  // Must come before the positions are filled: a negative group size would become a huge size_t
  // there, and SetProjectileCount needs at least one template for its remainder.
  if (projectileTemplates_.empty() || groupSize_ < 1 || groupCount < 1) return Skill->Fail("launches no projectiles");
  const int projectileCount = groupSize_ * groupCount;
  const bool needsInterval = (intervalColumn != noColumn || burstCountColumn != noColumn) && projectileCount > 1;
  if (needsInterval && interval_ <= 0) return Skill->Fail("has no time between its projectiles");
  SetProjectileCount(projectileCount);
  SetStartPositions();
  // LaunchGroup adds the offsets to the spawner's position at that moment, so later groups start
  // around a spawner that has moved.
  for (Vec2& position : startPositions_) position -= Owner().WorldPosition();
  const bool launchesOneByOne = intervalColumn != noColumn && burstCountColumn == noColumn;
  // The group shrinks only after the positions have been filled for the full number. A ring of 8
  // keeps its 8 positions, 45 degrees apart, and the projectiles take them one by one.
  if (launchesOneByOne) groupSize_ = 1;
  if (animator)
    Start(LaunchAfterStartAnimation());
  else
    LaunchGroup();
}

// Creates or destroys projectiles until there are `newCount` of them.
void SkillFunction_CopyExecute::SetProjectileCount(int newCount) {
  // Projectiles of an earlier cast are used again, so only the difference is destroyed or created.
  while (int(projectiles_.size()) > newCount) {
    projectiles_.front()->Owner().Destroy();
    projectiles_.erase(projectiles_.begin());
  }
  while (int(projectiles_.size()) < newCount) {
    const int projectileNo = int(projectiles_.size());
    // A spawner that belongs to a projectile can move within this projectile. The new projectiles must not follow this
    // movement, so they become children of the projectile instead of the spawner.
    Object& parent = parentProjectile ? parentProjectile->Owner() : Owner();
    // The templates take turns: with 2 templates, projectiles 0 to 4 are copies of templates 0, 1,
    // 0, 1, 0.
    SkillFunction_Copy& newProjectile =
        *::CopyObject(*projectileTemplates_[size_t(projectileNo) % projectileTemplates_.size()], parent)
             .Get<SkillFunction_Copy>();
    newProjectile.Initialize(*Skill);
    newProjectile.SetCopy(projectileNo, *this);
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
    case SpawnKind::AreaShoot:  // the first projectile starts at the target, so that at least one projectile hits it
      for (size_t i = 1; i < startPositions_.size(); ++i)
        startPositions_[i] +=
            Owner().WorldMatrix().TransformVector(GetRandom().GetPointInCircle(range).Times(Skill->Matrix));
      return;
    case SpawnKind::SideShoot: {
      const Rect visibleArea = InGameStage::Instance()->Camera->stageCamera->VisibleArea();
      // If the number is odd, the left edge gets one more. With 5 projectiles and the default
      // heights, 3 start on the left at 0.4, 0.6 and 0.8 of the screen's height, and 2 on the
      // right at 0.4 and 0.8. A single projectile on an edge gets the first height.
      const int leftCount = (groupSize_ + 1) / 2;
      for (int i = 0; i < groupSize_; ++i) {
        const bool isLeft = i < leftCount;
        const int row = isLeft ? i : i - leftCount, rowCount = isLeft ? leftCount : groupSize_ - leftCount;
        const float ratio = rowCount > 1 ? float(row) / float(rowCount - 1) : 0;
        startPositions_[size_t(i)] = {
            isLeft ? visibleArea.min.x : visibleArea.max.x,
            Lerp(visibleArea.min.y, visibleArea.max.y, Lerp(cameraHeightRatio.x, cameraHeightRatio.y, ratio))};
      }
      return;
    }
    case SpawnKind::ContinuosShoot:
    case SpawnKind::SequentialCopy: return;  // at the spawner's position
  }
}

void SkillFunction_CopyExecute::GetAnglePositions() {
  // With bursts, this call can change the target, so it must come before targetDirection is
  // calculated. If it returns false, the directions are not turned to a target.
  const bool pointsToTarget =
      generateToTarget && (burstCountColumn == noColumn || Skill->AimAtRandomMonster({0.2f, 0.5f}));
  const Vec2 center = randomGenerate ? Skill->CasterPosition : Owner().WorldPosition();
  const Vec2 targetDirection = (Skill->TargetPosition - Owner().WorldPosition()).Normalized();
  if (groupSize_ == 1) {
    startPositions_[0] = center + (pointsToTarget ? targetDirection : Vec2{0, 1}) * spreadRange;
    return;
  }
  Vec2 angleRange = angle;
  if (randomGenerateBetweenAngle)
    angleRange = {GetRandom().Float(angle.x, angle.y), GetRandom().Float(angle.x, angle.y)};
  // In a ring, the last step leads back to the first projectile, so 0 and 360 degrees are not both
  // used. A fan has one step less than projectiles. The division is possible because a group of
  // one has already returned.
  const float angleStep = (angleRange.y - angleRange.x) / float(connected ? groupSize_ : groupSize_ - 1);
  constexpr float upAngle = 90;
  // Turns the fan so that its 90 degrees point to the target. With angles from 60 to 120 and a
  // target at 30 degrees, the fan goes from 0 to 60.
  float firstAngle = angleRange.x + (pointsToTarget ? AngleOf(targetDirection) - upAngle : 0);
  // The projectiles spread like a fan. If their number is even, the target is in the gap between the middle two. So the
  // fan is turned until one projectile points to the target.
  constexpr float maxHitStep = 4;  // degrees; with smaller steps, the projectiles in the middle still hit the target
  const bool couldMissTarget = groupSize_ % 2 == 0 && std::abs(angleStep) > maxHitStep;
  // For example, 4 projectiles from 60 to 120 degrees have a step of 20. Half a step less gives
  // 50, 70, 90 and 110, and the third one points to the target.
  if (pointsToTarget && !connected && couldMissTarget) firstAngle -= angleStep / 2;
  for (int i = 0; i < groupSize_; ++i)
    startPositions_[size_t(i)] = center + DirectionOf(firstAngle + angleStep * float(i)) * spreadRange;
  const auto shufflePositions = [&] {
    // Swaps each position with a random one at or before it. The upper limit of Int is exclusive,
    // so i + 1 allows a position to stay where it is.
    for (size_t i = startPositions_.size() - 1; i > 0; --i)
      std::swap(startPositions_[i], startPositions_[size_t(GetRandom().Int(0, int(i) + 1))]);
  };
  if (randomGenerate) shufflePositions();
}

// ---- launching ----

void SkillFunction_CopyExecute::LaunchGroup() {
  isLaunching_ = true;
  // Adds the interval instead of setting it, so that the time by which a group is late isn't lost.
  // With an interval of 0.1 and a frame of 0.25 seconds, the timer goes from 0.1 to -0.15, and two
  // groups start in this frame.
  timeToNextGroup_ += interval_;
  const Vec2 center = Owner().WorldPosition();
  const bool launchesOnlyOne = kind == SpawnKind::SequentialCopy;
  const int chosenNo = launchesOnlyOne ? GetRandom().Int(0, 2) : -1;
  for (int i = 0; i < groupSize_ && launchedCount_ < int(projectiles_.size()) && IsPlaying(); ++i) {
    const size_t no = size_t(launchedCount_++);
    if (launchesOnlyOne && int(no) != chosenNo) {
      // The projectile that isn't launched counts as ended, because otherwise the cast would wait
      // for it forever.
      ++endedProjectileCount_;
      continue;
    }
    if (no > 0 && randomTarget != Vec2()) Skill->AimAtRandomMonster(randomTarget);
    // Later groups use the same positions again: with 4 positions, projectile 9 starts at position
    // 1.
    const Vec2 offset = startPositions_[no % startPositions_.size()];
    SkillFunction_Copy& nextProjectile = *projectiles_[no];
    nextProjectile.Owner().SetWorldPosition(center + offset);
    const bool isMirrored = offset.x > 0;
    // The scale is set for both sides, because a projectile from an earlier cast can still be
    // mirrored.
    if (kind == SpawnKind::SideShoot) nextProjectile.Owner().SetScale({isMirrored ? -1.f : 1.f, 1});
    nextProjectile.Owner().SetActive(true);
    nextProjectile.IndexInCast = int(no);
    nextProjectile.Execute();
    if (kind == SpawnKind::AngleShoot || kind == SpawnKind::AllAreaShoot) nextProjectile.SetDirection(offset);
  }
}

void SkillFunction_CopyExecute::OnUpdate(float seconds) {
  // isLaunching_ is false until the first group starts, so the timer doesn't run during the start
  // animation.
  if (!isLaunching_ || !IsPlaying() || launchedCount_ >= int(projectiles_.size())) return;
  for (timeToNextGroup_ -= seconds; timeToNextGroup_ < 0 && launchedCount_ < int(projectiles_.size());) LaunchGroup();
}

// ---- the end ----

void SkillFunction_CopyExecute::OnProjectileEnded() {
  ++endedProjectileCount_;
  // Compares with all projectiles, not only the launched ones. If the first 4 of 12 end before the
  // next group starts, the cast goes on.
  const bool haveAllEnded = endedProjectileCount_ >= int(projectiles_.size());
  if (!haveAllEnded) return;
  if (animator)
    Start(ReturnAfterEndAnimation());
  else
    CopyReturn();
}

void SkillFunction_CopyExecute::CopyReturn() {
  isLaunching_ = false;
  const bool belongsToProjectile = parentProjectile != nullptr;
  if (belongsToProjectile)
    ReportEvent(SkillEvent::End);
  else
    Skill->Return();
}

void SkillFunction_CopyExecute::OnEnded() {
  // isLaunching_ can stay true here, because OnUpdate launches nothing more once IsPlaying returns
  // false.
  for (SkillFunction_Copy* launchedProjectile : projectiles_) launchedProjectile->CopyReturn();
}

void SkillFunction_CopyExecute::Clear() {
  isLaunching_ = false;
  for (SkillFunction_Copy* launchedProjectile : projectiles_) {
    // A projectile that is still disappearing keeps its object active, so that it stays visible.
    // HasDisappearingProjectile tells whether there is such a projectile.
    if (!launchedProjectile->IsDisappearing()) launchedProjectile->Owner().SetActive(false);
    launchedProjectile->Clear();
  }
}

bool SkillFunction_CopyExecute::HasDisappearingProjectile() const {
  return std::ranges::any_of(
      projectiles_, [](const SkillFunction_Copy* launchedProjectile) { return launchedProjectile->IsDisappearing(); });
}

Routine SkillFunction_CopyExecute::LaunchAfterStartAnimation() {
  co_await Seconds(startTime);
  LaunchGroup();
}

Routine SkillFunction_CopyExecute::ReturnAfterEndAnimation() {
  animator->SetTrigger("End");
  co_await Seconds(endTime);
  CopyReturn();
}
