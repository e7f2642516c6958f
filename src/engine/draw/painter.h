// Draws pictures, texts and shapes on the screen or into a picture file. All shapes of a frame are collected and then
// drawn in a few large batches. Without a window there is no painter, so the rules of the game must not depend on it.
#pragma once

#include <span>
#include <string>

#include "engine/base/geometry.h"
#include "engine/draw/picture.h"
#include "engine/draw/text_layout.h"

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
  // Sets the matrix that maps units to pixels for everything that is drawn from now on. y grows upwards, and (0, 0) is
  // the lower left of the screen.
  virtual void SetView(const Matrix& view) = 0;
  virtual const Matrix& View() const = 0;

  // Draws the picture with its pivot at the origin of `transform`.
  virtual void Draw(const Picture& picture, const Matrix& transform, const PaintStyle& style = {}) = 0;
  // Draws only a convex part of the picture, for gauges that fill in a line or in a circle. The points of `part` are
  // relative to the picture's size, from (0, 0) at the lower left to (1, 1).
  virtual void DrawPart(const Picture& picture, std::span<const Vec2> part, const Matrix& transform,
                        const PaintStyle& style = {}) = 0;
  // Draws the picture stretched to a rectangle. The picture's border keeps its size (a nine-slice).
  virtual void DrawStretched(const Picture& picture, const Rect& area, const Matrix& transform,
                             const PaintStyle& style = {}) = 0;
  // Draws the text with its upper left at the origin of `transform`. `width` is the width of the area in which the text
  // is aligned.
  virtual void DrawText(const TextLayout& text, const TextStyle& style, const Matrix& transform, float width,
                        const PaintStyle& paint = {}) = 0;

  virtual void FillPolygon(std::span<const Vec2> convex, const Matrix& transform, Color color) = 0;
  virtual void DrawLine(std::span<const Vec2> points, float width, const Matrix& transform, Color color,
                        bool closed = false) = 0;
  void FillRect(const Rect& area, const Matrix& transform, Color color) {
    const Vec2 corners[] = {area.min, {area.max.x, area.min.y}, area.max, {area.min.x, area.max.y}};
    FillPolygon(corners, transform, color);
  }

  // Limits drawing to an area until PopClip is called. If another clip is active, both limits apply.
  virtual void PushClip(const Rect& area, const Matrix& transform) = 0;
  virtual void PopClip() = 0;

  // Everything that is drawn until EndFade is called becomes transparent as one picture. So overlapping parts, such as
  // a head and its hat, don't shine through each other. Fades may be nested.
  virtual void BeginFade(float alpha) = 0;
  virtual void EndFade() = 0;
};
