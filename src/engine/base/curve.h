// A Curve gives a value for each time: an easing from 0 to 1, or a line through any series of points. Templates name a
// curve ("easeOut") or write its points as [time, value]: [[0, 0], [0.6, 1.2], [1, 1]]. Between two points, the curve
// is smooth and stays between the values of both points. If two points have the same time, the value jumps there.
#pragma once

#include <string>
#include <vector>

#include "engine/base/data.h"
#include "engine/base/geometry.h"

class Curve {
 public:
  Curve() = default;                         // linear
  explicit Curve(std::vector<Vec2> points);  // x is the time, y the value; in any order
  // Returns one of the curves "linear", "easeIn", "easeOut", "easeInOut", "overshoot", "bounce" and "hold". Returns
  // null for any other name.
  static const Curve* FindByName(std::string_view name);

  // Returns the value at `time`. The value is constant before the first point and after the last point.
  float GetValue(float time) const { return points_.empty() ? time : Interpolate(time); }

 private:
  friend struct Codec<Curve>;
  Curve(std::string name, std::vector<Vec2> points, std::vector<float> slopes);
  float Interpolate(float time) const;
  std::vector<Vec2> points_;   // empty for a linear curve
  std::vector<float> slopes_;  // one for each point
  std::string name_;
};

template <>
struct Codec<Curve> {
  static bool Read(Curve& curve, const DataNode& node, DataSource source);
  static void Write(const Curve& curve, DataWriter& writer);
};
