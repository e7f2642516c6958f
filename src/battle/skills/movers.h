// The parts that move a projectile, or an object of it. They move in fixed steps, so that a battle has the same result
// at any speed, and turn their object into the direction of flight.
#pragma once

#include <array>

#include "battle/skills/skill_part.h"
#include "engine/base/curve.h"
#include "engine/world/template.h"

class Appearance;

// Flies straight on, at a constant speed. Reports Arrived when it passes the skill's target position, and flies on.
//
//   Target    to the target position
//   Up        up the field
//   Below     up the field, but starts below the target position, at the hero's height
//   Straight  in the direction of its object's x axis
//   Edge      up the field, from below the screen
#define MOVE_WAYS(X) X(Target, 0) X(Up, 1) X(Below, 2) X(Straight, 3) X(Edge, 4)
ENUM(MoveMode, int, MOVE_WAYS)

class SkillFunction_Move : public SkillFunction {
 public:
  int speedIndex = 3;
  float speed = 0;  // units per second, if the row has no speed
  MoveMode mode = MoveMode::Target;
  float angleOffset = 0;   // degrees that are added to the direction of flight
  Vec2 targetRange;        // not 0: flies to a random monster from this part of the monsters in range
  bool lookRotate = true;  // turns the object into the direction of flight
  FIELDS(speedIndex, speed, mode, angleOffset, targetRange, lookRotate)

  void Initialize(SkillController& skillController) override;
  void Execute() override;
  void Clear() override;
  void SetDirection(Vec2 direction) override;
  ColumnUse GetColumnUse(std::string_view) const override {
    return speed > 0 ? ColumnUse::MayBeEmpty : ColumnUse::Needed;
  }
  virtual void SetVelocity(Vec2 direction);
  virtual void SetTarget(MonsterController& monster);

 protected:
  void FixedStep(float seconds) override;
  virtual void Advance(float seconds);
  void MoveTo(Vec2 position, float seconds);  // moves to this position within `seconds`
  void Land();                                // stops and reports Arrived
  void LookTo(Vec2 direction);
  void ShowStartVelocity(Vec2 velocity);  // turns the object before its first step
  bool ReadSpeed();                       // false, and ends the cast, if there is no speed
  Vec2 initialPosition_;                  // the object's position in the template
  Vec2 velocity_;
  float speed_ = 0;
  bool isActive_ = false;
  Appearance* appearance_ = nullptr;
};

// Flies like SkillFunction_Move, but never down the field: if the next target is below, it keeps its direction.
class SkillFunction_Move_Electic : public SkillFunction_Move {
 public:
  void SetTarget(MonsterController& monster) override;
};

// Flies to and fro between two moving objects, first from `from` to `to`.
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

// Bounces over the field, so that one bounce ends at the target position. Reports Arrived at each touch of the ground.
class SkillFunction_Move_Bounce : public SkillFunction_Move {
 public:
  Ref<Object> ball;  // the object that goes up and down; the collider stays on the ground
  float height = 1.2f, bounceTime = 0.5f;
  FIELDS_AFTER(SkillFunction_Move, ball, height, bounceTime)
  void Execute() override;

 protected:
  void Advance(float seconds) override;

 private:
  float time_ = 0;
};

// Flies to its target in a curve, and on past it. If it picks a target by `targetRange`, that target is for the next
// projectile.
class SkillFunction_Move_Curve : public SkillFunction_Move {
 public:
  Vec2 middleRangeX{1, 2};  // the range of its random distance to the straight line
  Curve speedCurve{{{0, 1}, {1, 1}}};
  FIELDS_AFTER(SkillFunction_Move, middleRangeX, speedCurve)
  void Execute() override;
  void SetVelocity(Vec2) override {}  // the path is fixed

 protected:
  void Advance(float seconds) override;

 private:
  std::array<Vec2, 3> path_;
  Vec2 endDirection_;  // the direction of flight after the target
  float length_ = 0, flownDistance_ = 0;
};

// Flies to the target position and back to the hero's position, in a loop. Reports Arrived at the target, and End at
// the hero.
class SkillFunction_Move_Boomerang : public SkillFunction_Move {
 public:
  float width = 2;  // the distance of the loop's sides to the straight line
  Curve speedCurve{{{0, 1}, {1, 1}}};
  FIELDS_AFTER(SkillFunction_Move, width, speedCurve)
  void Execute() override;
  void SetVelocity(Vec2) override {}

 protected:
  void Advance(float seconds) override;

 private:
  void SetBezier(Vec2 start, Vec2 middle, Vec2 end);
  std::array<Vec2, 3> path_;
  float length_ = 0, flownDistance_ = 0;
  bool isReturning_ = false;
};

// Starts above its object's initial position and falls onto that position. Reports Arrived.
class SkillFunction_Move_GoToTarget : public SkillFunction_Move {
 public:
  Rect randomPos{{-1, 7}, {1, 8}};  // the range of the random start position, relative to the initial position
  FIELDS_AFTER(SkillFunction_Move, randomPos)
  void Execute() override;
  void SetVelocity(Vec2) override {}

 protected:
  void Advance(float seconds) override;

 private:
  Vec2 targetPosition_;
};

// Flies in a high arc to the target position or, with `landsAheadOfMonster`, to a point that a monster will reach.
// Reports Arrived.
class SkillFunction_Move_Parabola : public SkillFunction_Move {
 public:
  float height = 2.5f;
  bool landsAheadOfMonster = false;
  int projectilesPerMonster =
      1;  // with `landsAheadOfMonster`: how many projectiles of a cast land in front of the same monster
  FIELDS_AFTER(SkillFunction_Move, height, landsAheadOfMonster, projectilesPerMonster)
  void Execute() override;
  void SetVelocity(Vec2) override {}

 protected:
  void Advance(float seconds) override;

 private:
  Vec2 FindPointOnTheWay() const;
  Vec2 start_, end_;
  float time_ = 0, length_ = 0;
};

// Follows its target, or flies to the point where the target has died. Reports Arrived.
class SkillFunction_Move_Trace : public SkillFunction_Move {
 public:
  void Execute() override;
  void SetVelocity(Vec2) override {}
  void SetTarget(MonsterController& monster) override;
  MonsterController* Target() const { return target_.Get(); }  // null when the monster has died

 protected:
  void Advance(float seconds) override;

 private:
  Handle<MonsterController> target_;
  Vec2 targetPosition_;
};

// Moves its object to a monster: a random one or the skill's own target. With `followsTarget`, the object stays with
// the monster.
class SkillFunction_Pick : public SkillFunction {
 public:
  Vec2 targetRange{0, 0.8f};     // which part of the monsters in range: 0 is the one that came first, 1 the last
  bool usesSkillTarget = false;  // uses the skill's target instead of a random monster
  bool followsTarget = false;
  bool scalesWithTarget = false;  // the object is larger on a large monster
  float scatter = 0.2f;           // the largest random distance to the monster
  FIELDS(targetRange, usesSkillTarget, followsTarget, scalesWithTarget, scatter)
  void Execute() override;

 protected:
  void Frame(float seconds) override;

 private:
  Handle<MonsterController> target_;
};
