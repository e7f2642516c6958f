/*
 * Manages the wall that the heroes defend: its health and shield, the monsters that attack it and
 * the way its damage is shown. Changes of the health go through HPController_Wall, which then
 * calls UpdateHealthDisplay to move the rampart clip and inform the listeners of HpInfoChange.
 * When the health is used up, the battle either pauses for a revive offer or ends in defeat.
 * InGameWallController receives the player's answer and switches ActiveState, without which the
 * wall takes no damage and doesn't regenerate.
 */
#include "battle/stage/wall.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/monster.h"
#include "battle/board/player_skills.h"
#include "battle/stage/display_values.h"
#include "engine/base/log.h"
#include "engine/view/clip.h"
#include "engine/view/visual.h"
#include "engine/world/overlap.h"
#include "foundation/values/game_random.h"
#include "media/effect_manager.h"
#include "playerdata/owned/relic_manager.h"

COMPONENT(InGameWallController)
COMPONENT(HPController_Wall)

// ---- the health of the wall ----

void HPController_Wall::Initialize(float baseHP) {
  const InGameStage& stage = *InGameStage::Instance();
  // The chance to miss becomes a ratio here, so 5 percent is stored as 0.05. The regeneration
  // remains a percentage, because OnUpdate divides it by 100.
  missRatio_ = RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Wall_Miss) / 100;
  relicRegenerationPercent_ = RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Wall_Regeneration);
  // The bonuses are added, not multiplied. A skill factor of 1.2 and a relic bonus of 10 percent
  // give 1.3, so a base of 100 becomes 130.
  const float healthFactor =
      stage.Skill->GetMaxHP() + RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Wall_HP) / 100;
  HPController::Initialize(std::round(baseHP * healthFactor));
  // Needs the final MaxHP, so it must follow HPController::Initialize. With 130 health, a shield
  // of 20 percent has 26 points.
  ShieldHP = MaxHP * RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Wall_Shield) / 100;
  stage.Delegate->HpInfoChange.Initialize([this](auto& signal) { signal.Emit(CurHP, MaxHP, ShieldHP); });
  constexpr float fullHealthRatio = 1;
  stage.Wall->SetWall(fullHealthRatio);
  skillSubscription_ =
      stage.Delegate->SkillInfoChange.Listen([this](auto skill, int level) { OnChangeSkill(skill, level); });
}

void HPController_Wall::UpdateHealthDisplay() {
  const InGameStage& stage = *InGameStage::Instance();
  stage.Wall->SetWall(HPRatio());
  stage.Delegate->HpInfoChange.Execute();
}

void HPController_Wall::Clear() {
  HPController::Clear();
  // Without this, skills that change after the battle would still heal this wall.
  skillSubscription_.End();
  skillRegenerationPercent_ = relicRegenerationPercent_ = 0;
}

void HPController_Wall::TakeDamage(const DamageSource& source, float damage, bool critical, bool instantDeath) {
  if (!ActiveState) return;
  // A miss avoids the whole hit, even one with instantDeath.
  const bool hasMissed = missRatio_ > 0 && GetRandom().Float() < missRatio_;
  if (hasMissed) return;
  HPController::TakeDamage(source, damage, critical, instantDeath);
  UpdateHealthDisplay();
  if (CurHP > 0) return;
  InGameStage& stage = *InGameStage::Instance();
  Log("End Game");
  // Somebody must be listening to the offer. Otherwise nobody would answer it, and the battle
  // would stay paused.
  const bool canOfferRevive = stage.Skill->RemainReviveCount >= 1 && stage.Events.reviveOffered.HasListeners();
  if (!canOfferRevive) return stage.SetStageFail();
  // The pause must come before the offer. A listener may answer at once, and Revive then calls
  // ResumeAfterPlayerReacted, which has to match a pause that was already counted.
  stage.PauseUntilPlayerReacts();
  stage.Events.reviveOffered.Emit();
}

void HPController_Wall::OnDamage(float damage) {
  // The shield absorbs damage first. A hit of 40 on a shield of 26 empties the shield and takes 14
  // from the health. A hit of 10 leaves the health unchanged.
  const float shieldDamage = std::min(ShieldHP, damage);
  ShieldHP -= shieldDamage;
  HPController::OnDamage(damage - shieldDamage);
}

