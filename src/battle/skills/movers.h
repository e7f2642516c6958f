// The parts of a skill that move a projectile. They move it in fixed steps of time, so that a battle has the same
// result at any game speed.
#pragma once

#include <array>

#include "battle/skills/skill_part.h"
#include "engine/base/curve.h"
#include "engine/world/template.h"

class Appearance;

// Flies straight ahead, at a constant speed. When the projectile passes the skill's target position, it reports Arrived
// and flies on. MoveMode is the direction of flight:
//
//   Target            flies to the target position
//   Up                flies up the field
//   FromBelowTarget   flies up the field, and starts below the target position, at the hero's height
//   Straight          flies in the direction of the object's x axis
//   FromScreenBottom  flies up the field, and starts below the screen
#define MOVE_WAYS(X) X(Target, 0) X(Up, 1) X(FromBelowTarget, 2) X(Straight, 3) X(FromScreenBottom, 4)
ENUM(MoveMode, int, MOVE_WAYS)

class SkillFunction_Move : public SkillFunction {
 public:
  int speedColumn = 3;
  float defaultSpeed = 0;  // units per second; used if the value in `speedColumn` is 0
  MoveMode mode = MoveMode::Target;
  float angleOffset = 0;           // degrees that are added to the direction of flight
  Vec2 relativeEntryOrderRange;    // if not {0, 0}, flies to a random monster (see SkillController::AimAtRandomMonster)
  bool facesMoveDirection = true;  // turns the object into the direction of flight
  FIELDS(speedColumn, defaultSpeed, mode, angleOffset, relativeEntryOrderRange, facesMoveDirection)

  void Initialize(SkillController& skillController) override;
  void Execute() override;
  void Clear() override;
  void SetDirection(Vec2 direction) override;
  TableColumnUse GetUseOfTableColumn(std::string_view) const override {
    return defaultSpeed > 0 ? TableColumnUse::MayBeEmpty : TableColumnUse::Needed;
  }
  // Changes the direction of flight, but not the speed. Does nothing in some derived classes.
  virtual void SetVelocity(Vec2 direction);
  // Calls SetVelocity with the direction to this monster. Only SkillFunction_Move_Trace then follows the monster.
  virtual void SetTarget(MonsterController& monster);

 protected:
  void OnFixedUpdate(float seconds) override;
  virtual void Advance(float seconds);
  void MoveTo(Vec2 position, float stepSeconds);  // moves and turns the object; called in each fixed step
  void StopAndReportArrived();
  void RotateTowards(Vec2 direction);
  // Rotates the object so that it points in the direction of `velocity`, and smooths the movement between fixed steps.
  void SetMotionSmoothingAndRotation(Vec2 velocity);
  bool ReadSpeedOrFail();  // returns false and ends the cast if the skill has no speed
  Vec2 initialPosition_;   // the object's position in the template
  Vec2 velocity_;
  float speed_ = 0;  // units per second
  bool canMove_ = false;
  Appearance* appearance_ = nullptr;
};

// Flies like SkillFunction_Move, but never downwards. Keeps its direction if the next target is below the projectile.
class SkillFunction_Move_Electic : public SkillFunction_Move {
 public:
  void SetTarget(MonsterController& monster) override;
};

// Flies to and fro between two moving objects. Starts at `from`.
class SkillFunction_Move_Between : public SkillFunction_Move {
 public:
  Ref<Object> from, to;
  FIELDS_AFTER(SkillFunction_Move, from, to)
  void Execute() override;
  void SetVelocity(Vec2) override {}

 protected:
  void Advance(float seconds) override;

 private:
  bool isReturning_ = false;
};

// Bounces like a ball to the target position, and then further in the same direction. Reports Arrived at each landing.
class SkillFunction_Move_Bounce : public SkillFunction_Move {
 public:
  Ref<Object> ball;                              // the object that goes up and down; the collider stays on the ground
  float height = 1.2f, secondsPerBounce = 0.5f;  // the height of a bounce in units, and its duration in seconds
  FIELDS_AFTER(SkillFunction_Move, ball, height, secondsPerBounce)
  void Execute() override;

 protected:
  void Advance(float seconds) override;

 private:
  float elapsedBounceSeconds_ = 0;
};

