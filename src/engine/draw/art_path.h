// The outline of a shape, made of lines and cubic curves. y grows downwards.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/geometry.h"

class ArtPath {
 public:
  // Adds an outline. `text` is SVG path data, "circle x y r", "ellipse x y rx ry [angle]" or "box x y width height
  // [radius]". Returns false if `text` has an error.
  bool Parse(std::string_view text);
  void Transform(const Matrix& matrix);
  void Add(const ArtPath& other) { commands_.insert(commands_.end(), other.commands_.begin(), other.commands_.end()); }
  Rect Bounds() const;
  std::string Text() const;  // returns the outline as SVG path data

 private:
  struct Command {
    char letter;     // M, L, C or Z
    Vec2 points[3];  // for C: two handles and the end point; for M and L: only the end point
  };
  // These functions add to the outline.
  void Move(Vec2 p) { commands_.push_back({'M', {p}}); }
  void Line(Vec2 p) { commands_.push_back({'L', {p}}); }
  void Curve(Vec2 a, Vec2 b, Vec2 p) { commands_.push_back({'C', {a, b, p}}); }
  void Close() { commands_.push_back({'Z', {}}); }
  void Arc(Vec2 from, Vec2 radius, float rotation, bool large, bool sweep, Vec2 to);
  void Ellipse(Vec2 center, Vec2 radii, float rotation);
  void Box(Vec2 min, Vec2 size, float cornerRadius);
  std::vector<Command> commands_;
};
