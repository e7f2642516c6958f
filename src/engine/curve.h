// How a value goes from 0 to 1, or along any path of points. Templates name a curve ("easeOut") or write its points.
#pragma once

#include <string>
#include <vector>

#include "engine/data.h"
#include "engine/geometry.h"

class Curve {
 public:
  Curve() = default;                          // linear
  explicit Curve(std::vector<Vec2> points);   // (time, value), smooth through all of them
  static const Curve* Named(std::string_view name);  // linear, easeIn, easeOut, easeInOut, overshoot, bounce, hold

  float At(float time) const;  // beyond its ends: the value there; a linear curve goes on
  float Length() const;        // the time of its last point

 private:
  friend struct Codec<Curve>;
  std::vector<Vec2> points_;   // none: linear
  std::vector<float> slopes_;
  std::string name_;
};

template <>
struct Codec<Curve> {
  static bool Read(Curve& curve, const DataNode& node, DataStyle style);
  static void Write(const Curve& curve, DataWriter& writer);
};
