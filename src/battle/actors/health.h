// The health of monsters and of the wall, and their flash after a hit.
#pragma once

#include "battle/actors/unit.h"
#include "engine/base/curve.h"

class MonsterController;

class HPController : public Component {
 public:
  virtual void Initialize(float maxHP) { CurHP = MaxHP = maxHP; }
  virtual void Clear();
  virtual void TakeDamage(const DamageSource& source, float damage, bool critical = false, bool instantDeath = false);
  float HPRatio() const { return MaxHP > 0 ? CurHP / MaxHP : 0; }

  float CurHP = 0, MaxHP = 0;
  bool ActiveState = false;  // whether hits do damage

  float flashAnimationTime = 0.1f;  // seconds that the flash after a hit lasts
  Curve flashAnimationCurve{{{0, 1}, {1, 0}}};
  FIELDS(flashAnimationTime, flashAnimationCurve)

 protected:
  // Reduces the health if ActiveState is true. For the wall, the shield takes the damage first.
  virtual void OnDamage(float damage);
  virtual void Dead() { ActiveState = false; }
  virtual void SetFlash(float /*strength*/) {}
  void ActiveFlashEffect();
  bool HasJustFlashed() const { return secondsSinceFlash_ == 0; }
  void OnUpdate(float seconds) override;

 private:
  static constexpr float readyToFlash = -1;  // a value of secondsSinceFlash_
  float secondsSinceFlash_ = readyToFlash;
};

class HPController_Monster : public HPController {
 public:
  void Initialize(float maxHP) override;
  void Clear() override;
  void TakeDamage(const DamageSource& source, float damage, bool critical = false, bool instantDeath = false) override;

 protected:
  // Returns the damage after the monster's defense has reduced it.
  float GetDamageAfterDefense(float damage) const;
  void ShowDamage(const DamageSource& source, Vec2 textPosition, float damage, bool critical, bool instantDeath);

  void Dead() override;
  void SetFlash(float strength) override;
  MonsterController* monster_ = nullptr;
};
