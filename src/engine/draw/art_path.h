// The outline of a shape: SVG path data, or one of the short forms "circle x y r", "ellipse x y rx ry [turn]", "box x y
// width height [radius]". Everything is stored as lines and cubic curves, so that any matrix can be applied. y grows
// downwards.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"

class ArtPath {
 public:
  // False if the text has an error. What could be read before it is kept.
  bool Parse(std::string_view text);
  void Place(const Matrix& matrix);
  void Add(const ArtPath& other) { steps_.insert(steps_.end(), other.steps_.begin(), other.steps_.end()); }
  Rect Bounds() const;
  std::string Text() const;  // as path data

 private:
  struct Step {
    char command;    // M, L, C or Z
    Vec2 points[3];  // the last one in use is the end point
  };
  void Move(Vec2 p) { steps_.push_back({'M', {p}}); }
  void Line(Vec2 p) { steps_.push_back({'L', {p}}); }
  void Curve(Vec2 a, Vec2 b, Vec2 p) { steps_.push_back({'C', {a, b, p}}); }
  void Close() { steps_.push_back({'Z', {}}); }
  void Arc(Vec2 from, Vec2 radius, float turn, bool large, bool sweep, Vec2 to);
  void Ellipse(Vec2 center, Vec2 radius, float turn);
  void Box(Vec2 corner, Vec2 size, float radius);
  std::vector<Step> steps_;
};
