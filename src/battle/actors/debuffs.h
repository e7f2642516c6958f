// The debuffs of a monster: effects of heroes' skills that slow it, weaken it, stop it or hurt it for a while.
//
// A debuff lasts for `Count` ticks. Burns, shocks and poisons do damage at the end of each tick. The monster shows one
// icon for each kind of debuff that it has. Debuffs can't stop a monster forever: a monster that stood still for more
// than 2 of the last 4 seconds can't be stunned, frozen, charmed or tied again.
#pragma once

#include "battle/actors/unit.h"
#include "foundation/ids/ability_type.h"
#include "foundation/ids/effect_type.h"

// What a type of debuff does, how it looks, and which upgrades improve it.
struct DebuffProperties {
  enum Rule {
    StopsMonster = 1,             // the monster can't move or attack
    ShortenedByDefense = 2,       // the monster's defense shortens the debuff
    RefusedIfStoppedForLong = 4,  // a monster that was stopped for too long doesn't get the debuff
    FreezesAnimation = 8,         // the monster's animation stops in its present pose
    DealsDamage = 16              // the debuff does damage at the end of each tick
  };
  DebuffType type;
  int rules;  // a combination of Rule
  EffectType icon = EffectType::None;
  float iconHeight = 0;  // 0: at the monster's feet, 1: above its head
  // Adds ticks to a debuff that does damage, and seconds to all others.
  UpgradeAbilityType durationUpgrade = UpgradeAbilityType::None;
  UpgradeAbilityType strengthUpgrade = UpgradeAbilityType::None;

  bool HasRule(Rule rule) const { return rules & rule; }
  // The strength is the damage of a tick, or by how many percent the debuff weakens the monster.
  bool HasStrength() const { return HasRule(DealsDamage) || strengthUpgrade != UpgradeAbilityType::None; }
};
const DebuffProperties& GetDebuffProperties(DebuffType type);

struct DebuffData {
  uint32_t No = 0;
  ::DebuffType DebuffType = ::DebuffType::None;
  float CurTime = 0, Time = 0;  // remaining seconds of the present tick, and its length
  float Value = 0;
  int Count = 1;  // remaining ticks
  DamageSource Attacker;
};

class MonsterBuffController : public UnitSubController {
 public:
  void Generate() override;
  void Clear() override;
  void SetGameState(InGameState newState) override;

  // Adds a debuff that lasts for `tickCount * tickSeconds`. Returns the ID of the debuff, or 0 if the monster can't get
  // this debuff now.
  uint32_t RegistDebuff(DebuffType debuffType, const DamageSource& source, int tickCount, float value,
                        float tickSeconds);
  void DeregistDebuff(uint32_t debuffNo);  // removes the debuff with this ID
  void ClearAllDebuff();
  void SetEnableDebuff(bool active) { enableDebuff_ = active; }

  bool IsDebuff(DebuffType type) const;  // returns whether the monster has a debuff of this type
  // Returns the sum of the values of all debuffs of this type. For MoveSpeedReduction_Percent, returns the largest one.
  float GetDebuffValue(DebuffType type) const;
  bool IsStopMove() const { return isMonsterStopped_; }
  // Adds missing debuff icons. Depending on its debuffs, the monster then stops, or walks and attacks again.
  void RefreshDebuffEffect();
  // Returns the glow around the monster, or null. Only monsters in the tower and the rift glow.
  Object* GetDungeonAura() const { return dungeonAura_ ? &dungeonAura_->Owner() : nullptr; }

 protected:
  void OnUpdate(float seconds) override;

 private:
  struct DebuffIcon {
    DebuffType type;
    Handle<Effect> effect;
  };
  struct StopPeriod {
    double startTime, endTime;  // game time in seconds when the stop began and ended
  };
  // Returns how many seconds the monster was stopped by debuffs during the last 4 seconds.
  float GetSecondsStoppedRecently();
  void AttachEffect(Effect* effect, float bodyHeightRatio);  // 0: at the monster's feet, 1: above its head

  std::vector<DebuffData> debuffs_;      // in the order in which they were added
  std::vector<DebuffIcon> debuffIcons_;  // one for each kind of debuff that the monster has
  std::vector<StopPeriod> stopPeriods_;
  Handle<Effect> dungeonAura_;
  uint32_t lastNo_ = 0;
  bool enableDebuff_ = false, isMonsterStopped_ = false;
};
