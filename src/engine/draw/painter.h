// The painter puts pictures, text and shapes on the screen, or into a picture file. Everything is collected and sent in
// few large batches. Without a window there is no painter, and nothing of the game may need one.
#pragma once

#include <span>
#include <string>

#include "engine/base/geometry.h"
#include "engine/draw/picture.h"
#include "engine/draw/text.h"

struct PaintStyle {
  Color tint;
  float flash = 0;        // 0..1: how much of it has the colour of the flash
  bool additive = false;  // adds light
  Color flashColor;       // white, if nothing else is said
};

class Painter {
 public:
  virtual ~Painter() = default;

  virtual Vec2 ScreenSize() const = 0;  // in pixels
  // What follows is placed by this map from units to pixels, y upwards, (0, 0) in the lower left of the screen.
  virtual void SetView(const Matrix& view) = 0;
  virtual const Matrix& View() const = 0;

  // The picture's pivot comes to the place's origin.
  virtual void Draw(const Picture& picture, const Matrix& place, const PaintStyle& style = {}) = 0;
  // A convex part of it, given in shares of its size: for gauges that fill, also around.
  virtual void DrawPart(const Picture& picture, std::span<const Vec2> part, const Matrix& place,
                        const PaintStyle& style = {}) = 0;
  // Stretched over a rectangle; its border keeps its size (a nine-slice).
  virtual void DrawStretched(const Picture& picture, const Rect& area, const Matrix& place,
                             const PaintStyle& style = {}) = 0;
  // The text's upper left comes to the place's origin; `area` wide if it is to be aligned.
  virtual void DrawText(const TextLayout& text, const TextStyle& style, const Matrix& place, float width,
                        const PaintStyle& paint = {}) = 0;

  virtual void FillPolygon(std::span<const Vec2> convex, const Matrix& place, Color color) = 0;
  virtual void DrawLine(std::span<const Vec2> points, float width, const Matrix& place, Color color,
                        bool closed = false) = 0;
  void FillRect(const Rect& area, const Matrix& place, Color color) {
    const Vec2 corners[] = {area.min, {area.max.x, area.min.y}, area.max, {area.min.x, area.max.y}};
    FillPolygon(corners, place, color);
  }

  // Nothing is drawn outside of an area (in units of the present view) until it is popped. Areas add up.
  virtual void PushClip(const Rect& area, const Matrix& place) = 0;
  virtual void PopClip() = 0;

  // What is drawn until the end of a fade is only seen so much, and as one picture: nobody's head shines through his
  // hat. Fades may lie in each other.
  virtual void BeginFade(float alpha) = 0;
  virtual void EndFade() = 0;
};
