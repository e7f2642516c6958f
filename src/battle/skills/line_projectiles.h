// Long projectiles, such as beams, whips and vines. They hit all monsters that they touch.
//
// `piece` is the picture that is repeated along the line. `root` and `tip` are objects at the two ends of the line.
#pragma once

#include <vector>

#include "battle/skills/skill_part.h"
#include "engine/world/template.h"

class Collider;

class SkillFunction_Line : public SkillFunction {
 public:
  Ref<Object> piece, root, tip;
  float pieceLength = 1;  // the length of the picture in units
  bool stretches = true;  // true: one piece is stretched to the whole length; false: the line has several pieces
  FIELDS(piece, root, tip, pieceLength, stretches)
  void Initialize(SkillController& skillController) override;
  void Clear() override;

 protected:
  void BeginPath(Vec2 start);  // replaces the path by a new one, which begins with this point
  void AddPathPoint(Vec2 point);
  // Sets the section of the path that the line covers. The parameters are distances from the path's start.
  void SetLength(float rootDistance, float tipDistance);
  float PathLength() const { return path_.empty() ? 0 : path_.back().distance; }
  Collider* collider_ = nullptr;

  Vec2 GetPointAtDistance(float distance) const;  // returns the point at this distance from the path's start

 private:
  struct Point {
    Vec2 position;
    float distance;  // from the path's start
  };
  void StretchPiece(Object& pieceObject, float startDistance, float endDistance) const;
  std::vector<Point> path_;
  std::vector<Object*> pieces_;
};

// A line between two moving objects, `left` and `right`.
class SkillFunction_Line_Between : public SkillFunction_Line {
 public:
  Ref<Object> left, right;
  FIELDS_AFTER(SkillFunction_Line, left, right)

 protected:
  void OnFixedUpdate(float seconds) override;
};

// A line that grows, stays for a while, and disappears again. While the line disappears, its root moves to its tip.
// Reports Arrived when the line has its full length, and End when it has disappeared.
//
//   Beam  grows in the projectile's direction of flight
//   Whip  grows from one side of the field to the other side, through a monster
//   Vine  grows in a curve from the hero to a monster, and on to the edge of the screen
#define LINE_GROWTHS(X) X(Beam, 0) X(Whip, 1) X(Vine, 2)
ENUM(LineGrowth, int, LINE_GROWTHS)

class SkillFunction_Line_Grow : public SkillFunction_Line {
 public:
  LineGrowth growth = LineGrowth::Beam;
  int speedIndex = 3;
  int durationIndex = 0;    // the column with the seconds in which the line grows; 0: it grows to the end of its path
  int returnTimeIndex = 0;  // the column with the seconds for which the line keeps its full length
  int angle01Index = 0, angle02Index = 0;  // for a Whip: the columns with the smallest and the largest angle
  int bezierRatioIndex = 0;                // for a Vine: the column with the step from 0 to 1 between two of its points
  int midPointIndex = 0;                   // for a Vine: the column with the largest bend of its curve, in units
  float withdrawSpeed = 1;                 // how fast the line disappears; 1: as fast as it grows
  bool hitsToTheEnd = true;                // whether the line hits monsters while it disappears
  FIELDS_AFTER(SkillFunction_Line, growth, speedIndex, durationIndex, returnTimeIndex, angle01Index, angle02Index,
               bezierRatioIndex, midPointIndex, withdrawSpeed, hitsToTheEnd)
  void Execute() override;
  void SetDirection(Vec2 direction) override;

 protected:
  void OnFixedUpdate(float seconds) override;

 private:
  enum class Phase { None, Growing, Staying, Disappearing };
  void SetBeamPath(Vec2 direction);
  void SetWhipPath();
  void GetLine();  // sets the path of a vine
  Phase phase_ = Phase::None;
  float growSpeed_ = 0, remainingPhaseSeconds_ = 0;  // units per second, and seconds until the present phase ends
  float rootDistance_ = 0, tipDistance_ = 0;         // the two ends of the line, as distances from the path's start
};
