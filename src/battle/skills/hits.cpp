#include "battle/skills/hits.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/debuffs.h"
#include "battle/actors/monster.h"
#include "battle/board/player_skills.h"
#include "media/effect_manager.h"
#include "media/sound_manager.h"

COMPONENT(SkillFunction_OnHit)
COMPONENT(SkillFunction_OnHit_Repeat)

namespace {
// The upgrades that make a debuff longer and stronger. A debuff with `hasTicks` gets more ticks, and its damage grows
// in percent; the others get more seconds, and the upgrade is added to their value.
struct DebuffUpgrade {
  DebuffType debuff;
  UpgradeAbilityType duration;
  bool hasTicks = false;
  UpgradeAbilityType value = UpgradeAbilityType::None;
};
using enum UpgradeAbilityType;
constexpr DebuffUpgrade upgrades[] = {
    {DebuffType::ArmorReduction_Percent, Dot_Duration_ArmorReduce, false, Dot_Value_ArmorReduce},
    {DebuffType::MoveSpeedReduction_Percent, Dot_Duration_SpeedReduce, false, Dot_Value_SpeedReduce},
    {DebuffType::Stun, Dot_Duration_Stun},
    {DebuffType::Freeze, Dot_Duration_Freeze},
    {DebuffType::Burn, Dot_Duration_Fire, true, Dot_Value_Fire},
    {DebuffType::ElectricShock, Dot_Duration_Electric, true, Dot_Value_Electric},
    {DebuffType::Poison, Dot_Duration_Poison, true, Dot_Value_Poison},
    {DebuffType::Charm, Dot_Duration_Charm},
    {DebuffType::Miss, Dot_Duration_Miss, false, Dot_Value_Miss},
    {DebuffType::Vine, Dot_Duration_Vine}};

const DebuffUpgrade* FindUpgrade(DebuffType debuff) {
  const auto found =
      std::find_if(std::begin(upgrades), std::end(upgrades), [&](auto& row) { return row.debuff == debuff; });
  return found == std::end(upgrades) ? nullptr : found;
}

template <class List>
bool Contains(const List& list, const MonsterController& monster) {
  return std::find(list.begin(), list.end(), &monster) != list.end();
}
}  // namespace

void SkillFunction_OnHit::Execute() {
  PenerateReduceRatio = 0;
  debuffTime_ = Skill->GetValue(debuffTimeIndex);
  debuffCount_ = Skill->GetCount(debuffCountIndex);
  const DebuffUpgrade* upgrade = FindUpgrade(hitDebuffType);
  if (!upgrade) return;
  if (upgrade->hasTicks)
    debuffCount_ += Skill->GetBonusCount(upgrade->duration);
  else
    debuffTime_ += Skill->GetUpgrade(upgrade->duration);
}

// A debuff without a strength, such as Stun, doesn't read the column of `debuffValueIndex`.
ColumnUse SkillFunction_OnHit::GetColumnUse(std::string_view indexField) const {
  const DebuffUpgrade* upgrade = FindUpgrade(hitDebuffType);
  const bool hasStrength = upgrade && upgrade->value != None;
  const bool isUnread = indexField == "debuffValueIndex"
                            ? !hasStrength
                            : indexField.starts_with("debuff") && hitDebuffType == DebuffType::None;
  return isUnread ? ColumnUse::Unread : ColumnUse::Needed;
}

void SkillFunction_OnHit::Clear() {
  monstersInside_.clear();
  debuffedMonsters_.clear();
}

bool SkillFunction_OnHit::OnHit(MonsterController* monster) {
  const InGameSkillController& skills = *InGameStage::Instance()->Skill;
  const bool isCritical = skills.GetCriticalChance(Skill->GetUpgrade(Skill_CriticalRatio));
  if (!monster || !monster->IsAlive()) {
    if (!instantDeathHPRatioIndex)
      OnHitEffect(10, 100, 1, monster ? monster->GetFeetPosition() : Owner().WorldPosition());
    return false;
  }
  const float heroDamage = Skill->SkillDataInfo.Damage + (monster->IsBoss ? Skill->SkillDataInfo.BossAddDamage : 0);
  float damage = heroDamage * Skill->GetValue(damageIndex) / 100 * std::max(0.f, 100 - PenerateReduceRatio) / 100;
  if (isCritical && damage > 0) damage *= skills.GetCriticalDamage(Skill->GetUpgrade(Skill_CriticalDamage)) * 0.01f;
  const Vec2 position = monster->GetClosetPosition(Owner().WorldPosition());
  if (damage > 0) monster->HP->TakeDamage(Skill->Caster, damage, isCritical);
  const bool isGoldenGoblin = monster->MonsterType == MonsterType::Event_GoldenGoblin;
  OnHitEffect(isGoldenGoblin ? 1 : damage, monster->HP->MaxHP, monster->EffectScale() * (monster->IsBoss ? 2 : 1),
              position);
  if (hitDebuffType != DebuffType::None) OnHitDebuff(*monster, debuffCount_, GetDebuffValue(heroDamage));
  SoundManager::ActiveSound(hitSoundType);

  const float threshold = instantDeathHPRatioIndex ? Skill->GetValue(instantDeathHPRatioIndex) +
                                                         Skill->GetUpgrade(Skill_Upgrade_InstantDeath)
                                                   : 0;
  if (threshold > 0 && monster->HP->HPRatio() <= threshold * 0.01f && monster->HP->CurHP > 0 && !monster->IsBoss &&
      !isGoldenGoblin)
    monster->HP->TakeDamage(Skill->Caster, monster->HP->CurHP + 1, false, true);
  return true;
}

