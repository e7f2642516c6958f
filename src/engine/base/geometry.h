// Vectors, rectangles, colours and transforms in two dimensions. The y axis points upwards. Angles are in degrees and
// grow counter-clockwise.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <string_view>

#include "engine/base/fields.h"

struct Vec2 {
  float x = 0, y = 0;

  bool operator==(const Vec2&) const = default;
  Vec2 operator+(Vec2 v) const { return {x + v.x, y + v.y}; }
  Vec2 operator-(Vec2 v) const { return {x - v.x, y - v.y}; }
  Vec2 operator-() const { return {-x, -y}; }
  Vec2 operator*(float f) const { return {x * f, y * f}; }
  Vec2 operator/(float f) const { return {x / f, y / f}; }
  Vec2& operator+=(Vec2 v) { return *this = *this + v; }
  Vec2& operator-=(Vec2 v) { return *this = *this - v; }
  Vec2& operator*=(float f) { return *this = *this * f; }
  Vec2 Times(Vec2 v) const { return {x * v.x, y * v.y}; }  // multiplies x by x and y by y
  float Dot(Vec2 v) const { return x * v.x + y * v.y; }
  float Cross(Vec2 v) const { return x * v.y - y * v.x; }
  float SquaredLength() const { return Dot(*this); }
  float Length() const { return std::sqrt(SquaredLength()); }
  Vec2 Normalized() const {  // a vector of length 1, or zero if this vector is too short to have a direction
    const float length = Length();
    return length > 1e-5f ? *this / length : Vec2();
  }
};
inline Vec2 operator*(float f, Vec2 v) { return v * f; }

inline constexpr float pi = 3.14159265358979f;
inline float ToRadians(float degrees) { return degrees * (pi / 180); }
inline float ToDegrees(float radians) { return radians * (180 / pi); }
inline float AngleOf(Vec2 direction) { return ToDegrees(std::atan2(direction.y, direction.x)); }
inline Vec2 DirectionOf(float degrees) { return {std::cos(ToRadians(degrees)), std::sin(ToRadians(degrees))}; }
inline float Lerp(float from, float to, float ratio) { return from + (to - from) * ratio; }
inline Vec2 Lerp(Vec2 from, Vec2 to, float ratio) { return from + (to - from) * ratio; }

struct Rect {
  Vec2 min, max;

  bool operator==(const Rect&) const = default;
  Vec2 Size() const { return max - min; }
  Vec2 Center() const { return (min + max) * 0.5f; }
  bool Contains(Vec2 p) const { return p.x >= min.x && p.x < max.x && p.y >= min.y && p.y < max.y; }
  bool Overlaps(const Rect& r) const {
    return min.x < r.max.x && r.min.x < max.x && min.y < r.max.y && r.min.y < max.y;
  }
  Rect ExpandedTo(Vec2 p) const {  // this rectangle, enlarged to contain the point
    return {{std::min(min.x, p.x), std::min(min.y, p.y)}, {std::max(max.x, p.x), std::max(max.y, p.y)}};
  }
  Rect Intersection(const Rect& r) const {
    const Vec2 low{std::max(min.x, r.min.x), std::max(min.y, r.min.y)};
    return {low, {std::max(low.x, std::min(max.x, r.max.x)), std::max(low.y, std::min(max.y, r.max.y))}};
  }
};

// In files, a colour is written "#rrggbb" or "#rrggbbaa".
struct Color {
  uint8_t r = 255, g = 255, b = 255, a = 255;

  bool operator==(const Color&) const = default;
  Color WithAlpha(float alpha) const { return {r, g, b, uint8_t(std::lround(std::clamp(alpha, 0.f, 1.f) * 255))}; }
  Color Times(Color c) const {
    const auto times = [](int x, int y) { return uint8_t((x * y + 127) / 255); };
    return {times(r, c.r), times(g, c.g), times(b, c.b), times(a, c.a)};
  }
  static bool Parse(std::string_view text, Color& color);  // returns false if the text isn't a colour
};
Color Lerp(Color from, Color to, float ratio);

// A transform that scales first, then rotates, and then moves by `translation`.
struct Matrix {
  float a = 1, b = 0, c = 0, d = 1;  // (a, b) and (c, d) are the transformed vectors (1, 0) and (0, 1)
  Vec2 translation;

  static Matrix Compose(Vec2 position, float degrees, Vec2 scale) {
    const Vec2 axis = degrees == 0 ? Vec2{1, 0} : DirectionOf(degrees);
    return {axis.x * scale.x, axis.y * scale.x, -axis.y * scale.y, axis.x * scale.y, position};
  }
  Vec2 TransformPoint(Vec2 p) const { return {a * p.x + c * p.y + translation.x, b * p.x + d * p.y + translation.y}; }
  Vec2 TransformVector(Vec2 v) const { return {a * v.x + c * v.y, b * v.x + d * v.y}; }
  Rect TransformBounds(const Rect& r) const;  // the smallest rectangle around the transformed corners of `r`
  Matrix operator*(const Matrix& m) const {   // applies `m` first, then this matrix
    const Vec2 x = TransformVector({m.a, m.b}), y = TransformVector({m.c, m.d});
    return {x.x, x.y, y.x, y.y, TransformPoint(m.translation)};
  }
  float Determinant() const { return a * d - b * c; }
  Matrix Inverse() const;  // a matrix of zeros if the determinant is 0
  float Rotation() const { return ToDegrees(std::atan2(b, a)); }
  Vec2 Scale() const {  // y is negative if the matrix mirrors
    const Vec2 x{a, b}, y{c, d};
    return {x.Length(), Determinant() < 0 ? -y.Length() : y.Length()};
  }
};

// In files, vectors and rectangles are lists: [x, y] and [left, bottom, right, top].
template <>
struct Codec<Vec2> {
  static bool Read(Vec2& value, const DataNode& node, DataSource source);
  static void Write(const Vec2& value, DataWriter& writer);
};
template <>
struct Codec<Rect> {
  static bool Read(Rect& value, const DataNode& node, DataSource source);
  static void Write(const Rect& value, DataWriter& writer);
};
template <>
struct Codec<Color> {
  static bool Read(Color& value, const DataNode& node, DataSource source);
  static void Write(const Color& value, DataWriter& writer);
};
