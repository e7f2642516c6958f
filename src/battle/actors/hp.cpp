/*
 * Takes hits off a unit's health and starts its death at zero. A monster's hit first passes its
 * defence and is booked for the hero who dealt it. Then the base method lowers CurHP and may call
 * Dead(), before the boss display and the damage text follow.
 */
#include "battle/actors/hp.h"

#include "battle/actors/debuffs.h"
#include "battle/actors/monster.h"
#include "battle/stage/board.h"
#include "battle/stage/channels.h"
#include "engine/view/visual.h"
#include "foundation/function.h"
#include "services/effect_manager.h"

COMPONENT(HPController_Monster)

void HPController::TakeDamage(const Deed&, float damage, bool, bool) {
  // Keeps Dead() from running again for a unit without health.
  if (CurHP <= 0) return;
  OnDamage(damage);
  if (CurHP > 0) return;
  CurHP = 0;
  Dead();
}

void HPController::OnDamage(float damage) {
  if (ActiveState) CurHP -= damage;
}

// ---- monsters ----

void HPController_Monster::Initialize(float maxHP) {
  HPController::Initialize(maxHP);
  monster_ = Owner().Get<MonsterController>();
}

void HPController_Monster::Clear() {
  CurHP = MaxHP;
  flash_ = 0;
}

void HPController_Monster::TakeDamage(const Deed& deed, float damage, bool critical, bool instantDeath) {
  if (!ActiveState || CurHP <= 0) return;
  if (!instantDeath) {
    float defence = monster_->Data().Defense;
    if (defence > 0) defence -= monster_->Buff->GetDebuffValue(DebuffType::ArmorReduction_Percent);
    // With a defence of 30 and a reduction of 10, 20 remains, so 50 damage becomes 40. From a
    // defence of 100 upwards, 1 damage still gets through.
    if (defence > 0) damage = std::max(1.f, std::max(0.f, 100 - defence) / 100 * damage);
    damage = float(Function::RoundToInt(damage * 100)) / 100;
  }
  InGameStage& stage = *InGameStage::Instance();
  // Must come before the hit lowers CurHP: 40 damage on 5 health counts as 5.
  if (deed.hero != CharacterType::None)
    stage.Board->AddCharacterDamageMeter(deed.hero, deed.step, std::min(CurHP, damage));
  const Vec2 place = monster_->RandomPoint();
  flash_ = 0.1f;
  HPController::TakeDamage(deed, damage, critical, instantDeath);
  if (monster_->IsBoss) stage.Delegate->BossInfoChange.Execute();
  if (deed.type != DamageType::None)
    EffectManager::Generate<Effect_DamageText>(EffectType::DamageText, place, damage, deed.type, critical, instantDeath);
}

void HPController_Monster::Dead() {
  HPController::Dead();
  monster_->State->SetState(UnitState::Dead);
}

void HPController_Monster::Frame(float seconds) {
  if (flash_ <= 0) return;
  flash_ = std::max(0.f, flash_ - seconds);
  if (Visual* look = Owner().Get<Visual>()) look->flash = flash_ * 10;
}
