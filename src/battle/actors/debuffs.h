// The debuffs of a monster: effects of heroes' skills that slow it, weaken it, stop it or hurt it for a while.
//
// A debuff lasts for `Count` periods; burns, shocks and poisons do damage at the end of each. While the monster has a
// kind of debuff, it has an icon for it. No monster can be stopped forever: if it stood still for more than 2 of the
// last 4 seconds, it can't be stunned, frozen, charmed or tied again.
#pragma once

#include "battle/actors/unit.h"

struct DebuffData {
  uint32_t No = 0;
  ::DebuffType DebuffType = ::DebuffType::None;
  float CurTime = 0, Time = 0;  // remaining seconds of the present period, and its length
  float Value = 0;
  int Count = 1;  // remaining periods
  DamageSource Attacker;
};

class MonsterBuffController : public UnitSubController {
 public:
  void Generate() override;
  void Clear() override;
  void SetGameState(InGameState command) override;

  // Adds a debuff and returns its number, by which DeregistDebuff can remove it early. Returns 0 if the monster is
  // immune. Each debuff of a monster has another number.
  uint32_t RegistDebuff(DebuffType debuffType, const DamageSource& source, int count, float value, float time);
  void DeregistDebuff(uint32_t no);
  void ClearAllDebuff();
  void SetEnableDebuff(bool active) { enableDebuff_ = active; }

  bool IsDebuff(DebuffType type) const;
  // The sum of all debuffs of this kind; for MoveSpeedReduction_Percent only the largest.
  float GetDebuffValue(DebuffType type) const;
  bool IsStopMove() const { return isStopped_; }
  void RefreshDebuffEffect();  // adds missing icons, and lets the monster stand or walk
  Object* Aura() const {
    return dungeonAura_ ? &dungeonAura_->Owner() : nullptr;
  }  // the glow of monsters in the tower and the rift, or null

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
  float GetRecentStopTime();  // in seconds, of the last 4
  void AttachEffect(Effect* effect, float height);

  std::vector<DebuffData> debuffs_;      // in the order in which they were added
  std::vector<DebuffIcon> debuffIcons_;  // one for each kind of debuff that the monster has
  std::vector<Stop> stops_;
  Handle<Effect> dungeonAura_;
  uint32_t lastNo_ = 0;
  bool enableDebuff_ = false, isStopped_ = false;
};
