// What only a few skills do: leap on, help heroes, hold the clock.
#pragma once

#include "battle/actors/hero.h"
#include "battle/skills/copy.h"

// Leaps on from the monster that it has hit: to the nearest one in reach, or, with an angle, to one that is ahead. For
// that it shows `leap`, which then hits in its turn. It ends when no leap is left, or no monster is there.
class SkillFunction_Copy_Leap : public SkillFunction_Copy {
 public:
  Ref<Object> leap;
  int reflectIndex = 0;  // how often; 0: once
  int rangeIndex = 0, angleIndex = 0;
  FIELDS_AFTER(SkillFunction_Copy, leap, reflectIndex, rangeIndex, angleIndex)
  void Execute() override;

 protected:
  void OnCollision(MonsterController* monster, SkillFunction_OnHit& hit) override;

 private:
  MonsterController* GetNearMonster(const MonsterController* last);
  int reflectCount_ = 0;
  std::vector<Collider*> found_;
};

// Makes some heroes of the board stronger for a while.
class SkillFunction_Copy_Buff : public SkillFunction_Copy {
 public:
  BuffType buffType = BuffType::OniBuff;
  int targetCountIndex = 2, buffValueIndex = 7, buffTimeIndex = 5;
  FIELDS_AFTER(SkillFunction_Copy, buffType, targetCountIndex, buffValueIndex, buffTimeIndex)
  void Execute() override;
  void Clear() override;

 protected:
  void Frame(float seconds) override;

 private:
  struct Target {
    Handle<CharacterController> hero;
    Handle<Effect> aura;
  };
  void RemoveBuff();
  std::vector<Target> targetList_;
  float time_ = 0;
};

// While it is shown, the battle's clock stands still: no seconds, no waves, no rush hour.
class SkillFunction_HoldClock : public SkillFunction {
 public:
  void Execute() override { SetClockPaused(true); }
  void OnEnded() override { SetClockPaused(false); }

 protected:
  void OnHidden() override { SetClockPaused(false); }

 private:
  void SetClockPaused(bool holds);
  bool holds_ = false;
};
