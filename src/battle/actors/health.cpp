#include "battle/actors/health.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/debuffs.h"
#include "battle/actors/monster.h"
#include "battle/board/board.h"
#include "battle/skills/skill.h"
#include "battle/stage/display_values.h"
#include "media/effect_manager.h"

COMPONENT(HPController_Monster)

void HPController::Clear() {
  if (sinceFlash_ >= 0) SetFlash(0);
  sinceFlash_ = -1;
}

void HPController::TakeDamage(const DamageSource&, float damage, bool, bool) {
  if (CurHP <= 0) return;
  OnDamage(damage);
  if (CurHP <= 0) {
    CurHP = 0;
    Dead();
  }
  ActiveFlashEffect();
}

void HPController::OnDamage(float damage) {
  if (ActiveState) CurHP -= damage;
}

// Starts the flash after a hit, unless the last flash was a short time ago. Without this pause, a fast series of hits
// would keep the object white or make it flicker.
void HPController::ActiveFlashEffect() {
  if (sinceFlash_ >= 0) return;
  sinceFlash_ = 0;
  SetFlash(flashAnimationCurve.GetValue(0));
}

void HPController::Frame(float seconds) {
  if (sinceFlash_ < 0) return;
  sinceFlash_ += seconds;
  constexpr float pauseRatio = 4;
  const float ratio = flashAnimationTime > 0 ? sinceFlash_ / flashAnimationTime : pauseRatio;
  SetFlash(ratio < 1 ? std::clamp(flashAnimationCurve.GetValue(ratio), 0.f, 1.f) : 0);
  if (ratio >= pauseRatio) sinceFlash_ = -1;
}

// ---- monsters ----

void HPController_Monster::Initialize(float maxHP) {
  HPController::Initialize(maxHP);
  monster_ = Owner().Get<MonsterController>();
}

void HPController_Monster::Clear() {
  HPController::Clear();
  CurHP = MaxHP;
}

void HPController_Monster::TakeDamage(const DamageSource& source, float damage, bool critical, bool instantDeath) {
  if (!ActiveState || CurHP <= 0) return;
  if (!instantDeath) damage = ReduceByDefense(damage);
  InGameStage& stage = *InGameStage::Instance();
  if (source.hero != CharacterType::None)
    stage.Board->AddCharacterDamageMeter(source.hero, source.step, std::min(CurHP, damage));
  const Vec2 position = monster_->RandomPoint();
  HPController::TakeDamage(source, damage, critical, instantDeath);
  if (monster_->IsBoss) stage.Delegate->BossInfoChange.Execute();
  ShowDamage(source, position, damage, critical, instantDeath);
}

float HPController_Monster::ReduceByDefense(float damage) const {
  float defence = monster_->Data().Defense;
  if (defence > 0) defence -= monster_->Buff->GetDebuffValue(DebuffType::ArmorReduction_Percent);
  if (defence > 0) damage = std::max(1.f, std::max(0.f, 100 - defence) / 100 * damage);
  return std::nearbyint(damage * 100) / 100;  // no conversion to int, because damage in late stages exceeds its range
}

// Shows the damage as a number. Flash and number have the colour of the damage type. While many monsters are hit at the
// same time, only some hits get a number; critical and deadly hits come first.
void HPController_Monster::ShowDamage(const DamageSource& source, Vec2 position, float damage, bool critical,
                                      bool instantDeath) {
  if (HasJustFlashed()) monster_->State->SetFlashColor(InGameSkillManager::Instance()->GetHitColor(source.type));
  if (source.type == DamageType::None || Effect_DamageText::HasTooManyNumbers(GetWorld(), critical || CurHP <= 0))
    return;
  EffectManager::Generate<Effect_DamageText>(EffectType::DamageText, position, damage, source.type, critical,
                                             instantDeath);
}

void HPController_Monster::Dead() {
  HPController::Dead();
  monster_->State->SetState(UnitState::Dead);
}

void HPController_Monster::SetFlash(float amount) { monster_->State->SetFlashEffectAmount(amount); }
