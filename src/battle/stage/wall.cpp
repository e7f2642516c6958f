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

// ---- its health ----

void HPController_Wall::Initialize(float baseHP) {
  const InGameStage& stage = *InGameStage::Instance();
  missRatio_ = RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Wall_Miss) / 100;
  recoveryRelicRatio_ = RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Wall_Regeneration);
  HPController::Initialize(std::round(  // rounded as in the talents' display
      baseHP * (stage.Skill->GetMaxHP() + RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Wall_HP) / 100)));
  ShieldHP = MaxHP * RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Wall_Shield) / 100;
  stage.Delegate->HpInfoChange.Initialize([this](auto& signal) { signal.Emit(CurHP, MaxHP, ShieldHP); });
  stage.Wall->SetWall(1);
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
  skillSubscription_.End();
  recoveryRatio_ = recoveryRelicRatio_ = 0;
}

void HPController_Wall::TakeDamage(const DamageSource& source, float damage, bool critical, bool instantDeath) {
  if (!ActiveState || (missRatio_ > 0 && GetRandom().Float() < missRatio_)) return;
  HPController::TakeDamage(source, damage, critical, instantDeath);
  UpdateHealthDisplay();
  if (CurHP > 0) return;
  InGameStage& stage = *InGameStage::Instance();
  Log("End Game");
  if (stage.Skill->RemainReviveCount < 1 || !stage.Events.reviveOffered.HasListeners()) return stage.SetStageFail();
  stage.BeginChoice();
  stage.Events.reviveOffered.Emit();
}

void HPController_Wall::OnDamage(float damage) {
  const float shieldDamage = std::min(ShieldHP, damage);
  ShieldHP -= shieldDamage;
  HPController::OnDamage(damage - shieldDamage);
}

void HPController_Wall::AddHP(float hp) {
  CurHP = std::min(CurHP + hp, MaxHP);
  UpdateHealthDisplay();
  EffectManager::Generate(EffectType::InGameEffect_Recovery, Owner().WorldPosition());
}

void HPController_Wall::SetFlash(float amount) { InGameStage::Instance()->Wall->Flash(amount); }

void HPController_Wall::OnChangeSkill(PassiveSkillType skill, int) {
  const float value = InGameStage::Instance()->Skill->GetPassiveSkillValue(skill);
  if (skill == PassiveSkillType::Passive_HPRegenerationUp) recoveryRatio_ = value;
  if (skill == PassiveSkillType::Passive_HPRecovery) AddHP(MaxHP * value / 100);
}

void HPController_Wall::Frame(float seconds) {
  HPController::Frame(seconds);
  const float ratio = recoveryRatio_ + recoveryRelicRatio_;
  InGameStage& stage = *InGameStage::Instance();
  if (stage.State != InGameState::Play || !ActiveState || CurHP >= MaxHP || ratio <= 0) return;
  CurHP = std::min(MaxHP, CurHP + MaxHP * ratio / 100 * seconds);
  UpdateHealthDisplay();
}

// ---- the wall ----

void InGameWallController::Initialize() {
  rampartClip_ = Stage().Owner().Find<ClipPlayer>("Rampart");
  if (rampartClip_) wallVisuals_ = rampartClip_->Owner().GetAllInTree<Visual>(true);
  hp_ = Owner().Get<HPController_Wall>();
  hp_->Initialize(100);
  hp_->ActiveState = true;
  Collider& front = *Owner().Get<Collider>();
  Listen(front.entered, [this](Collider& other) {
    MonsterController* monster = other.Owner().Get<MonsterController>();
    if (!monster || std::find(attackers_.begin(), attackers_.end(), monster) != attackers_.end()) return;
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

void InGameWallController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) hp_->ActiveState = false;
}

bool InGameWallController::IsReviveOffered() const { return !hp_->ActiveState && hp_->CurHP <= 0 && !Stage().IsOver; }

void InGameWallController::Revive() {
  hp_->ActiveState = true;
  Stage().EndChoice();
}

// Ends the battle without calling EndChoice: an ended battle doesn't continue, and a listener may already have closed
// it.
void InGameWallController::DeclineRevive() {
  if (IsReviveOffered()) Stage().SetStageFail();
}

void InGameWallController::SetAllMonseterKnockback() {
  attackers_.clear();
  EffectManager::Generate(EffectType::InGameEffect_Knockback, hp_->Owner().WorldPosition());
}

// ---- looks ----

void InGameWallController::SetWall(float health) {
  if (rampartClip_) rampartClip_->JumpTo(1 - health);
}

void InGameWallController::Flash(float amount) {
  for (Visual* visual : wallVisuals_) visual->flash = amount * flash;
}
