// Draws pictures, text and shapes on the screen or into a picture file. Everything is collected and drawn in a few
// large batches. Without a window there is no painter, and the rules of the game must not need one.
#pragma once

#include <span>
#include <string>

#include "engine/base/geometry.h"
#include "engine/draw/picture.h"
#include "engine/draw/text.h"

struct PaintStyle {
  Color tint;
  float flash = 0;        // 0..1: how much of flashColor is mixed in
  bool additive = false;  // additive blending
  Color flashColor;       // white by default
};

class Painter {
 public:
  virtual ~Painter() = default;

  virtual Vec2 ScreenSize() const = 0;  // in pixels
  // Everything drawn from now on is mapped from units to pixels by this matrix. y grows upwards, and (0, 0) is the
  // lower left of the screen.
  virtual void SetView(const Matrix& view) = 0;
  virtual const Matrix& View() const = 0;

  // The picture's pivot is drawn at the origin of `place`.
  virtual void Draw(const Picture& picture, const Matrix& place, const PaintStyle& style = {}) = 0;
  // Draws only a convex part, whose points are given as shares of the picture's size. For gauges that fill, also in a
  // circle.
  virtual void DrawPart(const Picture& picture, std::span<const Vec2> part, const Matrix& place,
                        const PaintStyle& style = {}) = 0;
  // Stretched to a rectangle. The border keeps its size (a nine-slice).
  virtual void DrawStretched(const Picture& picture, const Rect& area, const Matrix& place,
                             const PaintStyle& style = {}) = 0;
  // The text's upper left is drawn at the origin of `place`. `width` is that of the area for aligned texts.
  virtual void DrawText(const TextLayout& text, const TextStyle& style, const Matrix& place, float width,
                        const PaintStyle& paint = {}) = 0;

  virtual void FillPolygon(std::span<const Vec2> convex, const Matrix& place, Color color) = 0;
  virtual void DrawLine(std::span<const Vec2> points, float width, const Matrix& place, Color color,
                        bool closed = false) = 0;
  void FillRect(const Rect& area, const Matrix& place, Color color) {
    const Vec2 corners[] = {area.min, {area.max.x, area.min.y}, area.max, {area.min.x, area.max.y}};
    FillPolygon(corners, place, color);
  }

  // Limits drawing to an area, in units of the present view, until PopClip. Inside of another clip, both limits apply.
  virtual void PushClip(const Rect& area, const Matrix& place) = 0;
  virtual void PopClip() = 0;

  // Everything drawn until EndFade becomes transparent as one picture. So parts that overlap, such as a head and its
  // hat, don't shine through each other. Fades may be nested.
  virtual void BeginFade(float alpha) = 0;
  virtual void EndFade() = 0;
};
