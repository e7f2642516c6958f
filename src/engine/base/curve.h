// A curve gives a value for each time: an easing from 0 to 1, or a line through any series of points. Templates name a
// curve ("easeOut") or write its points as [time, value]: [[0, 0], [0.6, 1.2], [1, 1]]. Between two points the curve is
// smooth and stays between their values, so it goes beyond 1 only if a point does. Two points with the same time make
// the value jump.
#pragma once

#include <string>
#include <vector>

#include "engine/base/data.h"
#include "engine/base/geometry.h"

class Curve {
 public:
  Curve() = default;                         // linear
  explicit Curve(std::vector<Vec2> points);  // x is the time, y the value; in any order
  // Returns the curve named "linear", "easeIn", "easeOut", "easeInOut", "overshoot", "bounce" or "hold", or null for
  // any other name.
  static const Curve* FindByName(std::string_view name);

  // The value at this time. Before the first point and after the last one, it is the value of that point. A linear
  // curve continues beyond 0 and 1.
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
  static bool Read(Curve& curve, const DataNode& node, DataStyle style);
  static void Write(const Curve& curve, DataWriter& writer);
};
