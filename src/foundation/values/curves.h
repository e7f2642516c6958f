// Geometry of movements: Bézier curves, rotations, throws and intersections.
#pragma once

#include "engine/base/geometry.h"

namespace Function {

// These functions return a point of a Bézier curve. `ratio` is 0 for the start of the curve, and 1 for its end.
Vec2 GetBezier(Vec2 start, Vec2 middle, Vec2 end, float ratio);
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 end, float ratio);
Vec2 GetBezier(Vec2 start, Vec2 middle01, Vec2 middle02, Vec2 middle03, Vec2 end, float ratio);
// Returns a point of a curve that bends towards `target`.
Vec2 GetBezierWithTarget(Vec2 start, Vec2 middle01, Vec2 target, Vec2 middle02, Vec2 end, float ratio);

inline float Angle(Vec2 start, Vec2 end) { return AngleOf(end - start); }
// Rotates `target` around `pivot`. The result is `distance` away from `pivot`.
Vec2 RotateTarget(Vec2 target, Vec2 pivot, float degrees, float distance);
// Calculates the position and velocity of a thrown object after `timeStep` seconds (Heun's method).
void Heuns(float timeStep, Vec2 position, Vec2 velocity, Vec2 gravity, Vec2& newPosition, Vec2& newVelocity);
// Finds the point where the line from a1 to a2 crosses the line from b1 to b2. Returns false if the lines don't cross.
bool GetIntersectPoint(Vec2 a1, Vec2 a2, Vec2 b1, Vec2 b2, Vec2& point);

}  // namespace Function
