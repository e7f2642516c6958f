#include "battle/skills/projectile.h"

#include <algorithm>

#include "battle/actors/monster.h"
#include "battle/skills/hits.h"
#include "battle/skills/movers.h"
#include "battle/skills/spawner.h"
#include "battle/stage/camera.h"
#include "engine/view/particles.h"
#include "foundation/values/game_random.h"

COMPONENT(SkillFunction_Copy)

void SkillFunction::ReportEvent(SkillEvent event, Collider* other, std::string_view clipEvent) {
  if (parentProjectile) parentProjectile->OnSkillEvent(*this, event, other, clipEvent);
}

bool SkillFunction::IsPlaying() const {
  return Skill && Skill->State == SkillState::Play && !(parentProjectile && parentProjectile->HasEnded());
}
bool SkillFunction::IsDisappearing() const { return parentProjectile && parentProjectile->IsDisappearing(); }

void SkillFunction_Copy::Initialize(SkillController& skillController) {
  SkillFunction::Initialize(skillController);
  for (Object* phaseObject : Owner().Children()) {
    Phase& phase = phases_.emplace_back(phaseObject, phaseObject->Position());
    CollectSkillFunctions(*phaseObject, phase);
    for (SkillFunction* skillFunction : phase.skillFunctions)
      skillFunction->parentProjectile = this, skillFunction->Initialize(skillController);
  }
  for (const Visual* visual : Owner().GetAllInTree<Visual>(includeHidden))
    if (!dynamic_cast<const Particles*>(visual)) visuals_.push_back(visual);
}

// Adds the parts of `object` and of all its child objects to `phase`.
void SkillFunction_Copy::CollectSkillFunctions(Object& object, Phase& phase) {
  const bool isOtherProjectile = object.Get<SkillFunction_Copy>() != nullptr;
  if (isOtherProjectile) return;  // the other projectile collects its own parts
  for (Component* component : object.Components())
    if (SkillFunction* skillFunction = dynamic_cast<SkillFunction*>(component))
      phase.skillFunctions.push_back(skillFunction);
  for (Object* child : object.Children()) CollectSkillFunctions(*child, phase);
}

void SkillFunction_Copy::Execute() {
  hasEnded_ = isDisappearing_ = false;
  if (appearance_) appearance_->alpha = 1;
  currentPhaseObject_ = nullptr;
  hitCount_ = 0;
  remainingHits_ = penetrationHitCountColumn != noColumn ? Skill->GetCount(penetrationHitCountColumn) : 1;
  remainingHits_ += Skill->GetRoundedUpgradeValue(UpgradeAbilityType::Skill_PenetrateCount);
  const float explosionScale = Skill->GetUpgradeValue(UpgradeAbilityType::Skill_Boom);
  canExplode_ = explosionPhase && (alwaysExplodes || explosionScale > 0);
  if (canExplode_) explosionPhase->SetScale(explosionScale > 0 ? explosionScale : 1);
  for (ProjectileRule& rule : rules) rule.matchingEventCount = 0;
  for (const Phase& phase : phases_) {
    phase.object->SetActive(false);
    phase.object->SetPosition(phase.initialPosition);
  }
  float delay = Skill->GetValue(delayPerProjectileColumn) * float(No);
  if (randomDelayRange != Vec2()) delay += GetRandom().Float(randomDelayRange.x, randomDelayRange.y);
  BeginPhase(delay <= 0 ? firstPhase.Get() : beforeLaunchPhase.Get());
  AnimateSlideInFromMuzzle();
  if (delay > 0) Start(BeginFirstPhaseAfter(delay));
}

void SkillFunction_Copy::AnimateSlideInFromMuzzle() {
  constexpr float maxDistance = 2;
  const bool comesFromProjectile = spawner_->parentProjectile != nullptr;
  if (!Skill->startsAtMuzzle || !currentPhaseObject_ || comesFromProjectile) return;
  const bool canSlideIn =
      currentPhaseObject_ == beforeLaunchPhase.Get() || FindSkillFunctionInCurrentPhase<SkillFunction_Move>();
  if (!canSlideIn) return;
  const Vec2 offset = Skill->MuzzlePosition - currentPhaseObject_->WorldPosition();
  if (offset.SquaredLength() > maxDistance * maxDistance) return;
  if (!appearance_) appearance_ = &Appearance::GetOrAdd(Owner());
  appearance_->SlideInFrom(offset);
}

