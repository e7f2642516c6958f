// Draws pictures, texts and shapes. The rules of the game must not use a Painter, because the rules also run without a
// window.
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
  // Sets the matrix that converts units to pixels. Pixel (0, 0) is the lower left of the screen, and y grows upwards.
  virtual void SetView(const Matrix& view) = 0;
  virtual const Matrix& View() const = 0;

  // Draws the picture with its pivot at the origin of `transform`.
  virtual void Draw(const Picture& picture, const Matrix& transform, const PaintStyle& style = {}) = 0;
  // Draws a part of the picture, such as the filled part of a progress bar. `cornerRatios` are the corners of a convex
  // polygon: (0, 0) is the lower left of the picture and (1, 1) the upper right.
  virtual void DrawPicturePart(const Picture& picture, std::span<const Vec2> cornerRatios, const Matrix& transform,
                               const PaintStyle& style = {}) = 0;
  // Stretches the picture to a rectangle. The border of a nine-slice keeps its width.
  virtual void DrawStretched(const Picture& picture, const Rect& area, const Matrix& transform,
                             const PaintStyle& style = {}) = 0;
  // Draws the text with its upper left corner at the origin of `transform`. The lines are aligned within `width`.
  virtual void DrawText(const TextLayout& text, const TextStyle& style, const Matrix& transform, float width,
                        const PaintStyle& paint = {}) = 0;

  virtual void FillPolygon(std::span<const Vec2> convex, const Matrix& transform, Color color) = 0;
  virtual void DrawLine(std::span<const Vec2> points, float width, const Matrix& transform, Color color,
                        bool closed = false) = 0;
  void FillRect(const Rect& area, const Matrix& transform, Color color) {
    const Vec2 corners[] = {area.min, {area.max.x, area.min.y}, area.max, {area.min.x, area.max.y}};
    FillPolygon(corners, transform, color);
  }

  // Nothing is drawn outside of `area` until PopClip is called. Clips may be nested.
  virtual void PushClip(const Rect& area, const Matrix& transform) = 0;
  virtual void PopClip() = 0;

  // Everything that is drawn between BeginOpacityGroup and EndOpacityGroup becomes transparent together, like a single
  // picture. Opacity groups may be nested.
  virtual void BeginOpacityGroup(float alpha) = 0;
  virtual void EndOpacityGroup() = 0;
};
