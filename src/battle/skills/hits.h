// What a hit does: damage, a spark, a debuff, a sound. How the damage is made stands in skill.h.
#pragma once

#include <vector>

#include "battle/skills/function.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/sound_type.h"

class SkillFunction_OnHit : public SkillFunction {
 public:
  int damageIndex = 1, debuffTimeIndex = 5, debuffCountIndex = 6, debuffValueIndex = 7;
  int instantDeathHPRatioIndex = 0;  // who has so many percent of health left, or less, falls at once
  bool onceDebuff = false;           // each monster gets the debuff once a cast
  EffectType hitEffectType = EffectType::HitEffect_NormalHit;
  DebuffType hitDebuffType = DebuffType::None;
  SoundType hitSoundType = SoundType::None;
  FIELDS(damageIndex, debuffTimeIndex, debuffCountIndex, debuffValueIndex, instantDeathHPRatioIndex, onceDebuff,
         hitEffectType, hitDebuffType, hitSoundType)

  void Execute() override;
  void Clear() override;
  ColumnUse UseOf(std::string_view indexField) const override;
  bool OnHit(MonsterController* monster);  // true: somebody who lived was hit

  // A monster that touches several colliders of one thing is hit by the first, and again only when it has left one.
  virtual void AddHitList(MonsterController& monster);
  virtual void RemoveHitList(MonsterController& monster);

  float PenerateReduceRatio = 0;  // percent of the damage lost at those it went through

 protected:
  virtual void OnHitDebuff(MonsterController& monster, int count, float value);
  void OnHitEffect(float damage, float maxHP, float scale, Vec2 place);

  std::vector<Handle<MonsterController>> inside_;
  float debuffTime_ = 0;

 private:
  float DebuffValue(float base) const;
  int debuffCount_ = 0;
  std::vector<Handle<MonsterController>> debuffed_;
};

// Hits all monsters inside of it again and again: as often as the column of `countIndex` says, or for the seconds of
// `durationIndex`, or, if both are 0, until its copy ends. Tells End one interval after the last time. A monster that
// leaves loses the debuff.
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
  float wait_ = 0, interval_ = 0;
  int left_ = 0;
  bool active_ = false, isEndless_ = false;
  bool hasStepped_ = false;  // only then is known who is inside, and a fast display draws frames between two steps
};
