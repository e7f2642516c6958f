// Health: what a hit takes away, how it is seen, and what follows when nothing is left.
#pragma once

#include "battle/actors/unit.h"
#include "engine/base/curve.h"

class MonsterController;

class HPController : public Component {
 public:
  virtual void Initialize(float maxHP) { CurHP = MaxHP = maxHP; }
  virtual void Clear();
  virtual void TakeDamage(const DamageSource& deed, float damage, bool critical = false, bool instantDeath = false);
  float HPRatio() const { return MaxHP > 0 ? CurHP / MaxHP : 0; }

  float CurHP = 0, MaxHP = 0;
  bool ActiveState = false;  // false: nothing hurts it

  float flashAnimationTime = 0.1f;  // seconds of a hit's flash
  Curve flashAnimationCurve{{{0, 1}, {1, 0}}};
  FIELDS(flashAnimationTime, flashAnimationCurve)

 protected:
  virtual void OnDamage(float damage);
  virtual void Dead() { ActiveState = false; }
  virtual void SetFlash(float /*amount*/) {}
  void ActiveFlashEffect();
  bool HasJustFlashed() const { return sinceFlash_ == 0; }
  void Frame(float seconds) override;

 private:
  float sinceFlash_ = -1;  // seconds; below 0: it may flash again
};

class HPController_Monster : public HPController {
 public:
  void Initialize(float maxHP) override;
  void Clear() override;
  void TakeDamage(const DamageSource& deed, float damage, bool critical = false, bool instantDeath = false) override;

 protected:
  // The steps of a hit, for kinds that put them together in another way.
  float Defend(float damage) const;  // what gets through
  void ShowDamage(const DamageSource& deed, Vec2 place, float damage, bool critical, bool instantDeath);

  void Dead() override;
  void SetFlash(float amount) override;
  MonsterController* monster_ = nullptr;
};
