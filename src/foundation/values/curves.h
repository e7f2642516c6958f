// Geometry of movements: Bézier curves, rotations, throws and intersections. The ratio of a curve is 0 at its start and
// 1 at its end.
#pragma once

#include "engine/base/geometry.h"

namespace Function {

Vec2 GetBezier(Vec2 start, Vec2 middle, Vec2 end, float ratio);
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 end, float ratio);
// A curve that passes near the target.
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 middle03, Vec2 end, float ratio);
Vec2 GetBezierWithTarget(Vec2 start, Vec2 middle01, Vec2 target, Vec2 middle02, Vec2 end, float ratio);

inline float Angle(Vec2 start, Vec2 end) { return AngleOf(end - start); }
// Rotates the target around the pivot, and returns the point in this direction with this distance from the pivot.
Vec2 RotateTarget(Vec2 target, Vec2 pivot, float degrees, float distance);
// One step of a throw by Heun's method.
void Heuns(float timeStep, Vec2 position, Vec2 velocity, Vec2 gravity, Vec2& newPosition, Vec2& newVelocity);
// Finds the point in which the segments a1-a2 and b1-b2 intersect. Returns false if there is none.
bool GetIntersectPoint(Vec2 a1, Vec2 a2, Vec2 b1, Vec2 b2, Vec2& point);

}  // namespace Function
