// The parts of a skill that hit monsters. A hit can do damage, add a debuff, show an effect and play a sound.
#pragma once

#include <vector>

#include "battle/skills/skill_part.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/sound_type.h"

class SkillFunction_OnHit : public SkillFunction {
 public:
  int damageIndex = 1, debuffTimeIndex = 5, debuffCountIndex = 6, debuffValueIndex = 7;
  // The column with a health limit, in percent. A hit kills a monster at once if its health is at or below this limit.
  int instantDeathHPRatioIndex = 0;
  bool onceDebuff = false;  // each monster gets the debuff only once in a cast
  EffectType hitEffectType = EffectType::HitEffect_NormalHit;
  DebuffType hitDebuffType = DebuffType::None;
  SoundType hitSoundType = SoundType::None;
  FIELDS(damageIndex, debuffTimeIndex, debuffCountIndex, debuffValueIndex, instantDeathHPRatioIndex, onceDebuff,
         hitEffectType, hitDebuffType, hitSoundType)

  void Execute() override;
  void Clear() override;
  TableColumnUse GetTableColumnUse(std::string_view indexFieldName) const override;
  bool OnHit(MonsterController* monster);  // returns true if a living monster was hit

  virtual void AddHitList(MonsterController& monster);     // called when a monster enters the skill's area; hits it
  virtual void RemoveHitList(MonsterController& monster);  // called when a monster leaves the skill's area

  float PenerateReduceRatio = 0;  // how much damage the projectile has lost with its previous hits, in percent

 protected:
  virtual void OnHitDebuff(MonsterController& monster, int periodCount, float value);
  void OnHitEffect(float damage, float maxHP, float scale, Vec2 position);

  std::vector<Handle<MonsterController>> monstersInside_;  // the monsters in the skill's area
  float debuffPeriodSeconds_ = 0;

 private:
  float GetDebuffValue(float heroDamage) const;
  int debuffPeriodCount_ = 0;
  std::vector<Handle<MonsterController>> debuffedMonsters_;
};

// Hits all monsters in the skill's area again and again. The column of `countIndex` has the number of hits. With
// `durationIndex`, the hits go on for the seconds in that column instead. If both indices are 0, the hits go on until
// the projectile ends. After the last hit, this part waits for one interval and reports the event End. A monster that
// leaves the area loses the debuff.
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
  void OnFixedUpdate(float) override { hasPhysicsRun_ = true; }
  void OnUpdate(float seconds) override;
  void OnHitDebuff(MonsterController& monster, int periodCount, float value) override;

 private:
  struct AppliedDebuff {
    Handle<MonsterController> monster;
    uint32_t debuffNo;
  };
  void RemoveAppliedDebuff(const MonsterController& monster);
  std::vector<AppliedDebuff> appliedDebuffs_;
  std::vector<Handle<MonsterController>> monstersToHit_;
  float timeToNextHit_ = 0, interval_ = 0;  // seconds
  int remainingHits_ = 0;
  bool isActive_ = false, isEndless_ = false;
  // Whether OnFixedUpdate has run since Execute. Before that, monstersInside_ is still empty.
  bool hasPhysicsRun_ = false;
};
