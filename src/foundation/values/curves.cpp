#include "foundation/values/curves.h"

#include <algorithm>
#include <initializer_list>

namespace Function {

namespace {
// De Casteljau's algorithm: replaces each pair of neighbouring points by a point between them, until one is left.
Vec2 Bezier(std::initializer_list<Vec2> points, float ratio) {
  Vec2 reduced[5];
  std::copy(points.begin(), points.end(), reduced);
  for (size_t count = points.size(); count > 1; --count)
    for (size_t i = 0; i + 1 < count; ++i) reduced[i] = Lerp(reduced[i], reduced[i + 1], std::clamp(ratio, 0.f, 1.f));
  return reduced[0];
}
}  // namespace

Vec2 GetBezier(Vec2 start, Vec2 middle, Vec2 end, float ratio) { return Bezier({start, middle, end}, ratio); }
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 end, float ratio) {
  return Bezier({start, middle01, middle02, end}, ratio);
}
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 middle03, Vec2 end, float ratio) {
  return Bezier({start, middle01, middle02, middle03, end}, ratio);
}
Vec2 GetBezierWithTarget(Vec2 start, Vec2 middle01, Vec2 target, Vec2 middle02, Vec2 end, float ratio) {
  return Bezier({Bezier({start, middle01, target}, ratio), Bezier({target, middle02, end}, ratio)}, ratio);
}

Vec2 RotateTarget(Vec2 target, Vec2 pivot, float degrees, float distance) {
  return pivot + Matrix::Compose({}, degrees, {1, 1}).TransformVector((target - pivot).Normalized()) * distance;
}

void Heuns(float timeStep, Vec2 position, Vec2 velocity, Vec2 gravity, Vec2& newPosition, Vec2& newVelocity) {
  newVelocity = velocity + gravity * timeStep;
  newPosition = position + (velocity + newVelocity) * (timeStep / 2);
}

bool GetIntersectPoint(Vec2 a1, Vec2 a2, Vec2 b1, Vec2 b2, Vec2& point) {
  point = {};
  const Vec2 a = a2 - a1, b = b2 - b1, offset = a1 - b1;
  const float determinant = a.Cross(b);
  if (determinant == 0) return false;
  const float ratioOnA = b.Cross(offset) / determinant, ratioOnB = a.Cross(offset) / determinant;
  if (ratioOnA < 0 || ratioOnA > 1 || ratioOnB < 0 || ratioOnB > 1) return false;
  point = a1 + a * ratioOnA;
  return true;
}

}  // namespace Function
