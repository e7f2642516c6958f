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
using enum UpgradeAbilityType;

template <class List>
bool Contains(const List& list, const MonsterController& monster) {
  return std::find(list.begin(), list.end(), &monster) != list.end();
}
}  // namespace

void SkillFunction_OnHit::Execute() {
  PenerateReduceRatio = 0;
  secondsPerDebuffTick_ = Skill->GetValue(debuffTickTimeColumn);
  debuffTickCount_ = Skill->GetCount(debuffTickCountColumn);
  const DebuffProperties& debuff = GetDebuffProperties(hitDebuffType);
  if (debuff.HasRule(DebuffProperties::DealsDamage))
    debuffTickCount_ += Skill->GetRoundedUpgradeValue(debuff.durationUpgrade);
  else
    secondsPerDebuffTick_ += Skill->GetUpgradeValue(debuff.durationUpgrade);
}

// Debuffs without a strength, such as Stun, don't read the column `debuffStrengthColumn`.
TableColumnUse SkillFunction_OnHit::GetUseOfTableColumn(std::string_view columnMemberName) const {
  const bool isDebuffColumn = columnMemberName.starts_with("debuff"),
             isStrengthColumn = columnMemberName == "debuffStrengthColumn";
  const bool hasDebuff = hitDebuffType != DebuffType::None;
  const bool hasStrength = GetDebuffProperties(hitDebuffType).HasStrength();
  const bool isColumnUnread = (isStrengthColumn && !hasStrength) || (isDebuffColumn && !hasDebuff);
  return isColumnUnread ? TableColumnUse::Unread : TableColumnUse::Needed;
}

void SkillFunction_OnHit::Clear() {
  monstersInHitArea_.clear();
  debuffedMonsters_.clear();
}

bool SkillFunction_OnHit::OnHit(MonsterController* monster) {
  const InGameSkillController& skills = *InGameStage::Instance()->Skill;
  const bool isCritical = skills.GetCriticalChance(Skill->GetUpgradeValue(Skill_CriticalRatio));
  if (!monster || !monster->IsAlive()) {
    constexpr float shownDamage = 10, shownMaxHP = 100;  // without a living monster, the effect is small
    if (instantDeathHPRatioColumn == noColumn)
      OnHitEffect(shownDamage, shownMaxHP, 1, monster ? monster->GetFeetPosition() : Owner().WorldPosition());
    return false;
  }
  const float heroDamage = Skill->SkillDataInfo.Damage + (monster->IsBoss ? Skill->SkillDataInfo.BossAddDamage : 0);
  float damage = heroDamage * Skill->GetValue(damageColumn) / 100 * std::max(0.f, 100 - PenerateReduceRatio) / 100;
  if (isCritical && damage > 0)
    damage *= skills.GetCriticalDamage(Skill->GetUpgradeValue(Skill_CriticalDamage)) * 0.01f;
  const Vec2 position = monster->GetClosetPosition(Owner().WorldPosition());
  if (damage > 0) monster->HP->TakeDamage(Skill->Caster, damage, isCritical);
  const bool isGoldenGoblin = monster->MonsterType == MonsterType::Event_GoldenGoblin;
  OnHitEffect(isGoldenGoblin ? 1 : damage, monster->HP->MaxHP, monster->EffectScale() * (monster->IsBoss ? 2 : 1),
              position);
  if (hitDebuffType != DebuffType::None) OnHitDebuff(*monster, debuffTickCount_, GetDebuffStrength(heroDamage));
  SoundManager::ActiveSound(hitSoundType);

  const float instantDeathPercent =
      instantDeathHPRatioColumn != noColumn
          ? Skill->GetValue(instantDeathHPRatioColumn) + Skill->GetUpgradeValue(Skill_Upgrade_InstantDeath)
          : 0;
  constexpr bool showsCritical = false, isInstantDeath = true;
  const bool canDieAtOnce = monster->HP->CurHP > 0 && !monster->IsBoss && !isGoldenGoblin;
  if (canDieAtOnce && instantDeathPercent > 0 && monster->HP->HPRatio() <= instantDeathPercent * 0.01f)
    monster->HP->TakeDamage(Skill->Caster, monster->HP->CurHP + 1, showsCritical, isInstantDeath);
  return true;
}

// Returns the debuff's damage per tick. If it does no damage, returns by how many percent it weakens the monster.
float SkillFunction_OnHit::GetDebuffStrength(float heroDamage) const {
  const DebuffProperties& debuff = GetDebuffProperties(hitDebuffType);
  if (debuffStrengthColumn == noColumn || !debuff.HasStrength()) return 0;
  const float percent = Skill->GetValue(debuffStrengthColumn),
              bonusPercent = Skill->GetUpgradeValue(debuff.strengthUpgrade);
  return debuff.HasRule(DebuffProperties::DealsDamage) ? heroDamage * percent / 100 * (1 + bonusPercent / 100)
                                                       : percent + bonusPercent;
}

void SkillFunction_OnHit::OnHitDebuff(MonsterController& monster, int tickCount, float debuffStrength) {
  if (debuffsMonsterOnce) {
    if (Contains(debuffedMonsters_, monster)) return;
    debuffedMonsters_.push_back(monster);
  }
  monster.Buff->RegistDebuff(hitDebuffType, Skill->Caster, tickCount, debuffStrength, secondsPerDebuffTick_);
}

