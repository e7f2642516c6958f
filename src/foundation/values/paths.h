// Geometry for movements: Bézier curves from start to end, where the ratio goes from 0 to 1, rotations, throws and
// intersections. Only the first function is used yet.
#pragma once

#include "engine/base/geometry.h"

namespace Function {

Vec2 GetBezier(Vec2 start, Vec2 middle, Vec2 end, float ratio);
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 end, float ratio);
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 middle03, Vec2 end, float ratio);
Vec2 GetBezierWithTarget(Vec2 start, Vec2 middle01, Vec2 target, Vec2 middle02, Vec2 end,
                         float ratio);  // passes near the target

inline float Angle(Vec2 start, Vec2 end) { return AngleOf(end - start); }
Vec2 RotateTarget(Vec2 target, Vec2 pivot, float degrees,
                  float distance);  // rotated around the pivot, and placed at this distance from it
void Heuns(float timeStep, Vec2 position, Vec2 velocity, Vec2 gravity, Vec2& newPosition, Vec2& newVelocity);
bool GetIntersectPoint(Vec2 a1, Vec2 a2, Vec2 b1, Vec2 b2, Vec2& point);  // of two segments; false if they are parallel

}  // namespace Function