Routine SkillFunction_Copy::BeginFirstPhaseAfter(float seconds) {
  co_await Seconds(seconds);
  BeginPhase(firstPhase.Get());
}

void SkillFunction_Copy::Clear() {
  hasEnded_ = true;
  for (const Phase& phase : phases_)
    for (SkillFunction* skillFunction : phase.skillFunctions) skillFunction->Clear();
}

// ---- the end ----

void SkillFunction_Copy::CopyReturn(ProjectileEnd endMode) {
  if (std::exchange(hasEnded_, true)) return;
  isDisappearing_ = endMode == ProjectileEnd::FliesOn || (endMode == ProjectileEnd::Fades && IsVisible());
  if (isDisappearing_) {
    for (const Phase& phase : phases_)
      for (SkillFunction* skillFunction : phase.skillFunctions) skillFunction->OnEnded();
    Start(Disappear(endMode));
  } else {
    Deactivate();
  }
  spawner_->OnProjectileEnded();
}

// Returns whether the player can still see a part of this projectile. Ignores visuals that are tiny or nearly
// transparent.
bool SkillFunction_Copy::IsVisible() const {
  constexpr float minAlpha = 0.1f, minScale = 0.1f;
  return std::ranges::any_of(visuals_, [](const Visual* visual) {
    if (!visual->Owner().IsShown() || float(visual->tint.a) < 255 * minAlpha) return false;
    const Matrix& matrix = visual->Owner().WorldMatrix();
    return std::min(matrix.TransformVector({1, 0}).Length(), matrix.TransformVector({0, 1}).Length()) > minScale;
  });
}

bool SkillFunction_Copy::HasMovingObjectNearScreen() const {
  const Phase* phase = FindPhase(currentPhaseObject_);
  if (!phase) return false;
  const Rect visibleArea = InGameStage::Instance()->Camera->stageCamera->VisibleArea();
  return std::ranges::any_of(phase->skillFunctions, [&](const SkillFunction* skillFunction) {
    if (!dynamic_cast<const SkillFunction_Move*>(skillFunction)) return false;
    const Collider* collider = skillFunction->Owner().Get<Collider>();
    Vec2 margin{0.4f, 0.4f};  // the sprites are larger than the colliders
    if (collider) margin += collider->Bounds().Size() * 0.7f;
    return Rect{visibleArea.min - margin, visibleArea.max + margin}.Contains(skillFunction->Owner().WorldPosition());
  });
}

Routine SkillFunction_Copy::Disappear(ProjectileEnd endMode) {
  constexpr float fadeTime = 0.2f, checkInterval = 0.05f;
  if (endMode == ProjectileEnd::FliesOn && HasMovingObjectNearScreen()) {
    constexpr int maxChecks = 80;
    for (int i = 0; i < maxChecks && HasMovingObjectNearScreen(); ++i) co_await Seconds(checkInterval);
  } else {
    if (!appearance_) appearance_ = &Appearance::GetOrAdd(Owner());
    for (float remaining = fadeTime; remaining > 0; remaining -= GetWorld().time.frameSeconds) {
      appearance_->alpha = remaining / fadeTime;
      co_await NextFrame();
    }
  }
  Deactivate();
  const bool hasCastEnded = Skill->State == SkillState::None;
  if (hasCastEnded) Skill->Return();  // returns the skill to its pool if no other projectile is visible
}

void SkillFunction_Copy::Deactivate() {
  isDisappearing_ = false;
  Owner().SetActive(false);
  Owner().SetPosition({});
}

// ---- phases ----

const SkillFunction_Copy::Phase* SkillFunction_Copy::FindPhase(const Object* object) const {
  const auto found = std::find_if(phases_.begin(), phases_.end(), [&](auto& phase) { return phase.object == object; });
  return found == phases_.end() ? nullptr : &*found;
}

void SkillFunction_Copy::BeginPhase(Object* next) {
  if (!next) return;
  if (currentPhaseObject_ && currentPhaseObject_ != next) {
    next->SetWorldPosition(currentPhaseObject_->WorldPosition());
    currentPhaseObject_->SetActive(false);
  }
  currentPhaseObject_ = next;
  ShowAndExecutePhase(*next);
}

void SkillFunction_Copy::ShowAndExecutePhase(Object& phaseObject) {
  phaseObject.SetActive(false);  // restarts the phase if it is shown already
  phaseObject.SetActive(true);
  if (const Phase* phase = FindPhase(&phaseObject))
    for (SkillFunction* skillFunction : phase->skillFunctions) skillFunction->Execute();
}

