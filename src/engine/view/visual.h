// All visuals of the world, and the cameras. Widgets are drawn by their canvas (widget.h).
//
// Lengths are in world units. One world unit is 100 units of art or text, so a text of size 40 is 0.4 world units high.
#pragma once

#include <string>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/world/object.h"

// The base class of all visuals of the world. They are sorted by layer, then by order, then by depth (objects with a
// larger z are behind), and then by their order in the tree. assets/layers.json lists the layers, from back to front. A
// disabled visual isn't drawn.
class Visual : public Component {
 public:
  virtual void Draw(Painter& painter) const = 0;

  static constexpr float worldUnitsPerArtUnit = 0.01f;  // the size of a unit of art, in world units

  std::string layer = "Object";
  int order = 0;
  Color tint;
  float flash = 0;   // 0..1: how much of flashColor is mixed in, for example at a hit
  Color flashColor;  // white by default
  bool additive = false;
  FIELDS(layer, order, tint, flash, flashColor, additive)

 protected:
  PaintStyle Style() const { return {tint, flash, additive, flashColor}; }
};

// Changes how an object and everything below it are drawn. The rules of the game don't depend on it. An object that
// moves at fixed steps sets `velocity`, so that it is also drawn between two steps. Otherwise it would visibly jump in
// slow motion.
class Appearance : public Component {
 public:
  Vec2 velocity;    // world units per game second; 0: the velocity of the surrounding Appearance
  float alpha = 1;  // opacity
  static Appearance& GetOrAdd(Object& object);

  // Draws the object at the offset `offset` from its position. The offset shrinks to 0 within 0.2 game seconds.
  void SlideInFrom(Vec2 offset);
  Vec2 GetSlideOffset() const;  // returns the present offset

 private:
  Vec2 slideOffset_;
  double slideStart_ = 0;
};

class Sprite : public Visual {
 public:
  void Draw(Painter& painter) const override;
  void SetPicture(std::string_view name) { picture = name, loaded_ = nullptr; }
  void ShowTemporaryPicture(std::string_view name);  // shows another picture until it is called with ""

  std::string picture;
  // 0: the size of the picture. Otherwise the picture is stretched to this size, without a nine-slice border.
  Vec2 size;
  bool mirrored = false;
  bool tiled = false;       // repeated to both sides over the whole visible width; every second copy is mirrored
  std::string sidePicture;  // another picture that is used for the repetitions
  FIELDS_AFTER(Visual, picture, size, mirrored, tiled, sidePicture)

 private:
  void DrawTiled(Painter& painter, const Matrix& transform) const;

  std::string replacement_;
  mutable const Picture* loaded_ = nullptr;
};

// A line through some points.
class LineVisual : public Visual {
 public:
  void Draw(Painter& painter) const override;
  std::vector<Vec2> points;
  float width = 0.1f;
  FIELDS_AFTER(Visual, points, width)
};

// A text whose centre is at its object's position.
class TextVisual : public Visual {
 public:
  void Draw(Painter& painter) const override;
  void SetText(std::string newValue) { text = std::move(newValue), isLayoutDirty_ = true; }
  void SetStyle(const TextStyle& newValue) { style = newValue, isLayoutDirty_ = true; }
  std::string text;
  TextStyle style;
  FIELDS_AFTER(Visual, text, style)

 private:
  mutable bool isLayoutDirty_ = true;
  mutable TextLayout layout_;
};

// Shows the part of the world around its object. Several cameras draw over each other, sorted by `order`.
class Camera : public Component {
 public:
  float halfHeight = 10;  // half the height of the visible area on a 9:16 screen, in world units
  // On other screens, more height or width is visible, but never less than on a 9:16 screen. If false, the visible
  // height is always the same.
  bool keepWidth = true;
  int order = 0;
  std::vector<std::string> layers;  // the layers that this camera draws; if empty, all
  FIELDS(halfHeight, keepWidth, order, layers)

  Matrix View(Vec2 screenSize) const;  // maps the world to pixels
  Vec2 ScreenToWorld(Vec2 pixel) const;
  Vec2 WorldToScreen(Vec2 point) const;
  Rect VisibleArea() const;  // the visible part of the world; for a rotated camera, its bounds
  void Draw(Painter& painter) const;

  static const std::vector<Camera*>& All(World& world);  // the shown cameras, in drawing order

  // If set, the world is drawn as seen from this object. So the picture can shake without an effect on ScreenToWorld
  // and the other functions.
  Handle<Object> viewpoint;

 protected:
  void OnShown() override;
  void OnHidden() override;

 private:
  Matrix View(Vec2 screenSize, const Object& viewpoint) const;
};

// The size of the screen, in pixels. Also valid without a window.
struct Screen {
  Vec2 size{1080, 1920};
  static Screen& Get();
};

// Draws the visuals of an object and of everything below it, if they are on one of these layers. If `layers` is empty,
// draws all layers.
void DrawVisuals(const Object& root, const std::vector<std::string>& layers, Painter& painter);

// Draws the cameras and canvases of the world.
void DrawWorld(World& world, Painter& painter);
