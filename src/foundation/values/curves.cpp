/*
 * Calculates points on curves and simple movements without keeping any state. The GetBezier
 * functions differ in the number of control points and share GetBezierPoint, which also limits the
 * ratio to 0 to 1.
 */
#include "foundation/values/curves.h"

#include <algorithm>
#include <initializer_list>

namespace Function {

namespace {
// Returns a point of a Bézier curve with at most five control points (De Casteljau's algorithm).
Vec2 GetBezierPoint(std::initializer_list<Vec2> controlPoints, float ratio) {
  ratio = std::clamp(ratio, 0.f, 1.f);
  // Five is the most that the callers below pass. A longer list would write past the end.
  Vec2 points[5];
  std::copy(controlPoints.begin(), controlPoints.end(), points);
  // Each round replaces neighbours by a point between them, until one is left. For 0, 10, 0 at
  // ratio 0.5: first 5, 5, then 5. So the curve bends towards the middle point without reaching
  // it.
  for (size_t remainingCount = controlPoints.size(); remainingCount > 1; --remainingCount)
    for (size_t i = 0; i + 1 < remainingCount; ++i) points[i] = Lerp(points[i], points[i + 1], ratio);
  return points[0];
}
}  // namespace

Vec2 GetBezier(Vec2 start, Vec2 middle, Vec2 end, float ratio) { return GetBezierPoint({start, middle, end}, ratio); }
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 end, float ratio) {
  return GetBezierPoint({start, middle01, middle02, end}, ratio);
}
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 middle03, Vec2 end, float ratio) {
  return GetBezierPoint({start, middle01, middle02, middle03, end}, ratio);
}
// Blends from a curve that ends at `target` to one that starts there, so the result generally
// passes near the target, not through it.
Vec2 GetBezierWithTarget(Vec2 start, Vec2 middle01, Vec2 target, Vec2 middle02, Vec2 end, float ratio) {
  return GetBezierPoint(
      {GetBezierPoint({start, middle01, target}, ratio), GetBezierPoint({target, middle02, end}, ratio)}, ratio);
}

Vec2 RotateTarget(Vec2 target, Vec2 pivot, float degrees, float distance) {
  // Normalizing drops the old distance, so only the direction from the pivot counts.
  return pivot + Matrix::Compose({}, degrees, {1, 1}).TransformVector((target - pivot).Normalized()) * distance;
}

void Heuns(float timeStep, Vec2 position, Vec2 velocity, Vec2 gravity, Vec2& newPosition, Vec2& newVelocity) {
  newVelocity = velocity + gravity * timeStep;
  // The mean of both velocities is exact for constant gravity: from rest, with gravity -10 and 2
  // seconds, (0 - 20) * 1 = -20.
  newPosition = position + (velocity + newVelocity) * (timeStep / 2);
}

bool GetIntersectPoint(Vec2 startA, Vec2 endA, Vec2 startB, Vec2 endB, Vec2& point) {
  point = {};
  const Vec2 directionA = endA - startA, directionB = endB - startB, offset = startA - startB;
  const float determinant = directionA.Cross(directionB);
  const bool areParallel = determinant == 0;
  // Lines that lie on top of each other also end here, and count as not crossing.
  if (areParallel) return false;
  // Each ratio is the crossing's position along its line. For (0,0)-(4,0) and (1,-1)-(1,1),
  // ratioOnA is 2 / 8 = 0.25, which gives (1,0).
  const float ratioOnA = directionB.Cross(offset) / determinant, ratioOnB = directionA.Cross(offset) / determinant;
  const bool isOnBoth = ratioOnA >= 0 && ratioOnA <= 1 && ratioOnB >= 0 && ratioOnB <= 1;
  if (!isOnBoth) return false;
  point = startA + directionA * ratioOnA;
  return true;
}

}  // namespace Function
