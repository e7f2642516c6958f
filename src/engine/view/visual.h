// All visuals of the world, and the cameras. Widgets are drawn by their canvas (widget.h).
//
// Lengths are in world units. One world unit is 100 units of art or text, so a text of size 40 is 0.4 world units high.
#pragma once

#include <string>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/world/object.h"

// The base class of all visuals of the world. They are sorted by `layer`, then by `order`, then by depth (a larger z is
// further back), and then by their place in the object tree. assets/layers.json lists the layers, from back to front.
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
  PaintStyle GetPaintStyle() const { return {tint, flash, additive, flashColor}; }
};

// Changes how an object and its children are drawn. The rules of the game don't use these values.
class Appearance : public Component {
 public:
  // The velocity with which the picture keeps moving between two fixed steps, in world units per game second. If
  // `motionSmoothingVelocity` is 0, the picture moves together with the object's parent.
  Vec2 motionSmoothingVelocity;
  float alpha = 1;  // opacity
  static Appearance& GetOrAdd(Object& object);

  // Draws the object at `offset` from its position, and lets it slide back within 0.2 game seconds.
  void SlideInFrom(Vec2 offset);
  Vec2 GetSlideOffset() const;  // returns how far the object still is from its position

 private:
  Vec2 initialSlideOffset_;
  double slideStartTime_ = 0;
};

class Sprite : public Visual {
 public:
  void Draw(Painter& painter) const override;
  void SetPicture(std::string_view name) { picture = name, loadedPicture_ = nullptr; }
  void OverridePicture(std::string_view name);  // shows another picture until it is called with ""

  std::string picture;
  // The size to which the picture is stretched, in world units. If it is 0, the picture isn't stretched.
  Vec2 size;
  bool mirrored = false;
  bool tiled = false;       // repeated to both sides over the whole visible width; every second copy is mirrored
  std::string sidePicture;  // another picture that is used for the repetitions
  FIELDS_AFTER(Visual, picture, size, mirrored, tiled, sidePicture)

 private:
  void DrawTiled(Painter& painter, const Matrix& transform) const;

  std::string overridingPicture_;
  mutable const Picture* loadedPicture_ = nullptr;
};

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

// Shows the part of the world around its object. Cameras with a higher `order` draw in front of the others.
class Camera : public Component {
 public:
  float halfHeight = 10;  // half the height of the visible area on a 9:16 screen, in world units
  // Whether narrow screens show the same width as a 9:16 screen. If false, they show less width.
  bool keepsWidthOnNarrowScreens = true;
  int order = 0;
  std::vector<std::string> layers;  // the layers that this camera draws; if empty, all
  FIELDS(halfHeight, keepsWidthOnNarrowScreens, order, layers)

  Matrix View(Vec2 screenSize) const;  // maps the world to pixels
  Vec2 ScreenToWorld(Vec2 pixel) const;
  Vec2 WorldToScreen(Vec2 point) const;
  Rect VisibleArea() const;  // the visible part of the world; for a rotated camera, its bounds
  void Draw(Painter& painter) const;

  static const std::vector<Camera*>& All(World& world);  // the shown cameras, in drawing order

  // If set, the camera draws the world as seen from this object. Taps still use the camera's own position.
  Handle<Object> viewpoint;

 protected:
  void OnShown() override;
  void OnHidden() override;

 private:
  Matrix GetWorldToScreenMatrix(Vec2 screenSize, const Object& viewingObject) const;
};

// The size of the screen, in pixels.
struct Screen {
  Vec2 size{1080, 1920};
  static Screen& Get();
};

// Draws the visuals of `root` and its children. If `layers` isn't empty, draws only these layers.
void DrawVisuals(const Object& root, const std::vector<std::string>& layers, Painter& painter);

// Draws what each camera of the world shows, and then the canvases in front.
void DrawWorld(World& world, Painter& painter);
