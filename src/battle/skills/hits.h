// The parts of a skill that hit monsters. A hit can do damage, add a debuff, show an effect and play a sound.
#pragma once

#include <vector>

#include "battle/skills/skill_part.h"
#include "foundation/ids/effect_type.h"
#include "foundation/ids/sound_type.h"

class SkillFunction_OnHit : public SkillFunction {
 public:
  int damageColumn = 1, debuffTickTimeColumn = 5, debuffTickCountColumn = 6, debuffStrengthColumn = 7;
  // The column of Table_Skill that contains a health limit, in percent. A hit kills a monster at once if the monster's
  // health is at or below this limit. 0: there is no limit.
  int instantDeathHPRatioColumn = 0;
  bool debuffsMonsterOnce = false;  // each monster gets the debuff only once in a cast
  EffectType hitEffectType = EffectType::HitEffect_NormalHit;
  DebuffType hitDebuffType = DebuffType::None;
  SoundType hitSoundType = SoundType::None;
  FIELDS(damageColumn, debuffTickTimeColumn, debuffTickCountColumn, debuffStrengthColumn, instantDeathHPRatioColumn,
         debuffsMonsterOnce, hitEffectType, hitDebuffType, hitSoundType)

  void Execute() override;
  void Clear() override;
  TableColumnUse GetUseOfTableColumn(std::string_view columnMemberName) const override;
  bool OnHit(MonsterController* monster);  // returns true if a living monster was hit

  virtual void AddHitList(MonsterController& monster);     // hits a monster that has entered the skill's area
  virtual void RemoveHitList(MonsterController& monster);  // called when a monster leaves the skill's area

  float PenerateReduceRatio = 0;  // how much damage the projectile has lost with its previous hits, in percent

 protected:
  // Adds the skill's debuff to the monster.
  virtual void OnHitDebuff(MonsterController& monster, int tickCount, float debuffStrength);
  void OnHitEffect(float damage, float maxHP, float maxScale, Vec2 position);

  std::vector<Handle<MonsterController>> monstersInHitArea_;
  float secondsPerDebuffTick_ = 0;

 private:
  float GetDebuffStrength(float heroDamage) const;
  int debuffTickCount_ = 0;
  std::vector<Handle<MonsterController>> debuffedMonsters_;
};

// Hits all monsters in the skill's area again and again. `hitCountColumn` is the column of Table_Skill that contains
// the number of hits. If `durationColumn` is set, the hits go on for the seconds in that column instead. If both are 0,
// the hits go on until the projectile ends. The event End is reported one interval after the last hit. A monster that
// leaves the area loses the debuff.
class SkillFunction_OnHit_Repeat : public SkillFunction_OnHit {
 public:
  int startWaitColumn = 0, intervalColumn = 9;
  int hitCountColumn = 8, durationColumn = 0;
  FIELDS_AFTER(SkillFunction_OnHit, startWaitColumn, intervalColumn, hitCountColumn, durationColumn)

  void Execute() override;
  void Clear() override;
  void AddHitList(MonsterController& monster) override;
  void RemoveHitList(MonsterController& monster) override;

 protected:
  void OnFixedUpdate(float) override { hasCheckedCollisions_ = true; }
  void OnUpdate(float seconds) override;
  void OnHitDebuff(MonsterController& monster, int tickCount, float debuffStrength) override;

 private:
  struct AppliedDebuff {
    Handle<MonsterController> monster;
    uint32_t debuffNo;
  };
  void RemovePreviousDebuff(const MonsterController& monster);
  std::vector<AppliedDebuff> appliedDebuffs_;
  std::vector<Handle<MonsterController>> monstersToHit_;
  float secondsToNextHit_ = 0, interval_ = 0;  // seconds
  int remainingHits_ = 0;
  bool isActive_ = false, isEndless_ = false;
  // Whether OnFixedUpdate has run since Execute. Before that, monstersInHitArea_ is still empty.
  bool hasCheckedCollisions_ = false;
};
