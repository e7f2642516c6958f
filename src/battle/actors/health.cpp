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
  if (secondsSinceFlash_ != readyToFlash) SetFlash(0);
  secondsSinceFlash_ = readyToFlash;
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

// Makes the object flash after a hit. Does nothing if the previous flash was only a moment ago.
void HPController::ActiveFlashEffect() {
  const bool isFlashOnCooldown = secondsSinceFlash_ != readyToFlash;
  if (isFlashOnCooldown) return;
  secondsSinceFlash_ = 0;
  SetFlash(flashAnimationCurve.GetValue(0));
}

void HPController::OnUpdate(float seconds) {
  if (secondsSinceFlash_ == readyToFlash) return;
  // More than three flashes a second can cause seizures. So flashes don't get shorter and more frequent in a battle
  // that is faster than normal.
  secondsSinceFlash_ += std::min(seconds, GetWorld().time.realFrameSeconds);
  constexpr float minProgressBeforeNextFlash = 4;  // the flash ends at 1, but the next flash must wait until 4
  const float flashProgress =
      flashAnimationTime > 0 ? secondsSinceFlash_ / flashAnimationTime : minProgressBeforeNextFlash;
  SetFlash(flashProgress < 1 ? std::clamp(flashAnimationCurve.GetValue(flashProgress), 0.f, 1.f) : 0);
  if (flashProgress >= minProgressBeforeNextFlash) secondsSinceFlash_ = readyToFlash;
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
  if (!instantDeath) damage = GetDamageAfterDefense(damage);
  InGameStage& stage = *InGameStage::Instance();
  if (source.hero != CharacterType::None)
    stage.Board->AddCharacterDamageMeter(source.hero, source.heroStep, std::min(CurHP, damage));
  const Vec2 textPosition = monster_->GetRandomPointInBody();
  HPController::TakeDamage(source, damage, critical, instantDeath);
  if (monster_->IsBoss) stage.Delegate->BossInfoChange.Execute();
  ShowDamage(source, textPosition, damage, critical, instantDeath);
}

float HPController_Monster::GetDamageAfterDefense(float damage) const {
  float defensePercent = monster_->Data().Defense;
  if (defensePercent > 0) defensePercent -= monster_->Buff->GetDebuffValue(DebuffType::ArmorReduction_Percent);
  if (defensePercent > 0) damage = std::max(1.f, std::max(0.f, 100 - defensePercent) / 100 * damage);
  return std::nearbyint(damage * 100) / 100;  // not by int, because damage in late stages is too large for an int
}

// Sets the colour of the monster's flash. Shows the damage as a number if not too many numbers are visible.
void HPController_Monster::ShowDamage(const DamageSource& source, Vec2 textPosition, float damage, bool critical,
                                      bool instantDeath) {
  if (HasJustFlashed()) monster_->State->SetFlashColor(InGameSkillManager::Instance()->GetHitColor(source.damageType));
  const bool isImportant = critical || CurHP <= 0;
  if (source.damageType == DamageType::None || Effect_DamageText::HasTooManyNumbers(GetWorld(), isImportant)) return;
  EffectManager::Generate<Effect_DamageText>(EffectType::DamageText, textPosition, damage, source.damageType, critical,
                                             instantDeath);
}

void HPController_Monster::Dead() {
  HPController::Dead();
  monster_->State->SetState(UnitState::Dead);
}

void HPController_Monster::SetFlash(float strength) { monster_->State->SetFlashEffectAmount(strength); }
