// What carries a copy, or something of it, across the field. All movers go by fixed steps, so that a battle is the same
// at any speed, and turn their object to where it goes.
#pragma once

#include <array>

#include "battle/skills/function.h"
#include "engine/base/curve.h"
#include "engine/world/template.h"

class Appearance;

// Flies straight on, at a constant speed. Tells Arrived when it passes the skill's aim.
//
//   Target    to the aim
//   Up        up the field
//   Below     the same, but begins right below the aim, as high as the hero stands
//   Straight  where its object points
//   Edge      up the field, from below what is seen
#define MOVE_WAYS(X) X(Target, 0) X(Up, 1) X(Below, 2) X(Straight, 3) X(Edge, 4)
ENUM(MoveWay, int, MOVE_WAYS)

class SkillFunction_Move : public SkillFunction {
 public:
  int speedIndex = 3;
  float speed = 0;  // units a second, if the row has none
  MoveWay mode = MoveWay::Target;
  float angleOffset = 0;   // degrees beside the way it was sent
  Vec2 targetRange;        // not 0: it picks a monster from this part of those in reach, and flies there
  bool lookRotate = true;  // points where it flies
  FIELDS(speedIndex, speed, mode, angleOffset, targetRange, lookRotate)

  void Initialize(SkillController& skillController) override;
  void Execute() override;
  void Clear() override;
  void SetDirection(Vec2 direction) override;
  ColumnUse UseOf(std::string_view) const override { return speed > 0 ? ColumnUse::MayBeEmpty : ColumnUse::Needed; }
  virtual void SetVelocity(Vec2 direction);
  virtual void SetTarget(MonsterController& monster);

 protected:
  void FixedStep(float seconds) override;
  virtual void Advance(float seconds);
  void GoTo(Vec2 place, float seconds);  // within that time
  void Land();                           // it has arrived, and stays
  void LookTo(Vec2 way);
  void Depart(Vec2 velocity);  // how it looks before its first step
  bool ReadSpeed();
  Vec2 home_;  // where its object stands in the template
  Vec2 velocity_;
  float speed_ = 0;
  bool active_ = false;
  Appearance* look_ = nullptr;
};

// The same, but it never turns down: sent on to somebody below, it keeps its way.
class SkillFunction_Move_Electic : public SkillFunction_Move {
 public:
  void SetTarget(MonsterController& monster) override;
};

// Runs to and fro between two objects that move, at first to `to`.
class SkillFunction_Move_Between : public SkillFunction_Move {
 public:
  Ref<Object> from, to;
  FIELDS_AFTER(SkillFunction_Move, from, to)
  void Execute() override;
  void SetVelocity(Vec2) override {}

 protected:
  void Advance(float seconds) override;

 private:
  bool comesBack_ = false;
};

// Rolls on in bounces, one of which ends at the aim. Tells Arrived at each.
class SkillFunction_Move_Bounce : public SkillFunction_Move {
 public:
  Ref<Object> ball;  // what goes up and down
  float height = 1.2f, bounceTime = 0.5f;
  FIELDS_AFTER(SkillFunction_Move, ball, height, bounceTime)
  void Execute() override;

 protected:
  void Advance(float seconds) override;

 private:
  float time_ = 0;
};

// Bends to a side and flies on past its aim. Whom it picks is for the next one.
class SkillFunction_Move_Curve : public SkillFunction_Move {
 public:
  Vec2 middleRangeX{1, 2};  // how far it bends
  Curve speedCurve{{{0, 1}, {1, 1}}};
  FIELDS_AFTER(SkillFunction_Move, middleRangeX, speedCurve)
  void Execute() override;
  void SetVelocity(Vec2) override {}  // it knows where it goes

 protected:
  void Advance(float seconds) override;

 private:
  std::array<Vec2, 3> path_;
  Vec2 behind_;  // the direction in which it leaves the aim
  float length_ = 0, gone_ = 0;
};

// Out to the aim and back to where the hero stood, in a loop. Tells Arrived there and End here.
class SkillFunction_Move_Boomerang : public SkillFunction_Move {
 public:
  float width = 2;  // of the loop, to either side
  Curve speedCurve{{{0, 1}, {1, 1}}};
  FIELDS_AFTER(SkillFunction_Move, width, speedCurve)
  void Execute() override;
  void SetVelocity(Vec2) override {}

 protected:
  void Advance(float seconds) override;

 private:
  void SetBezier(Vec2 start, Vec2 middle, Vec2 end);
  std::array<Vec2, 3> path_;
  float length_ = 0, gone_ = 0;
  bool comesBack_ = false;
};

// Falls onto where its object stands, from somewhere above. Tells Arrived.
class SkillFunction_Move_GoToTarget : public SkillFunction_Move {
 public:
  Rect randomPos{{-1, 7}, {1, 8}};  // where it begins, from there
  FIELDS_AFTER(SkillFunction_Move, randomPos)
  void Execute() override;
  void SetVelocity(Vec2) override {}

 protected:
  void Advance(float seconds) override;

 private:
  Vec2 goal_;
};

// Is lobbed to the aim, or to where somebody will walk. Tells Arrived.
class SkillFunction_Move_Parabola : public SkillFunction_Move {
 public:
  float height = 2.5f;
  bool onTheWay = false;
  int each = 1;  // how many of a cast's copies wait for one and the same monster
  FIELDS_AFTER(SkillFunction_Move, height, onTheWay, each)
  void Execute() override;
  void SetVelocity(Vec2) override {}

 protected:
  void Advance(float seconds) override;

 private:
  Vec2 OnTheWay() const;
  Vec2 from_, to_;
  float time_ = 0, length_ = 0;
};

// Follows its monster, and flies to where it fell if it falls. Tells Arrived.
class SkillFunction_Move_Trace : public SkillFunction_Move {
 public:
  void Execute() override;
  void SetVelocity(Vec2) override {}
  void SetTarget(MonsterController& monster) override;
  MonsterController* Target() const { return target_.Get(); }  // null once it has fallen

 protected:
  void Advance(float seconds) override;

 private:
  Handle<MonsterController> target_;
  Vec2 goal_;
};

// Puts its object where a monster is: somebody by chance, or the skill's own target, and may stay with him.
class SkillFunction_Pick : public SkillFunction {
 public:
  Vec2 targetRange{0, 0.8f};  // which part of those in reach, from the first to the last
  bool own = false;           // the skill's target instead
  bool follow = false;
  bool fits = false;  // larger on a large monster
  float scatter = 0.2f;
  FIELDS(targetRange, own, follow, fits, scatter)
  void Execute() override;

 protected:
  void Frame(float seconds) override;

 private:
  Handle<MonsterController> target_;
};
