// Everything visible in the world, and the cameras. Widgets are drawn by their canvas (widget.h).
//
// Lengths are in world units. One world unit is 100 units of art or text, so a text of size 40 is 0.4 high.
#pragma once

#include <string>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/world/object.h"

// Visuals are sorted by layer, then by order, then by depth (z; larger ones behind), then by their order in the tree.
// assets/layers.json has the names of the layers, in their order. A visual that is switched off isn't drawn.
class Visual : public Component {
 public:
  virtual void Draw(Painter& painter) const = 0;

  static constexpr float artUnit = 0.01f;  // in world units

  std::string layer = "Object";
  int order = 0;
  Color tint;
  float flash = 0;   // 0..1: how much of flashColor is mixed in, for example at a hit
  Color flashColor;  // white
  bool additive = false;
  FIELDS(layer, order, tint, flash, flashColor, additive)

 protected:
  PaintStyle Style() const { return {tint, flash, additive, flashColor}; }
};

// No template uses it yet. Keeps all visuals on and below its object together: other objects are drawn before or after
// all of them. Within the group, the usual order applies.
class VisualGroup : public Component {
 public:
  std::string layer = "Object";
  int order = 0;
  FIELDS(layer, order)
};

// How everything on and below its object is drawn, while the rules go on as if it weren't there. What moves by fixed
// steps is seen where it will have got to since the last one, or it would stand and hop in slow motion.
class Appearance : public Component {
 public:
  Vec2 velocity;    // units a game second; 0: goes with whatever it is part of
  float alpha = 1;  // how much of it is seen
  static Appearance& GetOrAdd(Object& object);

  void SlideInFrom(Vec2 way);   // it is seen so far from its place now, and there within a moment
  Vec2 GetSlideOffset() const;  // how far it still is

 private:
  Vec2 slideOffset_;
  double slideStart_ = 0;
};

class Sprite : public Visual {
 public:
  void Draw(Painter& painter) const override;
  void SetPicture(std::string_view name) { picture = name, loaded_ = nullptr; }
  void Replace(std::string_view name);  // shows another picture until it is called with ""

  std::string picture;
  Vec2 size;  // 0: the picture's own size; otherwise stretched, without its borders
  bool mirrored = false;
  bool tiled = false;  // repeated to both sides as far as the camera sees, every second one mirrored
  std::string beside;  // another picture to use for the repetitions
  FIELDS_AFTER(Visual, picture, size, mirrored, tiled, beside)

 private:
  void DrawOn(Painter& painter, const Matrix& place) const;

  std::string replacement_;
  mutable const Picture* loaded_ = nullptr;
};

// Only a sample uses it yet.
class LineVisual : public Visual {
 public:
  void Draw(Painter& painter) const override;
  std::vector<Vec2> points;
  float width = 0.1f;
  FIELDS_AFTER(Visual, points, width)
};

// A text, centred at its object.
class TextVisual : public Visual {
 public:
  void Draw(Painter& painter) const override;
  void SetText(std::string changed) { text = std::move(changed), stale_ = true; }
  void SetStyle(const TextStyle& changed) { style = changed, stale_ = true; }
  std::string text;
  TextStyle style;
  FIELDS_AFTER(Visual, text, style)

 private:
  mutable bool stale_ = true;
  mutable TextLayout layout_;
};

// Shows the world around its object. Several cameras draw over each other, by `order`.
class Camera : public Component {
 public:
  float halfHeight = 10;  // half the height of the visible area, in units, on a 9:16 screen
  bool keepWidth = true;  // on other screens, more height (or width) is visible, but never less than on 9:16
  int order = 0;
  std::vector<std::string> layers;  // empty: all
  FIELDS(halfHeight, keepWidth, order, layers)

  Matrix View(Vec2 screenSize) const;  // maps the world to pixels
  Vec2 ScreenToWorld(Vec2 pixel) const;
  Vec2 WorldToScreen(Vec2 point) const;
  Rect VisibleArea() const;  // visible part of the world; for a rotated camera, the bounds of it
  void Draw(Painter& painter) const;

  static const std::vector<Camera*>& All(World& world);  // the shown cameras, in the order of drawing

  Handle<Object> eye;  // if set, the view is drawn from there: so the picture can shake, and everything else stays

 protected:
  void OnShown() override;
  void OnHidden() override;

 private:
  Matrix View(Vec2 screenSize, const Object& from) const;
};

// The size of the screen. Also used without a window.
struct Screen {
  Vec2 size{1080, 1920};
  static Screen& Get();
};

// Draws an object and everything below it that is on one of these layers. If `layers` is empty, on any layer.
void DrawVisuals(const Object& root, const std::vector<std::string>& layers, Painter& painter);

// Draws the world's cameras and canvases.
void DrawWorld(World& world, Painter& painter);
