// Long projectiles, such as beams, whips and vines. They hit all monsters that they touch.
//
// `firstSegment` is the picture that is repeated along the line. `root` and `tip` are objects at the line's two ends.
#pragma once

#include <vector>

#include "battle/skills/skill_part.h"
#include "engine/world/template.h"

class Collider;

class SkillFunction_Line : public SkillFunction {
 public:
  Ref<Object> firstSegment, root, tip;
  float segmentLength = 1;       // the length of the picture in units
  bool hasSingleSegment = true;  // true: one segment is stretched to the whole length
  FIELDS(firstSegment, root, tip, segmentLength, hasSingleSegment)
  void Initialize(SkillController& skillController) override;
  void Clear() override;

 protected:
  void BeginPath(Vec2 start);  // replaces the path by a new one, which begins with this point
  void AddPathPoint(Vec2 point);
  // Sets the section of the path that the line covers. The parameters are distances from the path's start.
  void SetLength(float startDistance, float endDistance);
  float PathLength() const { return path_.empty() ? 0 : path_.back().distance; }
  Collider* collider_ = nullptr;

  Vec2 GetPointAtDistance(float distance) const;  // returns the point at this distance from the path's start

 private:
  struct Point {
    Vec2 position;
    float distance;  // from the path's start
  };
  void StretchSegment(Object& segment, float startDistance, float endDistance) const;
  std::vector<Point> path_;
  std::vector<Object*> segments_;
};

// A line between two moving objects, `leftEnd` and `rightEnd`.
class SkillFunction_Line_Between : public SkillFunction_Line {
 public:
  Ref<Object> leftEnd, rightEnd;
  FIELDS_AFTER(SkillFunction_Line, leftEnd, rightEnd)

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
  int speedColumn = 3;
  int growDurationColumn = 0;  // the column with the seconds of growth; 0: the line grows to the end of its path
  int stayTimeColumn = 0;      // the column with the seconds for which the line keeps its full length
  int minAngleColumn = 0, maxAngleColumn = 0;  // for a Whip: the columns with the smallest and the largest angle
  int bezierRatioColumn = 0;          // for a Vine: the column with the distance between its points; 1: the whole curve
  int maxBendColumn = 0;              // for a Vine: the column with the largest bend of its curve, in units
  float withdrawSpeedFactor = 1;      // how fast the line disappears; 1: as fast as it grows
  bool hitsWhileDisappearing = true;  // whether the line hits monsters while it disappears
  FIELDS_AFTER(SkillFunction_Line, growth, speedColumn, growDurationColumn, stayTimeColumn, minAngleColumn,
               maxAngleColumn, bezierRatioColumn, maxBendColumn, withdrawSpeedFactor, hitsWhileDisappearing)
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
  float growSpeed_ = 0, remainingPhaseSeconds_ = 0;    // units per second, and seconds until the present phase ends
  float lineStartDistance_ = 0, lineEndDistance_ = 0;  // the two ends of the line, as distances from the path's start
};
