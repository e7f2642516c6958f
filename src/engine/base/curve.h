// How a value goes from 0 to 1 (easing), or along any series of points. Templates name a curve ("easeOut") or write its
// points: [[0, 0], [0.6, 1.2], [1, 1]]. The curve between two points is smooth and stays between their values, so it
// overshoots only where a point does. Two points at the same time are a jump.
#pragma once

#include <string>
#include <vector>

#include "engine/base/data.h"
#include "engine/base/geometry.h"

class Curve {
 public:
  Curve() = default;                                 // linear
  explicit Curve(std::vector<Vec2> points);          // (time, value), in any order
  static const Curve* Named(std::string_view name);  // linear, easeIn, easeOut, easeInOut, overshoot, bounce, hold

  // Before the first and after the last point, the value stays as it is there. A linear curve goes on.
  float At(float time) const { return points_.empty() ? time : Along(time); }

 private:
  friend struct Codec<Curve>;
  Curve(std::string name, std::vector<Vec2> points, std::vector<float> slopes);
  float Along(float time) const;
  std::vector<Vec2> points_;   // empty for a linear curve
  std::vector<float> slopes_;  // at each point
  std::string name_;
};

template <>
struct Codec<Curve> {
  static bool Read(Curve& curve, const DataNode& node, DataStyle style);
  static void Write(const Curve& curve, DataWriter& writer);
};