// Shows the visual effect of a hit. This effect is larger if the hit does more damage.
void SkillFunction_OnHit::OnHitEffect(float damage, float maxHP, float maxScale, Vec2 position) {
  const bool areTooManyEffects = !InGameSkillManager::Instance()->TryReserveHitEffect();
  if (areTooManyEffects) return;
  Effect* effect = EffectManager::Generate(hitEffectType, position);
  if (!effect) return;
  constexpr float minScale = 0.5f;
  const float damageRatio = maxHP > 0 ? std::pow(std::clamp(damage / maxHP, 0.f, 1.f), 0.9f) : 1;
  effect->Owner().SetScale(minScale + std::max(0.f, std::min(maxScale, 1.f) - minScale) * damageRatio);
  // HitEffect_NormalHit has a child object for each element. Only the child for the hero's element is visible.
  if (hitEffectType == EffectType::HitEffect_NormalHit)
    for (Object* damageTypeEffect : effect->Owner().Children())
      damageTypeEffect->SetActive(damageTypeEffect->Name() == Name(Skill->Caster.damageType));
}

void SkillFunction_OnHit::AddHitList(MonsterController& monster) {
  if (Contains(monstersInHitArea_, monster)) return;
  monstersInHitArea_.push_back(monster);
  OnHit(&monster);
}

void SkillFunction_OnHit::RemoveHitList(MonsterController& monster) {
  std::erase(monstersInHitArea_, Handle<MonsterController>(monster));
}

// ---- repeated hits ----

void SkillFunction_OnHit_Repeat::Execute() {
  SkillFunction_OnHit::Execute();
  isActive_ = true;
  hasCheckedCollisions_ = false;
  isEndless_ = hitCountColumn == noColumn && durationColumn == noColumn;
  secondsToNextHit_ = Skill->GetValue(startWaitColumn);
  interval_ = Skill->GetValue(intervalColumn);
  if (interval_ <= 0) return Skill->Fail("has no time between two hits");
  constexpr float roundingError = 1e-4f;
  remainingHits_ = durationColumn != noColumn ? int(Skill->GetValue(durationColumn) / interval_ + roundingError)
                                              : Skill->GetCount(hitCountColumn);
}

void SkillFunction_OnHit_Repeat::Clear() {
  isActive_ = false;
  for (const AppliedDebuff& applied : appliedDebuffs_)
    if (applied.monster) applied.monster->Buff->DeregistDebuff(applied.debuffNo);
  appliedDebuffs_.clear();
  SkillFunction_OnHit::Clear();
}

void SkillFunction_OnHit_Repeat::OnUpdate(float seconds) {
  if (!isActive_ || !hasCheckedCollisions_ || !IsPlaying() || interval_ <= 0) return;
  secondsToNextHit_ -= seconds;
  while (secondsToNextHit_ <= 0 && isActive_ && IsPlaying()) {
    if (!isEndless_ && remainingHits_-- < 1) {
      isActive_ = false;
      return ReportEvent(SkillEvent::End);
    }
    secondsToNextHit_ += interval_;
    const bool isLastHit = remainingHits_ == 0;
    constexpr float extraSecondsAfterLastHit = 0.25f;
    if (durationColumn != noColumn && isLastHit) secondsToNextHit_ += extraSecondsAfterLastHit;
    monstersToHit_ = monstersInHitArea_;  // a copy, because the death of a monster changes the list
    for (size_t i = 0; i < monstersToHit_.size() && IsPlaying(); ++i)
      if (monstersToHit_[i]) OnHit(monstersToHit_[i].Get());
  }
}

void SkillFunction_OnHit_Repeat::AddHitList(MonsterController& monster) {
  if (!Contains(monstersInHitArea_, monster)) monstersInHitArea_.push_back(monster);
}

void SkillFunction_OnHit_Repeat::RemoveHitList(MonsterController& monster) {
  SkillFunction_OnHit::RemoveHitList(monster);
  RemovePreviousDebuff(monster);
}

void SkillFunction_OnHit_Repeat::RemovePreviousDebuff(const MonsterController& monster) {
  const auto found = std::find_if(appliedDebuffs_.begin(), appliedDebuffs_.end(),
                                  [&](auto& applied) { return applied.monster == &monster; });
  if (found == appliedDebuffs_.end()) return;
  const uint32_t debuffNo = found->debuffNo;
  appliedDebuffs_.erase(found);
  monster.Buff->DeregistDebuff(debuffNo);
}

// Replaces the debuff of the previous hit. The new debuff must end before the next hit replaces it, because poison does
// its damage only at the end.
void SkillFunction_OnHit_Repeat::OnHitDebuff(MonsterController& monster, int tickCount, float debuffStrength) {
  const float shortenedTickSeconds =
      secondsPerDebuffTick_ > secondsToNextHit_ ? secondsPerDebuffTick_ - secondsToNextHit_ : secondsPerDebuffTick_;
  const uint32_t debuffNo =
      monster.Buff->RegistDebuff(hitDebuffType, Skill->Caster, tickCount, debuffStrength, shortenedTickSeconds);
  if (!debuffNo) return;
  RemovePreviousDebuff(monster);
  appliedDebuffs_.push_back({monster, debuffNo});
}
