// What heroes' skills lay on a monster: slower, softer, stopped, burning.
//
// A debuff lasts some periods; burns, shocks and poisons hurt at the end of each. While a kind is there, its mark hangs
// on the monster. No monster is stopped for good: one that stood still for more than 2 of the last 4 seconds can't be
// stunned, frozen, charmed or tied again.
#pragma once

#include "battle/actors/unit.h"

struct DebuffData {
  uint32_t No = 0;
  ::DebuffType DebuffType = ::DebuffType::None;
  float CurTime = 0, Time = 0;  // seconds left of a period, and its length
  float Value = 0;
  int Count = 1;  // periods left
  DamageSource Attacker;
};

class MonsterBuffController : public UnitSubController {
 public:
  void Generate() override;
  void Clear() override;
  void SetGameState(InGameState command) override;

  // Its number, to lift it early; 0 if it was refused. No other debuff of this monster ever has the same.
  uint32_t RegistDebuff(DebuffType debuffType, const DamageSource& deed, int count, float value, float time);
  void DeregistDebuff(uint32_t no);
  void ClearAllDebuff();
  void SetEnableDebuff(bool active) { enableDebuff_ = active; }

  bool IsDebuff(DebuffType type) const;
  float GetDebuffValue(DebuffType type) const;  // the sum; of slows the largest
  bool IsStopMove() const { return isStopped_; }
  void RefreshDebuffEffect();  // its marks, and whether it stands or walks
  Object* Aura() const { return dungeonAura_ ? &dungeonAura_->Owner() : nullptr; }  // of tower and rift

 protected:
  void Frame(float seconds) override;

 private:
  struct DebuffIcon {
    DebuffType type;
    Handle<Effect> effect;
  };
  struct Stop {
    double from, to;  // game seconds
  };
  float StoppedLately();
  void AttachEffect(Effect* effect, float height);

  std::vector<DebuffData> debuffs_;      // in the order in which they were laid
  std::vector<DebuffIcon> debuffIcons_;  // one for each kind that is there
  std::vector<Stop> stops_;
  Handle<Effect> dungeonAura_;
  uint32_t lastNo_ = 0;
  bool enableDebuff_ = false, isStopped_ = false;
};