// Debuffs with ticks do a percentage of the hero's damage; the others reduce defense, speed or accuracy by a
// percentage.
float SkillFunction_OnHit::GetDebuffValue(float damage) const {
  const DebuffUpgrade* upgrade = FindUpgrade(hitDebuffType);
  if (debuffValueIndex < 1 || !upgrade) return 0;
  const float value = Skill->GetValue(debuffValueIndex), bonus = Skill->GetUpgrade(upgrade->value);
  return upgrade->hasTicks ? damage * value / 100 * (1 + bonus / 100) : value + bonus;
}

void SkillFunction_OnHit::OnHitDebuff(MonsterController& monster, int count, float value) {
  if (onceDebuff) {
    if (Contains(debuffedMonsters_, monster)) return;
    debuffedMonsters_.push_back(monster);
  }
  monster.Buff->RegistDebuff(hitDebuffType, Skill->Caster, count, value, debuffTime_);
}

// The effect is as large as the monster if the hit takes all its health, and down to half as large for weaker hits.
void SkillFunction_OnHit::OnHitEffect(float damage, float maxHP, float scale, Vec2 position) {
  // So many effects are visible already that another one wouldn't be noticed.
  if (!InGameSkillManager::Instance()->TryAddSpark()) return;
  Effect* effect = EffectManager::Generate(hitEffectType, position);
  if (!effect) return;
  const float ratio = maxHP > 0 ? std::pow(std::clamp(damage / maxHP, 0.f, 1.f), 0.9f) : 1;
  effect->Owner().SetScale(0.5f + std::max(0.f, std::min(scale, 1.f) - 0.5f) * ratio);
  // The effect of a normal hit has one child for each element, and shows only the child of this element.
  if (hitEffectType == EffectType::HitEffect_NormalHit)
    for (Object* elementEffect : effect->Owner().Children())
      elementEffect->SetActive(elementEffect->Name() == Name(Skill->Caster.type));
}

void SkillFunction_OnHit::AddHitList(MonsterController& monster) {
  if (Contains(monstersInside_, monster)) return;
  monstersInside_.push_back(monster);
  OnHit(&monster);
}

void SkillFunction_OnHit::RemoveHitList(MonsterController& monster) {
  std::erase(monstersInside_, Handle<MonsterController>(monster));
}

// ---- repeated hits ----

void SkillFunction_OnHit_Repeat::Execute() {
  SkillFunction_OnHit::Execute();
  isActive_ = true;
  hasStepped_ = false;
  isEndless_ = !countIndex && !durationIndex;
  timeToNextHit_ = Skill->GetValue(startWaitIndex);
  interval_ = Skill->GetValue(intervalIndex);
  if (interval_ <= 0) return Skill->Fail("has no time between two hits");
  remainingHits_ =
      durationIndex ? int(Skill->GetValue(durationIndex) / interval_ + 1e-4f) : Skill->GetCount(countIndex);
}

void SkillFunction_OnHit_Repeat::Clear() {
  isActive_ = false;
  for (const AppliedDebuff& applied : appliedDebuffs_)
    if (applied.monster) applied.monster->Buff->DeregistDebuff(applied.debuff);
  appliedDebuffs_.clear();
  SkillFunction_OnHit::Clear();
}

void SkillFunction_OnHit_Repeat::Frame(float seconds) {
  if (!isActive_ || !hasStepped_ || !IsPlaying() || interval_ <= 0) return;
  timeToNextHit_ -= seconds;
  while (timeToNextHit_ <= 0 && isActive_ && IsPlaying()) {
    if (!isEndless_ && remainingHits_-- < 1) {
      isActive_ = false;
      return Notify(SkillEvent::End);
    }
    timeToNextHit_ += interval_;
    if (durationIndex && remainingHits_ == 0) timeToNextHit_ += 0.25f;
    pendingHits_ = monstersInside_;  // a copy, because the death of a monster changes the list
    for (size_t i = 0; i < pendingHits_.size() && IsPlaying(); ++i)
      if (pendingHits_[i]) OnHit(pendingHits_[i].Get());
  }
}

void SkillFunction_OnHit_Repeat::AddHitList(MonsterController& monster) {
  if (!Contains(monstersInside_, monster)) monstersInside_.push_back(monster);
}

void SkillFunction_OnHit_Repeat::RemoveHitList(MonsterController& monster) {
  SkillFunction_OnHit::RemoveHitList(monster);
  RemoveAppliedDebuff(monster);
}

void SkillFunction_OnHit_Repeat::RemoveAppliedDebuff(const MonsterController& monster) {
  const auto found = std::find_if(appliedDebuffs_.begin(), appliedDebuffs_.end(),
                                  [&](auto& applied) { return applied.monster == &monster; });
  if (found == appliedDebuffs_.end()) return;
  const uint32_t debuff = found->debuff;
  appliedDebuffs_.erase(found);
  monster.Buff->DeregistDebuff(debuff);
}

// Each hit replaces the debuff of the last one, so that the monster has it only once. The debuff must end before the
// next hit: a poison does its damage when its period ends, and would never do any.
void SkillFunction_OnHit_Repeat::OnHitDebuff(MonsterController& monster, int count, float value) {
  const float time = debuffTime_ > timeToNextHit_ ? debuffTime_ - timeToNextHit_ : debuffTime_;
  const uint32_t debuff = monster.Buff->RegistDebuff(hitDebuffType, Skill->Caster, count, value, time);
  if (!debuff) return;
  RemoveAppliedDebuff(monster);
  appliedDebuffs_.push_back({monster, debuff});
}
