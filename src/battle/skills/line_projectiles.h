// Long projectiles: beams, whips, vines, and the arc between two balls. The collider is a line along a path, and hits
// where the line has already grown.
//
// The visuals are below the part's object. `piece` is drawn to the right of its position, repeated along the path, and
// stretched at the path's end. `root` and `tip` move with the two ends.
#pragma once

#include <vector>

#include "battle/skills/skill_part.h"
#include "engine/world/template.h"

class Collider;

class SkillFunction_Line : public SkillFunction {
 public:
  Ref<Object> piece, root, tip;
  float pieceLength = 1;  // the length of the picture in units, which is also the distance of two pieces
  // True: one piece for the whole length; false: several pieces, each of which grows to its full size.
  bool stretches = true;
  FIELDS(piece, root, tip, pieceLength, stretches)
  void Initialize(SkillController& skillController) override;
  void Clear() override;

 protected:
  void SetPath(Vec2 start);  // starts a new path
  void AddPoint(Vec2 point);
  void SetLength(float from, float to);  // shows the path from distance `from` to distance `to`, and lets it hit there
  float Length() const { return path_.empty() ? 0 : path_.back().distance; }
  Collider* collider_ = nullptr;

  Vec2 GetPoint(float distance) const;  // the point at this distance along the path

 private:
  struct Point {
    Vec2 position;
    float distance;  // the distance from the path's start
  };
  void StretchPiece(Object& object, float from, float to) const;
  std::vector<Point> path_;
  std::vector<Object*> pieces_;
};

// A line between two moving objects.
class SkillFunction_Line_Between : public SkillFunction_Line {
 public:
  Ref<Object> left, right;
  FIELDS_AFTER(SkillFunction_Line, left, right)

 protected:
  void FixedStep(float seconds) override;
};

// Grows from its root, stays for a while, and disappears again, beginning at its root. Reports Arrived when it has
// grown, and End when it has disappeared.
//
//   Beam  in the direction in which the projectile is sent, for a number of seconds
//   Whip  from one side of the field through a monster to the other
//   Vine  in a curve from the hero to a monster, and on to the edge of the screen
#define LINE_GROWTHS(X) X(Beam, 0) X(Whip, 1) X(Vine, 2)
ENUM(LineGrowth, int, LINE_GROWTHS)

class SkillFunction_Line_Grow : public SkillFunction_Line {
 public:
  LineGrowth growth = LineGrowth::Beam;
  int speedIndex = 3;
  // The column with the seconds for which it grows; 0: to the end of its path.
  int durationIndex = 0;
  int returnTimeIndex = 0;                 // the column with the seconds for which it stays
  int angle01Index = 0, angle02Index = 0;  // Whip: the columns with the smallest and the largest angle
  // Vine: the columns with the ratio of the curve for each point, and with the curve's largest bend.
  int bezierRatioIndex = 0, midPointIndex = 0;
  // The speed at which it disappears, as a factor of the speed at which it grows.
  float withdrawSpeed = 1;
  bool hitsToTheEnd = true;  // false: no hits while it disappears
  FIELDS_AFTER(SkillFunction_Line, growth, speedIndex, durationIndex, returnTimeIndex, angle01Index, angle02Index,
               bezierRatioIndex, midPointIndex, withdrawSpeed, hitsToTheEnd)
  void Execute() override;
  void SetDirection(Vec2 direction) override;

 protected:
  void FixedStep(float seconds) override;

 private:
  enum class Phase { None, Growing, Staying, Disappearing };
  void SetBeamPath(Vec2 direction);
  void SetWhipPath();
  void GetLine();  // sets a vine's path
  Phase phase_ = Phase::None;
  float speed_ = 0, remainingTime_ = 0, from_ = 0, to_ = 0;
};