void HPController_Wall::AddHP(float hp) {
  CurHP = std::min(CurHP + hp, MaxHP);
  UpdateHealthDisplay();
  EffectManager::Generate(EffectType::InGameEffect_Recovery, Owner().WorldPosition());
}

void HPController_Wall::SetFlash(float strength) { InGameStage::Instance()->Wall->Flash(strength); }

// Regeneration is stored and replaces the earlier value, while recovery heals once, at the moment
// the skill changes. The level isn't needed, because the skill controller already returns the
// present value.
void HPController_Wall::OnChangeSkill(PassiveSkillType skill, int) {
  const float percent = InGameStage::Instance()->Skill->GetPassiveSkillValue(skill);
  if (skill == PassiveSkillType::Passive_HPRegenerationUp) skillRegenerationPercent_ = percent;
  if (skill == PassiveSkillType::Passive_HPRecovery) AddHP(MaxHP * percent / 100);
}

void HPController_Wall::OnUpdate(float seconds) {
  HPController::OnUpdate(seconds);
  const float percentPerSecond = skillRegenerationPercent_ + relicRegenerationPercent_;
  InGameStage& stage = *InGameStage::Instance();
  // The wall heals only while the battle runs. A wall without health that waits for a revive must
  // not recover by itself.
  if (stage.State != InGameState::Play || !ActiveState || CurHP >= MaxHP || percentPerSecond <= 0) return;
  // With 130 health and 3 percent per second, the wall gains 3.9 points per second. The shield
  // doesn't regenerate.
  CurHP = std::min(MaxHP, CurHP + MaxHP * percentPerSecond / 100 * seconds);
  UpdateHealthDisplay();
}

// ---- the wall ----

void InGameWallController::Initialize() {
  // The clip must be found before hp_->Initialize, because that calls SetWall to show the wall
  // undamaged. A stage may have no rampart, and then the wall works without these visuals.
  rampartClip_ = Stage().Owner().Find<ClipPlayer>("Rampart");
  if (rampartClip_) wallVisuals_ = rampartClip_->Owner().GetAllInTree<Visual>(includeHidden);
  hp_ = Owner().Get<HPController_Wall>();
  constexpr float baseHP = 100;
  hp_->Initialize(baseHP);
  hp_->ActiveState = true;
  Collider& front = *Owner().Get<Collider>();
  Listen(front.entered, [this](Collider& other) {
    MonsterController* monster = other.Owner().Get<MonsterController>();
    // A monster that is already in the list must not be put into the attack state again.
    const bool isAttacking = std::find(attackers_.begin(), attackers_.end(), monster) != attackers_.end();
    if (!monster || isAttacking) return;
    attackers_.push_back(monster);
    monster->State->SetState(UnitState::Attack);
  });
  Listen(front.exited, [this](Collider& other) { std::erase(attackers_, other.Owner().Get<MonsterController>()); });
}

float InGameWallController::GetFrontY() const { return Owner().Get<Collider>()->Bounds().max.y; }

void InGameWallController::Clear() {
  hp_->Clear();
  attackers_.clear();
}

void InGameWallController::SetGameState(InGameState newState) {
  // Hits that arrive after the end of the battle can then no longer cause a defeat or another
  // revive offer.
  if (newState == InGameState::GameEnd) hp_->ActiveState = false;
}

bool InGameWallController::IsReviveOffered() const { return !hp_->ActiveState && hp_->CurHP <= 0 && !Stage().IsOver; }

void InGameWallController::Revive() {
  // Lets the wall take damage again. The call below matches the one pause from TakeDamage.
  hp_->ActiveState = true;
  Stage().ResumeAfterPlayerReacted();
}

void InGameWallController::DeclineRevive() {
  // An answer that comes after a revive or after the end of the battle has no effect.
  if (IsReviveOffered()) Stage().SetStageFail();
}

void InGameWallController::SetAllMonseterKnockback() {
  // With an empty list, a monster that touches the front again counts as a new attacker and is set
  // to attack.
  attackers_.clear();
  EffectManager::Generate(EffectType::InGameEffect_Knockback, hp_->Owner().WorldPosition());
}

// ---- visuals ----

void InGameWallController::SetWall(float healthRatio) {
  // The clip runs from the intact to the destroyed wall, so a quarter of the health jumps to 0.75.
  if (rampartClip_) rampartClip_->JumpTo(1 - healthRatio);
}

void InGameWallController::Flash(float strength) {
  for (Visual* visual : wallVisuals_) visual->flash = strength * flash;
}