void SkillFunction_Copy::SetDirection(Vec2 direction) {
  if (const Phase* phase = FindPhase(currentPhaseObject_))
    for (SkillFunction* skillFunction : phase->skillFunctions) skillFunction->SetDirection(direction);
}

// ---- events ----

void SkillFunction_Copy::OnSkillEvent(const SkillFunction& skillFunction, SkillEvent event, Collider* other,
                                      std::string_view clipEvent) {
  for (ProjectileRule& rule : rules) {
    if (hasEnded_ || !IsPlaying()) return;
    const bool isFromPhase = rule.sourcePhase && skillFunction.Owner().IsSameOrDescendantOf(*rule.sourcePhase);
    const bool isClipEventWanted = rule.clipEventName.empty() || rule.clipEventName == clipEvent;
    if (rule.event != event || !isFromPhase || !isClipEventWanted) continue;
    if (rule.neededEventsColumn) {
      const int neededEventCount = Skill->GetCount(rule.neededEventsColumn) +
                                   Skill->GetRoundedUpgradeValue(UpgradeAbilityType::Skill_ReboundCount);
      if (++rule.matchingEventCount < neededEventCount) continue;
    }
    RunRuleAction(rule, other);
  }
}

static ProjectileEnd GetEndMode(SkillEvent event) {
  if (event == SkillEvent::OutOfCamera) return ProjectileEnd::FliesOn;
  return event == SkillEvent::EnemyEnters || event == SkillEvent::Arrived ? ProjectileEnd::AtOnce
                                                                          : ProjectileEnd::Fades;
}

void SkillFunction_Copy::RunRuleAction(const ProjectileRule& rule, Collider* other) {
  MonsterController* monster = other ? other->Owner().Get<MonsterController>() : nullptr;
  SkillFunction_OnHit* hitFunction = rule.actionObject ? rule.actionObject->Get<SkillFunction_OnHit>() : nullptr;
  const auto fail = [this] { Skill->Fail("hits with something that can't"); };
  switch (rule.action) {
    case ProjectileAction::Return:
      for (const Phase& phase : phases_) FinishPendingHits(phase);
      return CopyReturn(GetEndMode(rule.event));
    case ProjectileAction::BeginPhase: return BeginPhase(rule.actionObject.Get());
    case ProjectileAction::Show:
      if (!rule.actionObject) return;
      if (const Phase* phase = FindPhase(rule.actionObject.Get())) FinishPendingHits(*phase);
      if (hasEnded_) return;  // the pending hit was the last one
      if (currentPhaseObject_ && rule.actionObject.Get() != currentPhaseObject_)
        rule.actionObject->SetWorldPosition(currentPhaseObject_->WorldPosition());
      return ShowAndExecutePhase(*rule.actionObject);
    case ProjectileAction::Hide: return rule.actionObject ? rule.actionObject->SetActive(false) : void();
    case ProjectileAction::Hit: return hitFunction ? void(hitFunction->OnHit(monster)) : fail();
    case ProjectileAction::HitTarget: return hitFunction ? void(hitFunction->OnHit(Skill->TargetUnit.Get())) : fail();
    case ProjectileAction::Collide: return hitFunction ? OnCollision(monster, *hitFunction) : fail();
    case ProjectileAction::AddToHitList:
      return !hitFunction ? fail() : monster ? hitFunction->AddHitList(*monster) : void();
    case ProjectileAction::RemoveFromHitList:
      return !hitFunction ? fail() : monster ? hitFunction->RemoveHitList(*monster) : void();
  }
}

void SkillFunction_Copy::FinishPendingHits(const Phase& phase) {
  for (SkillFunction* skillFunction : phase.skillFunctions) skillFunction->FinishPendingHit();
}

void SkillFunction_Copy::OnCollision(MonsterController* monster, SkillFunction_OnHit& hitFunction) {
  --remainingHits_;
  if (canExplode_ && remainingHits_ < 1) return BeginPhase(explosionPhase.Get());
  const bool isLastHit = remainingHits_ < 1 && !penetratesEndlessly;
  const bool hasHitMonster = hitFunction.OnHit(monster);
  if (const float damageReductionPercent = Skill->GetValue(penetrationDamageLossColumn); damageReductionPercent > 0)
    hitFunction.PenerateReduceRatio += damageReductionPercent * (100 - hitFunction.PenerateReduceRatio) / 100;
  if (hasHitMonster) ++hitCount_;
  if (isLastHit && hasHitMonster) ReturnAfterLastHit();
}
