#include "engine/base/curve.h"

#include <algorithm>

Curve::Curve(std::string name, std::vector<Vec2> points, std::vector<float> slopes)
    : points_(std::move(points)), slopes_(std::move(slopes)), name_(std::move(name)) {}

Curve::Curve(std::vector<Vec2> points) : points_(std::move(points)) {
  std::stable_sort(points_.begin(), points_.end(), [](Vec2 a, Vec2 b) { return a.x < b.x; });
  // The slope at a point is the harmonic mean of those to its neighbours, and level at a peak: a plain average would
  // swing past the points, and a speed or a strength could fall below zero between two that are not.
  for (size_t i = 0; i < points_.size(); ++i) {
    const auto slope = [&](size_t from) {
      const Vec2 step = points_[from + 1] - points_[from];
      return step.x > 0 ? step.y / step.x : 0;
    };
    const bool left = i > 0 && points_[i].x > points_[i - 1].x;
    const bool right = i + 1 < points_.size() && points_[i + 1].x > points_[i].x;
    const float before = left ? slope(i - 1) : right ? slope(i) : 0, after = right ? slope(i) : before;
    slopes_.push_back(before * after > 0 ? 2 * before * after / (before + after) : 0);
  }
}

const Curve* Curve::Named(std::string_view name) {
  static const Curve curves[] = {
      {"linear", {}, {}},
      {"easeIn", {{0, 0}, {1, 1}}, {0, 2}},
      {"easeOut", {{0, 0}, {1, 1}}, {2, 0}},
      {"easeInOut", {{0, 0}, {1, 1}}, {0, 0}},
      {"overshoot", {{0, 0}, {1, 1}}, {4.7f, 0}},  // up to 1.1
      // Four parabolas of a falling ball; two points at the same time make the corner where it meets the ground.
      {"bounce",
       {{0, 0}, {4 / 11.f, 1}, {4 / 11.f, 1}, {8 / 11.f, 1}, {8 / 11.f, 1}, {10 / 11.f, 1}, {10 / 11.f, 1}, {1, 1}},
       {0, 5.5f, -2.75f, 2.75f, -1.375f, 1.375f, -0.6875f, 0.6875f}},
      {"hold", {{0, 0}, {1, 0}, {1, 1}}, {0, 0, 0}},
  };
  for (const Curve& curve : curves)
    if (curve.name_ == name) return &curve;
  return nullptr;
}

float Curve::Along(float time) const {
  if (time < points_.front().x) return points_.front().y;
  if (time >= points_.back().x) return points_.back().y;
  size_t i = 1;
  while (points_[i].x <= time) ++i;
  const Vec2 from = points_[i - 1], to = points_[i];
  const float length = to.x - from.x, t = (time - from.x) / length, rest = 1 - t;
  return rest * rest * ((1 + 2 * t) * from.y + t * length * slopes_[i - 1]) +
         t * t * ((3 - 2 * t) * to.y - rest * length * slopes_[i]);
}

bool Codec<Curve>::Read(Curve& curve, const DataNode& node, DataStyle style) {
  if (node.IsText()) {
    const Curve* named = Curve::Named(node.text);
    if (named) curve = *named;
    return named;
  }
  std::vector<Vec2> points;
  if (!node.IsList() || !::Read(points, node, style) || points.empty()) return false;
  curve = Curve(std::move(points));
  return true;
}

void Codec<Curve>::Write(const Curve& curve, DataWriter& writer) {
  if (!curve.points_.empty() && curve.name_.empty()) return ::Write(curve.points_, writer);
  writer.Text(curve.name_.empty() ? "linear" : curve.name_);
}
