// Parts that only a few skills use: a projectile that jumps from monster to monster, a bonus for heroes, and a pause of
// the battle's clock.
#pragma once

#include "battle/actors/hero.h"
#include "battle/skills/projectile.h"

// A projectile that hits a monster, and then jumps to the nearest other monster. With `searchAngleColumn`, it jumps
// only in its direction of flight.
class SkillFunction_Copy_Leap : public SkillFunction_Copy {
 public:
  Ref<Object> leapPhase;      // the phase for the jumps
  int leapCountColumn = 0;    // the column with the number of jumps; 0: one jump
  int rangeColumn = 0;        // the column with the longest distance of a jump, in units
  int searchAngleColumn = 0;  // the column with the angle in which the next monster must be, in degrees
  FIELDS_AFTER(SkillFunction_Copy, leapPhase, leapCountColumn, rangeColumn, searchAngleColumn)
  void Execute() override;

 protected:
  void OnCollision(MonsterController* monster, SkillFunction_OnHit& hitFunction) override;

 private:
  MonsterController* GetNearMonster(const MonsterController* previousMonster);  // returns null if there is none
  int remainingLeaps_ = 0;
  std::vector<Collider*> foundColliders_;
};

// Increases the attack power of random heroes for a limited time.
class SkillFunction_Copy_Buff : public SkillFunction_Copy {
 public:
  BuffType buffType = BuffType::OniBuff;
  int targetCountColumn = 2, buffValueColumn = 7, buffTimeColumn = 5;
  FIELDS_AFTER(SkillFunction_Copy, buffType, targetCountColumn, buffValueColumn, buffTimeColumn)
  void Execute() override;
  void Clear() override;

 protected:
  void OnUpdate(float seconds) override;

 private:
  struct BuffedHero {
    Handle<CharacterController> hero;
    Handle<Effect> aura;
  };
  void RemoveBuff();
  std::vector<BuffedHero> buffedHeroes_;
  float remainingTime_ = 0;
};

// Stops the battle's clock while the object that has this component is active. No monsters spawn during this time.
class SkillFunction_HoldClock : public SkillFunction {
 public:
  void Execute() override { SetClockPaused(true); }
  void OnEnded() override { SetClockPaused(false); }

 protected:
  void OnHidden() override { SetClockPaused(false); }

 private:
  void SetClockPaused(bool isPaused);
  bool isClockPaused_ = false;
};
