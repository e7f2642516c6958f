#include "engine/base/curve.h"

#include <algorithm>

Curve::Curve(std::string name, std::vector<Vec2> points, std::vector<float> slopes)
    : points_(std::move(points)), slopes_(std::move(slopes)), name_(std::move(name)) {}

Curve::Curve(std::vector<Vec2> points) : points_(std::move(points)) {
  std::stable_sort(points_.begin(), points_.end(), [](Vec2 a, Vec2 b) { return a.x < b.x; });
  // The slope at a point is the harmonic mean of the slopes to its two neighbours, and 0 at a peak. With a plain
  // average, the curve would go beyond the points, so a speed could become negative between two positive values.
  for (size_t i = 0; i < points_.size(); ++i) {
    const auto slopeAfter = [&](size_t from) {
      const Vec2 step = points_[from + 1] - points_[from];
      return step.x > 0 ? step.y / step.x : 0;
    };
    const bool hasPrevious = i > 0 && points_[i].x > points_[i - 1].x;
    const bool hasNext = i + 1 < points_.size() && points_[i + 1].x > points_[i].x;
    const float previousSlope = hasPrevious ? slopeAfter(i - 1) : hasNext ? slopeAfter(i) : 0;
    const float nextSlope = hasNext ? slopeAfter(i) : previousSlope;
    const bool isPeak = previousSlope * nextSlope <= 0;
    slopes_.push_back(isPeak ? 0 : 2 * previousSlope * nextSlope / (previousSlope + nextSlope));
  }
}

const Curve* Curve::FindByName(std::string_view name) {
  static const Curve curves[] = {
      {"linear", {}, {}},
      {"easeIn", {{0, 0}, {1, 1}}, {0, 2}},
      {"easeOut", {{0, 0}, {1, 1}}, {2, 0}},
      {"easeInOut", {{0, 0}, {1, 1}}, {0, 0}},
      {"overshoot", {{0, 0}, {1, 1}}, {4.7f, 0}},  // the highest value is 1.1
      // Four parabolas, as of a ball that bounces. Two points with the same time allow a sharp corner at each bounce.
      {"bounce",
       {{0, 0}, {4 / 11.f, 1}, {4 / 11.f, 1}, {8 / 11.f, 1}, {8 / 11.f, 1}, {10 / 11.f, 1}, {10 / 11.f, 1}, {1, 1}},
       {0, 5.5f, -2.75f, 2.75f, -1.375f, 1.375f, -0.6875f, 0.6875f}},
      {"hold", {{0, 0}, {1, 0}, {1, 1}}, {0, 0, 0}},
  };
  for (const Curve& curve : curves)
    if (curve.name_ == name) return &curve;
  return nullptr;
}

float Curve::Interpolate(float time) const {
  if (time < points_.front().x) return points_.front().y;
  if (time >= points_.back().x) return points_.back().y;
  size_t i = 1;
  while (points_[i].x <= time) ++i;
  const Vec2 from = points_[i - 1], to = points_[i];
  const float length = to.x - from.x, t = (time - from.x) / length, remaining = 1 - t;
  return remaining * remaining * ((1 + 2 * t) * from.y + t * length * slopes_[i - 1]) +
         t * t * ((3 - 2 * t) * to.y - remaining * length * slopes_[i]);
}

bool Codec<Curve>::Read(Curve& curve, const DataNode& node, DataStyle style) {
  if (node.IsText()) {
    const Curve* named = Curve::FindByName(node.text);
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
