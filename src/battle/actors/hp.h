// Health: what a hit takes away, and what follows when nothing is left.
#pragma once

#include "battle/actors/unit.h"

class MonsterController;

class HPController : public Component {
 public:
  virtual void Initialize(float maxHP) { CurHP = MaxHP = maxHP; }
  virtual void Clear() {}
  virtual void TakeDamage(const Deed& deed, float damage, bool critical = false, bool instantDeath = false);
  float HPRatio() const { return MaxHP > 0 ? CurHP / MaxHP : 0; }

  float CurHP = 0, MaxHP = 0;
  bool ActiveState = false;  // false: nothing hurts it

 protected:
  virtual void OnDamage(float damage);
  virtual void Dead() { ActiveState = false; }
};

class HPController_Monster : public HPController {
 public:
  void Initialize(float maxHP) override;
  void Clear() override;
  void TakeDamage(const Deed& deed, float damage, bool critical = false, bool instantDeath = false) override;

 protected:
  void Dead() override;
  void Frame(float seconds) override;  // the white flash of a hit

 private:
  MonsterController* monster_ = nullptr;
  float flash_ = 0;
};
