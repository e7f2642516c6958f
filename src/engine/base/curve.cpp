/*
 * Evaluates curves as cubic Hermite splines, from sorted points and one slope for each point. The
 * public constructor derives the slopes from the points; the named curves bring their own.
 * Interpolate needs at least one point, so GetValue handles the empty, linear curve before it. The
 * Codec reads a name or a list of points, and writes back whichever the curve has.
 */
#include "engine/base/curve.h"

#include <algorithm>

Curve::Curve(std::string name, std::vector<Vec2> points, std::vector<float> slopes)
    : points_(std::move(points)), slopes_(std::move(slopes)), name_(std::move(name)) {}

Curve::Curve(std::vector<Vec2> points) : points_(std::move(points)) {
  // A stable sort keeps points with the same time in the given order, which decides the direction
  // of a jump.
  std::stable_sort(points_.begin(), points_.end(), [](Vec2 a, Vec2 b) { return a.x < b.x; });
  // Chooses the slopes so that the curve has no overshoot (monotone cubic interpolation).
  for (size_t i = 0; i < points_.size(); ++i) {
    const auto slopeToNextPoint = [&](size_t index) {
      const Vec2 offset = points_[index + 1] - points_[index];
      return offset.x > 0 ? offset.y / offset.x : 0;
    };
    // Points with the same time don't count as neighbors, so the slopes on both sides of a jump
    // are independent.
    const bool hasPrevious = i > 0 && points_[i].x > points_[i - 1].x;
    const bool hasNext = i + 1 < points_.size() && points_[i + 1].x > points_[i].x;
    const float previousSlope = hasPrevious ? slopeToNextPoint(i - 1) : hasNext ? slopeToNextPoint(i) : 0;
    const float nextSlope = hasNext ? slopeToNextPoint(i) : previousSlope;
    const bool isPeak = previousSlope * nextSlope <= 0;
    // The harmonic mean stays close to the flatter side: slopes 1 and 3 give 1.5. For opposite
    // signs or a zero slope, isPeak chooses 0, which also avoids a division by zero.
    slopes_.push_back(isPeak ? 0 : 2 * previousSlope * nextSlope / (previousSlope + nextSlope));
  }
}

const Curve* Curve::FindByName(std::string_view name) {
  using Points = std::vector<Vec2>;
  using Slopes = std::vector<float>;
  static const Curve curves[] = {
      {"linear", Points{}, Slopes{}},
      {"easeIn", Points{{0, 0}, {1, 1}}, Slopes{0, 2}},
      {"easeOut", Points{{0, 0}, {1, 1}}, Slopes{2, 0}},
      {"easeInOut", Points{{0, 0}, {1, 1}}, Slopes{0, 0}},
      {"overshoot", Points{{0, 0}, {1, 1}}, Slopes{4.7f, 0}},  // the highest value is 1.1
      // A ball that falls and bounces three times. Where the ball hits the ground, two points have the same position
      // but different slopes.
      {"bounce",
       Points{
           {0, 0}, {4 / 11.f, 1}, {4 / 11.f, 1}, {8 / 11.f, 1}, {8 / 11.f, 1}, {10 / 11.f, 1}, {10 / 11.f, 1}, {1, 1}},
       Slopes{0, 5.5f, -2.75f, 2.75f, -1.375f, 1.375f, -0.6875f, 0.6875f}},
      {"hold", Points{{0, 0}, {1, 0}, {1, 1}}, Slopes{0, 0, 0}},
  };
  for (const Curve& curve : curves)
    if (curve.name_ == name) return &curve;
  return nullptr;
}

float Curve::Interpolate(float time) const {
  if (time < points_.front().x) return points_.front().y;
  if (time >= points_.back().x) return points_.back().y;
  // The two returns above guarantee that a later point exists, so the search stays in range and
  // `duration` is greater than 0.
  size_t nextIndex = 1;
  while (points_[nextIndex].x <= time) ++nextIndex;
  const Vec2 previousPoint = points_[nextIndex - 1], nextPoint = points_[nextIndex];
  const float previousSlope = slopes_[nextIndex - 1], nextSlope = slopes_[nextIndex];
  const float duration = nextPoint.x - previousPoint.x;
  const float progress = (time - previousPoint.x) / duration, remaining = 1 - progress;
  // A cubic Hermite spline.
  return remaining * remaining * ((1 + 2 * progress) * previousPoint.y + progress * duration * previousSlope) +
         progress * progress * ((3 - 2 * progress) * nextPoint.y - remaining * duration * nextSlope);
}

bool Codec<Curve>::Read(Curve& curve, const DataNode& node, DataSource source) {
  if (node.IsText()) {
    const Curve* named = Curve::FindByName(node.text);
    if (named) curve = *named;
    return named;
  }
  std::vector<Vec2> points;
  // An empty list is refused, because a curve without points would be linear.
  if (!node.IsList() || !::Read(points, node, source) || points.empty()) return false;
  curve = Curve(std::move(points));
  return true;
}

void Codec<Curve>::Write(const Curve& curve, DataWriter& writer) {
  if (!curve.points_.empty() && curve.name_.empty()) return ::Write(curve.points_, writer);
  writer.Text(curve.name_.empty() ? "linear" : curve.name_);
}
