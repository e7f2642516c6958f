// What happens when a skill hits a monster: damage, an effect, a debuff and a sound. skill.h explains how the damage is
// calculated.
#pragma once

#include <vector>

#include "battle/skills/skill_part.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/sound_type.h"

class SkillFunction_OnHit : public SkillFunction {
 public:
  int damageIndex = 1, debuffTimeIndex = 5, debuffCountIndex = 6, debuffValueIndex = 7;
  // The column with the percentage of health at which a hit kills the monster at once.
  int instantDeathHPRatioIndex = 0;
  bool onceDebuff = false;  // each monster gets the debuff only once in a cast
  EffectType hitEffectType = EffectType::HitEffect_NormalHit;
  DebuffType hitDebuffType = DebuffType::None;
  SoundType hitSoundType = SoundType::None;
  FIELDS(damageIndex, debuffTimeIndex, debuffCountIndex, debuffValueIndex, instantDeathHPRatioIndex, onceDebuff,
         hitEffectType, hitDebuffType, hitSoundType)

  void Execute() override;
  void Clear() override;
  ColumnUse GetColumnUse(std::string_view indexField) const override;
  bool OnHit(MonsterController* monster);  // returns true if a living monster was hit

  // Called when a monster enters or leaves the skill's colliders. A monster in several colliders is hit once, and again
  // only after it has left one of them.
  virtual void AddHitList(MonsterController& monster);
  virtual void RemoveHitList(MonsterController& monster);

  float PenerateReduceRatio = 0;  // the percentage of damage that a projectile has lost by going through monsters

 protected:
  virtual void OnHitDebuff(MonsterController& monster, int count, float value);
  void OnHitEffect(float damage, float maxHP, float scale, Vec2 position);

  std::vector<Handle<MonsterController>> monstersInside_;
  float debuffTime_ = 0;

 private:
  float GetDebuffValue(float damage) const;
  int debuffCount_ = 0;
  std::vector<Handle<MonsterController>> debuffedMonsters_;
};

// Hits all monsters in its area repeatedly: as many times as the column of `countIndex` says, or for the seconds in the
// column of `durationIndex`, or, if both are 0, until its projectile ends. Reports the event End one interval after the
// last hit. A monster that leaves the area loses the debuff.
class SkillFunction_OnHit_Repeat : public SkillFunction_OnHit {
 public:
  int startWaitIndex = 0, intervalIndex = 9;
  int countIndex = 8, durationIndex = 0;
  FIELDS_AFTER(SkillFunction_OnHit, startWaitIndex, intervalIndex, countIndex, durationIndex)

  void Execute() override;
  void Clear() override;
  void AddHitList(MonsterController& monster) override;
  void RemoveHitList(MonsterController& monster) override;

 protected:
  void FixedStep(float) override { hasStepped_ = true; }
  void Frame(float seconds) override;
  void OnHitDebuff(MonsterController& monster, int count, float value) override;

 private:
  struct AppliedDebuff {
    Handle<MonsterController> monster;
    uint32_t debuff;
  };
  void RemoveAppliedDebuff(const MonsterController& monster);
  std::vector<AppliedDebuff> appliedDebuffs_;
  std::vector<Handle<MonsterController>> pendingHits_;
  float timeToNextHit_ = 0, interval_ = 0;
  int remainingHits_ = 0;
  bool isActive_ = false, isEndless_ = false;
  // The colliders are updated only in fixed steps, and several frames can be drawn between two steps. So the first hit
  // waits for a step.
  bool hasStepped_ = false;
};
