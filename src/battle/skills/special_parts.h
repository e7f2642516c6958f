// Parts that only a few skills use: jumping to further monsters, strengthening heroes, and stopping the battle's clock.
#pragma once

#include "battle/actors/hero.h"
#include "battle/skills/projectile.h"

// A projectile that jumps on from the monster that it has hit: to the nearest monster within the range of `rangeIndex`,
// or, with `angleIndex`, to a monster in its direction of flight. For the jumps, the phase `leap` is used, which hits,
// too. The projectile ends when no jump is left or no monster is in range.
class SkillFunction_Copy_Leap : public SkillFunction_Copy {
 public:
  Ref<Object> leap;
  int reflectIndex = 0;  // the column with the number of jumps; 0: one jump
  int rangeIndex = 0, angleIndex = 0;
  FIELDS_AFTER(SkillFunction_Copy, leap, reflectIndex, rangeIndex, angleIndex)
  void Execute() override;

 protected:
  void OnCollision(MonsterController* monster, SkillFunction_OnHit& hit) override;

 private:
  MonsterController* GetNearMonster(const MonsterController* last);
  int remainingJumps_ = 0;
  std::vector<Collider*> foundColliders_;
};

// Increases the attack power of some random heroes for a while.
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
  struct BuffedHero {
    Handle<CharacterController> hero;
    Handle<Effect> aura;
  };
  void RemoveBuff();
  std::vector<BuffedHero> buffedHeroes_;
  float remainingTime_ = 0;
};

// Stops the battle's clock while its object is active: no time passes, and no monsters spawn.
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
