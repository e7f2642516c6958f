// What can be seen in the world, and the cameras that look at it. Widgets are drawn by their canvas (widget.h).
//
// Lengths are units of the world. Art and letters are drawn with 100 of their own units to one of the world, so that a
// text of size 40 is 0.4 high.
#pragma once

#include <string>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/world/object.h"

// Drawn in the order of layer, then order, then depth (z; larger ones behind), then the tree. The names of the layers
// and their order stand in assets/layers.json. One that is switched off is not drawn.
class Visual : public Component {
 public:
  virtual void Draw(Painter& painter) const = 0;

  static constexpr float artUnit = 0.01f;  // of the world

  std::string layer = "Object";
  int order = 0;
  Color tint;
  float flash = 0;   // 0..1: how much of it has the next colour instead, as at a hit
  Color flashColor;  // white
  bool additive = false;
  FIELDS(layer, order, tint, flash, flashColor, additive)

 protected:
  PaintStyle Style() const { return {tint, flash, additive, flashColor}; }
};

// Keeps all visuals on and below its object together: other things are drawn before all or after all of them. Among
// each other they keep their own order.
class VisualGroup : public Component {
 public:
  std::string layer = "Object";
  int order = 0;
  FIELDS(layer, order)
};

class Sprite : public Visual {
 public:
  void Draw(Painter& painter) const override;
  void SetPicture(std::string_view name) { picture = name, loaded_ = nullptr; }
  void Replace(std::string_view name);  // shows another one for a while; "" ends it

  std::string picture;
  Vec2 size;  // 0: the picture's own; otherwise stretched, borders kept
  bool mirrored = false;
  bool goesOn = false;  // more of it stands at both sides, every second one mirrored, as far as one sees
  std::string beside;   // what stands there, if it is another picture
  FIELDS_AFTER(Visual, picture, size, mirrored, goesOn, beside)

 private:
  void DrawOn(Painter& painter, const Matrix& place) const;

  std::string replacement_;
  mutable const Picture* loaded_ = nullptr;
};

class LineVisual : public Visual {
 public:
  void Draw(Painter& painter) const override;
  std::vector<Vec2> points;
  float width = 0.1f;
  FIELDS_AFTER(Visual, points, width)
};

// A text around its object's place.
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

// Looks at the world around its object. Several cameras draw one over the other, by order.
class Camera : public Component {
 public:
  float halfHeight = 10;  // of what it sees, in units, on a screen of the shape 9:16
  bool keepWidth = true;  // other shapes see more height (or width), never less than 9:16 shows
  int order = 0;
  std::vector<std::string> layers;  // none: all
  FIELDS(halfHeight, keepWidth, order, layers)

  Matrix View(Vec2 screenSize) const;  // from the world to pixels
  Vec2 ScreenToWorld(Vec2 pixel) const;
  Vec2 WorldToScreen(Vec2 point) const;
  Rect Seen() const;  // of the world; of a turned camera: what holds its corners
  void Draw(Painter& painter) const;

  static const std::vector<Camera*>& All(World& world);  // the shown ones, in the order of drawing

  Handle<Object> eye;  // draws from there, if somebody sets it: the picture can shake, and all else stays where it is

 protected:
  void Shown() override;
  void Hidden() override;

 private:
  Matrix View(Vec2 screenSize, const Object& from) const;
};

// Size and shape of the screen, known also without a window.
struct Screen {
  Vec2 size{1080, 1920};
  static Screen& Get();
};

// Draws an object with all below it that stands on one of these layers; none: on any.
void DrawVisuals(const Object& root, const std::vector<std::string>& layers, Painter& painter);

// Draws the world's cameras and canvases.
void DrawWorld(World& world, Painter& painter);
