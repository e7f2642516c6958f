// What heroes' skills lay on a monster: slower, softer, stopped, burning.
#pragma once

#include <deque>

#include "battle/actors/unit.h"

struct DebuffData {
  uint32_t No = 0;
  ::DebuffType DebuffType = ::DebuffType::None;
  float CurTime = 0, Time = 0;  // seconds left of a period, and its length
  float Value = 0;
  int Count = 1;  // periods left
  Deed Attacker;
};

class MonsterBuffController : public UnitSubController {
 public:
  void Generate() override;
  void Clear() override;
  void SetGameState(InGameState command) override;

  // Its number, to lift it early; 0 if it was refused.
  uint32_t RegistDebuff(DebuffType debuffType, const Deed& deed, int count, float value, float time);
  void DeregistDebuff(uint32_t no);
  void ClearAllDebuff();
  void SetEnableDebuff(bool active) { enableDebuff_ = active; }

  bool IsDebuff(DebuffType type) const;
  float GetDebuffValue(DebuffType type) const;  // the sum; of slows the largest
  bool IsStopMove() const;

 protected:
  void Frame(float seconds) override;

 private:
  void RefreshDebuffEffect();
  std::vector<DebuffData> debuffs_;
  uint32_t lastNo_ = 0;
  bool enableDebuff_ = false;
};
