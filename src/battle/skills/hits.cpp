#include "battle/skills/hits.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/debuffs.h"
#include "battle/actors/monster.h"
#include "battle/board/passives.h"
#include "media/effect_manager.h"
#include "media/sound_manager.h"

COMPONENT(SkillFunction_OnHit)
COMPONENT(SkillFunction_OnHit_Repeat)

namespace {
// Which upgrades make a debuff last longer and weigh more. What ticks gets more ticks; its strength grows in percent.
struct DebuffUpgrade {
  DebuffType debuff;
  UpgradeAbilityType duration;
  bool ticks = false;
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

const DebuffUpgrade* UpgradeOf(DebuffType debuff) {
  const auto found =
      std::find_if(std::begin(upgrades), std::end(upgrades), [&](auto& row) { return row.debuff == debuff; });
  return found == std::end(upgrades) ? nullptr : found;
}

template <class List>
bool Has(const List& list, const MonsterController& monster) {
  return std::find(list.begin(), list.end(), &monster) != list.end();
}
}  // namespace

void SkillFunction_OnHit::Execute() {
  PenerateReduceRatio = 0;
  debuffTime_ = Skill->Value(debuffTimeIndex);
  debuffCount_ = Skill->Count(debuffCountIndex);
  const DebuffUpgrade* upgrade = UpgradeOf(hitDebuffType);
  if (!upgrade) return;
  if (upgrade->ticks)
    debuffCount_ += Skill->GetBonusCount(upgrade->duration);
  else
    debuffTime_ += Skill->Upgrade(upgrade->duration);
}

// Who is stunned is stunned, and not more or less so.
ColumnUse SkillFunction_OnHit::UseOf(std::string_view indexField) const {
  const DebuffUpgrade* upgrade = UpgradeOf(hitDebuffType);
  const bool isStrong = upgrade && upgrade->value != None;
  const bool isUnread = indexField == "debuffValueIndex"
                            ? !isStrong
                            : indexField.starts_with("debuff") && hitDebuffType == DebuffType::None;
  return isUnread ? ColumnUse::Unread : ColumnUse::Needed;
}

void SkillFunction_OnHit::Clear() {
  inside_.clear();
  debuffed_.clear();
}

bool SkillFunction_OnHit::OnHit(MonsterController* monster) {
  const InGameSkillController& skills = *InGameStage::Instance()->Skill;
  const bool critical = skills.GetCriticalChance(Skill->Upgrade(Skill_CriticalRatio));
  if (!monster || !monster->IsLive()) {
    if (!instantDeathHPRatioIndex) OnHitEffect(10, 100, 1, monster ? monster->Feet() : Owner().WorldPosition());
    return false;
  }
  const float base = Skill->SkillDataInfo.Damage + (monster->IsBoss ? Skill->SkillDataInfo.BossAddDamage : 0);
  float damage = base * Skill->Value(damageIndex) / 100 * std::max(0.f, 100 - PenerateReduceRatio) / 100;
  if (critical && damage > 0) damage *= skills.GetCriticalDamage(Skill->Upgrade(Skill_CriticalDamage)) * 0.01f;
  const Vec2 place = monster->GetClosetPosition(Owner().WorldPosition());
  if (damage > 0) monster->HP->TakeDamage(Skill->Caster, damage, critical);
  const bool isGold = monster->MonsterType == MonsterType::Event_GoldenGoblin;
  OnHitEffect(isGold ? 1 : damage, monster->HP->MaxHP, monster->EffectScale() * (monster->IsBoss ? 2 : 1), place);
  if (hitDebuffType != DebuffType::None) OnHitDebuff(*monster, debuffCount_, DebuffValue(base));
  SoundManager::ActiveSound(hitSoundType);

  const float threshold = instantDeathHPRatioIndex
                              ? Skill->Value(instantDeathHPRatioIndex) + Skill->Upgrade(Skill_Upgrade_InstantDeath)
                              : 0;
  if (threshold > 0 && monster->HP->HPRatio() <= threshold * 0.01f && monster->HP->CurHP > 0 && !monster->IsBoss &&
      !isGold)
    monster->HP->TakeDamage(Skill->Caster, monster->HP->CurHP + 1, false, true);
  return true;
}

// What ticks takes a share of the hero's damage; armour, speed and aim are lost in percent.
float SkillFunction_OnHit::DebuffValue(float base) const {
  const DebuffUpgrade* upgrade = UpgradeOf(hitDebuffType);
  if (debuffValueIndex < 1 || !upgrade) return 0;
  const float value = Skill->Value(debuffValueIndex), more = Skill->Upgrade(upgrade->value);
  return upgrade->ticks ? base * value / 100 * (1 + more / 100) : value + more;
}

void SkillFunction_OnHit::OnHitDebuff(MonsterController& monster, int count, float value) {
  if (onceDebuff) {
    if (Has(debuffed_, monster)) return;
    debuffed_.push_back(monster);
  }
  monster.Buff->RegistDebuff(hitDebuffType, Skill->Caster, count, value, debuffTime_);
}

// A hit that takes all health is shown as large as its monster, a scratch at half the size.
void SkillFunction_OnHit::OnHitEffect(float damage, float maxHP, float scale, Vec2 place) {
  if (!InGameSkillManager::Instance()->TryAddSpark()) return;  // nobody could tell it from the others
  Effect* effect = EffectManager::Generate(hitEffectType, place);
  if (!effect) return;
  const float share = maxHP > 0 ? std::pow(std::clamp(damage / maxHP, 0.f, 1.f), 0.9f) : 1;
  effect->Owner().SetScale(0.5f + std::max(0.f, std::min(scale, 1.f) - 0.5f) * share);
  // An ordinary hit has a look for each element: the child of that name.
  if (hitEffectType == EffectType::HitEffect_NormalHit)
    for (Object* look : effect->Owner().Children()) look->SetActive(look->Name() == Name(Skill->Caster.type));
}

void SkillFunction_OnHit::AddHitList(MonsterController& monster) {
  if (Has(inside_, monster)) return;
  inside_.push_back(monster);
  OnHit(&monster);
}

void SkillFunction_OnHit::RemoveHitList(MonsterController& monster) {
  std::erase(inside_, Handle<MonsterController>(monster));
}

// ---- again and again ----

void SkillFunction_OnHit_Repeat::Execute() {
  SkillFunction_OnHit::Execute();
  active_ = true;
  hasStepped_ = false;
  isEndless_ = !countIndex && !durationIndex;
  wait_ = Skill->Value(startWaitIndex);
  interval_ = Skill->Value(intervalIndex);
  if (interval_ <= 0) return Skill->Fail("has no time between two hits");
  left_ = durationIndex ? int(Skill->Value(durationIndex) / interval_ + 1e-4f) : Skill->Count(countIndex);
}

void SkillFunction_OnHit_Repeat::Clear() {
  active_ = false;
  for (const AppliedDebuff& laid : appliedDebuffs_)
    if (laid.monster) laid.monster->Buff->DeregistDebuff(laid.debuff);
  appliedDebuffs_.clear();
  SkillFunction_OnHit::Clear();
}

void SkillFunction_OnHit_Repeat::Frame(float seconds) {
  if (!active_ || !hasStepped_ || !IsPlaying() || interval_ <= 0) return;
  wait_ -= seconds;
  while (wait_ <= 0 && active_ && IsPlaying()) {
    if (!isEndless_ && left_-- < 1) {
      active_ = false;
      return Notify(SkillNews::End);
    }
    wait_ += interval_;
    if (durationIndex && left_ == 0) wait_ += 0.25f;
    pendingHits_ = inside_;  // somebody's fall may change the list
    for (size_t i = 0; i < pendingHits_.size() && IsPlaying(); ++i)
      if (pendingHits_[i]) OnHit(pendingHits_[i].Get());
  }
}

void SkillFunction_OnHit_Repeat::AddHitList(MonsterController& monster) {
  if (!Has(inside_, monster)) inside_.push_back(monster);
}

void SkillFunction_OnHit_Repeat::RemoveHitList(MonsterController& monster) {
  SkillFunction_OnHit::RemoveHitList(monster);
  RemoveAppliedDebuff(monster);
}

void SkillFunction_OnHit_Repeat::RemoveAppliedDebuff(const MonsterController& monster) {
  const auto own = std::find_if(appliedDebuffs_.begin(), appliedDebuffs_.end(),
                                [&](auto& laid) { return laid.monster == &monster; });
  if (own == appliedDebuffs_.end()) return;
  const uint32_t debuff = own->debuff;
  appliedDebuffs_.erase(own);
  monster.Buff->DeregistDebuff(debuff);
}

// Each hit lays it anew, so that it is there once. It has to end before the next: a poison that never did wouldn't
// hurt.
void SkillFunction_OnHit_Repeat::OnHitDebuff(MonsterController& monster, int count, float value) {
  const float time = debuffTime_ > wait_ ? debuffTime_ - wait_ : debuffTime_;
  const uint32_t debuff = monster.Buff->RegistDebuff(hitDebuffType, Skill->Caster, count, value, time);
  if (!debuff) return;
  RemoveAppliedDebuff(monster);
  appliedDebuffs_.push_back({monster, debuff});
}
