// What is long: beams, whips, vines, the arc between two balls. Its collider, a line, lies along a path and hits where
// the path has got to.
//
// What it looks like stands below its object. `piece` is drawn from its own place to the right, repeated along the
// path, and stretched where the path ends within it; `root` and `tip` go with the ends.
#pragma once

#include <vector>

#include "battle/skills/function.h"
#include "engine/world/template.h"

class Collider;

class SkillFunction_Line : public SkillFunction {
 public:
  Ref<Object> piece, root, tip;
  float pieceLength = 1;  // of its picture, in units; also how far one is from the next
  bool stretches = true;  // a single piece for the whole length; otherwise each grows to its full size
  FIELDS(piece, root, tip, pieceLength, stretches)
  void Initialize(SkillController& skillController) override;
  void Clear() override;

 protected:
  void SetPath(Vec2 start);  // begins a new one, there
  void AddPoint(Vec2 point);
  void SetLength(float from, float to);  // which part of the path is there
  float Length() const { return path_.empty() ? 0 : path_.back().at; }
  Collider* collider_ = nullptr;

  Vec2 At(float distance) const;

 private:
  struct Point {
    Vec2 place;
    float at;  // so far along the path
  };
  void Lay(Object& object, float from, float to) const;
  std::vector<Point> path_;
  std::vector<Object*> pieces_;
};

// Between two objects that move.
class SkillFunction_Line_Between : public SkillFunction_Line {
 public:
  Ref<Object> left, right;
  FIELDS_AFTER(SkillFunction_Line, left, right)

 protected:
  void FixedStep(float seconds) override;
};

// Grows from its root, stays, and disappears again, from its root on. Tells Arrived when it has grown, and End when it
// is gone.
//
//   Beam  in the direction in which it is sent, for some seconds
//   Whip  from one side of the field through a monster to the other
//   Vine  in a curve from the hero to a monster, and on until it is out of sight
#define LINE_GROWTHS(X) X(Beam, 0) X(Whip, 1) X(Vine, 2)
ENUM(LineGrowth, int, LINE_GROWTHS)

class SkillFunction_Line_Grow : public SkillFunction_Line {
 public:
  LineGrowth growth = LineGrowth::Beam;
  int speedIndex = 3;
  int durationIndex = 0;                        // seconds it grows; 0: to the end of its path
  int returnTimeIndex = 0;                      // seconds it stays then
  int angle01Index = 0, angle02Index = 0;       // of a whip: between which angles it lies
  int bezierRatioIndex = 0, midPointIndex = 0;  // of a vine: the steps of its bow, and how far it may bend
  float withdrawSpeed = 1;                      // times the other
  bool hitsToTheEnd = true;                     // false: it hits nobody once it goes
  FIELDS_AFTER(SkillFunction_Line, growth, speedIndex, durationIndex, returnTimeIndex, angle01Index, angle02Index,
               bezierRatioIndex, midPointIndex, withdrawSpeed, hitsToTheEnd)
  void Execute() override;
  void SetDirection(Vec2 direction) override;

 protected:
  void FixedStep(float seconds) override;

 private:
  enum class Phase { None, Grows, Stays, Goes };
  void GetBeam(Vec2 direction);
  void GetWhip();
  void GetLine();  // of a vine
  Phase phase_ = Phase::None;
  float speed_ = 0, left_ = 0, from_ = 0, to_ = 0;
};