// Flies to the target position in a curve, and from there straight on. If `relativeEntryOrderRange` isn't {0, 0}, the
// first projectile of a cast flies to the skill's target, and each further projectile to a random monster.
class SkillFunction_Move_Curve : public SkillFunction_Move {
 public:
  Vec2 bendDistanceRange{1, 2};        // the smallest and the largest bend of the curve, in units
  Curve speedCurve{{{0, 1}, {1, 1}}};  // the factor for the speed along the curve
  FIELDS_AFTER(SkillFunction_Move, bendDistanceRange, speedCurve)
  void Execute() override;
  void SetVelocity(Vec2) override {}  // does nothing, because the projectile follows its curve

 protected:
  void Advance(float seconds) override;

 private:
  std::array<Vec2, 3> controlPoints_;
  Vec2 endDirection_;  // the direction of flight after the target
  float curveLength_ = 0, flownDistance_ = 0;
};

// Flies in a loop to the target position and back to the hero. Reports Arrived at the target, and End at the hero.
class SkillFunction_Move_Boomerang : public SkillFunction_Move {
 public:
  float loopWidth = 2;                 // how far the loop bends to each side, in units
  Curve speedCurve{{{0, 1}, {1, 1}}};  // the factor for the speed between hero and target
  FIELDS_AFTER(SkillFunction_Move, loopWidth, speedCurve)
  void Execute() override;
  void SetVelocity(Vec2) override {}

 protected:
  void Advance(float seconds) override;

 private:
  void SetBezier(Vec2 start, Vec2 controlPoint, Vec2 end);
  std::array<Vec2, 3> controlPoints_;
  float curveLength_ = 0, flownDistance_ = 0;
  bool isReturning_ = false;
};

// The projectile falls from above to the position that it has in the skill's template, and reports the event Arrived
// when it lands.
class SkillFunction_Move_GoToTarget : public SkillFunction_Move {
 public:
  // The area of the random start position, relative to the position in the template.
  Rect startOffsetRange{{-1, 7}, {1, 8}};
  FIELDS_AFTER(SkillFunction_Move, startOffsetRange)
  void Execute() override;
  void SetVelocity(Vec2) override {}

 protected:
  void Advance(float seconds) override;

 private:
  Vec2 targetPosition_;
};

// Flies in a high arc to the target position, and reports the event Arrived when it lands. With `landsAheadOfMonster`,
// it lands in front of a monster instead.
class SkillFunction_Move_Parabola : public SkillFunction_Move {
 public:
  float height = 2.5f;
  bool landsAheadOfMonster = false;
  int projectilesPerMonster = 1;  // with `landsAheadOfMonster`: how many projectiles land in front of the same monster
  FIELDS_AFTER(SkillFunction_Move, height, landsAheadOfMonster, projectilesPerMonster)
  void Execute() override;
  void SetVelocity(Vec2) override {}

 protected:
  void Advance(float seconds) override;

 private:
  Vec2 ChooseLandingPoint() const;
  Vec2 start_, end_;
  float elapsedSeconds_ = 0, flightSeconds_ = 0;
};

// Follows the target, and reports the event Arrived when it reaches the target. If the target dies, flies to the
// target's last position.
class SkillFunction_Move_Trace : public SkillFunction_Move {
 public:
  void Execute() override;
  void SetVelocity(Vec2) override {}
  void SetTarget(MonsterController& monster) override;
  MonsterController* Target() const { return target_.Get(); }  // returns null if the monster has died

 protected:
  void Advance(float seconds) override;

 private:
  Handle<MonsterController> target_;
  Vec2 targetPosition_;
};

// Places the object at a monster. With `followsTarget`, the object then moves with the monster.
class SkillFunction_PlaceAtTarget : public SkillFunction {
 public:
  Vec2 relativeEntryOrderRange{0, 0.8f};  // limits the random choice (see SkillController::AimAtRandomMonster)
  bool usesSkillTarget = false;           // picks the skill's target instead of a random monster
  bool followsTarget = false;
  bool scalesWithTarget = false;  // the object is larger on a large monster
  float scatterRadius = 0.2f;     // the largest random distance to the monster, in units
  FIELDS(relativeEntryOrderRange, usesSkillTarget, followsTarget, scalesWithTarget, scatterRadius)
  void Execute() override;

 protected:
  void OnUpdate(float seconds) override;

 private:
  Handle<MonsterController> target_;
};
