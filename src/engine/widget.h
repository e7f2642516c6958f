// Widgets: rectangles in a canvas. Every object below a Canvas that takes part in its layout has a Box; what it shows and
// does are further components beside it: Image, Label, Button, Slider, Scroll, List, TextField, Row, Column, Grid.
//
//   {"name": "Ok", "Box": {"anchor": [0.5, 0], "size": [300, 120], "position": [0, 90]},
//    "Image": {"picture": "ui/button-go"}, "Button": {"click": "OnClick_Ok"}, "Label": {"text": "OK", "style": {"size": 48}}}
//
// Units are those of a 1080 x 1920 screen, which is always wholly visible; other shapes of window get more height or
// width. y grows upwards. Children are drawn after their parent, the last one in front, and asked first when tapped.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/input.h"
#include "engine/object.h"
#include "engine/painter.h"
#include "engine/template.h"

// A rectangle, relative to that of the parent. With anchorMin = anchorMax it has a size of its own; where they differ it
// stretches with the parent, and `size` is added to that stretch.
class Box : public Component {
 public:
  Vec2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f};  // shares of the parent
  Vec2 pivot{0.5f, 0.5f};                             // the own point that stands at the anchor; scaling happens around it
  Vec2 position;                                      // from the anchor to the pivot
  Vec2 size{100, 100};
  float flexible = 0;       // its share of the room that a Row or Column has left
  bool ignoreLayout = false;
  bool safeArea = false;    // keeps clear of the screen's notches
  FIELDS(anchorMin, anchorMax, pivot, position, size, flexible, ignoreLayout, safeArea)

  // Setters lay out anew at the next look at any rectangle below.
  void SetPosition(Vec2 p);
  void SetSize(Vec2 s);
  void SetAnchors(Vec2 min, Vec2 max);
  void SetOffsets(Vec2 lowerLeft, Vec2 upperRight);   // of the corners, from the anchors

  const Rect& Area() const;        // around its own pivot, in its own units; laid out now if need be
  Rect CanvasArea() const;         // in units of the canvas, from its middle
  class Canvas* GetCanvas() const;

 private:
  friend class Layouter;
  Rect area_;
};

// Where widgets live: its object's Box fills the screen. Canvases are drawn by order, over all cameras.
class Canvas : public Component {
 public:
  int order = 0;
  bool takesInput = true;
  FIELDS(order, takesInput)

  Vec2 Size() const;                        // at least 1080 x 1920
  Matrix View() const;                      // from canvas units to pixels
  Vec2 FromScreen(Vec2 pixel) const;
  Vec2 ToScreen(Vec2 point) const;
  void Invalidate() { stale_ = true; }
  void LayOut();                            // now, if anything changed
  Box* At(Vec2 pixel) const;                // the frontmost widget that takes taps there

 private:
  friend class Layouter;
  bool stale_ = true;
  Vec2 laidOutFor_;
};

// A widget that draws. Drawn where its object stands in the tree.
class WidgetVisual : public Component {
 public:
  virtual void Draw(Painter& painter) const = 0;
  virtual void DrawAfterChildren(Painter&) const {}
  virtual Vec2 PreferredSize(float /*width*/) const { return {}; }  // for rows and columns; 0: the box's own

  Color tint;          // multiplies; `fade` multiplies the alpha of everything below, too
  float fade = 1;
  FIELDS(tint, fade)

  Box& GetBox() const;  // of the same object
};

#define FILL_DIRECTIONS(X) X(None, 0) X(Right, 1) X(Left, 2) X(Up, 3) X(Down, 4) X(Around, 5)
ENUM(FillDirection, uint8_t, FILL_DIRECTIONS)

class Image : public WidgetVisual {
 public:
  void Draw(Painter& painter) const override;
  Vec2 PreferredSize(float width) const override;
  void SetPicture(std::string_view name) { picture = name, loaded_ = nullptr; }

  std::string picture;      // with a border it is a nine-slice
  bool keepShape = false;   // fits inside the box without stretching
  FillDirection fill = FillDirection::None;
  float amount = 1;         // 0..1 of the filling
  float flash = 0;
  FIELDS_AFTER(WidgetVisual, picture, keepShape, fill, amount, flash)

 private:
  mutable const Picture* loaded_ = nullptr;
};

class Label : public WidgetVisual {
 public:
  void Draw(Painter& painter) const override;
  Vec2 PreferredSize(float width) const override;
  void SetText(std::string_view changed);
  const TextLayout& Layout() const;   // lines and widths as they are drawn

  std::string text;
  std::string key;          // a text of the game's language instead; follows a change of language
  TextStyle style;
  bool wrap = true;
  bool shrink = true;       // a text that does not fit is set smaller
  float vertical = 0.5f;    // 0 at the bottom, 1 at the top
  FIELDS_AFTER(WidgetVisual, text, key, style, wrap, shrink, vertical)

  // Set by the game: finds a text by its key, and tells when the language changes.
  static std::function<std::string(std::string_view key)> translate;
  static Signal<> languageChanged;

 protected:
  void Created() override;

 private:
  mutable TextLayout layout_;
  mutable float laidOutWidth_ = -1;
  mutable float shrunk_ = 1;
};

// Hears the pointer. Events go to the frontmost widget with a Touch under the pointer, then on to its parents until one
// takes them. Whoever takes a Down gets all that follows of that finger.
class Touch : public Component {
 public:
  virtual bool OnPointer(const PointerEvent&) { return false; }
  virtual bool WantsDrag(Vec2 /*direction*/) const { return false; }  // may take a finger over that began on a child
  static void PassOn(const PointerEvent& event, Touch& from);         // to what lies beneath
};

class Button : public Touch {
 public:
  Signal<> clicked;
  Signal<bool> pressedChanged;
  void Click();              // as if it were tapped; does nothing while it is disabled
  bool isEnabled = true;     // a disabled one is grey and takes the tap
  std::string click;         // the name of the handler, looked up by screens; `argument` goes with it
  int argument = 0;
  std::string sound = "Click";
  bool sinks = true;         // moves down while pressed
  FIELDS(isEnabled, click, argument, sound, sinks)

  bool OnPointer(const PointerEvent& event) override;
  bool IsPressed() const { return pressed_; }

  // Set by the game: plays a button's sound.
  static std::function<void(std::string_view)> playSound;

 protected:
  void Hidden() override;

 private:
  void Press(bool pressed);
  bool pressed_ = false;
};

// Puts the children with a Box in a line or a grid, in their order. Hidden ones take no room.
class Flow : public Component {
 public:
  Rect padding;              // left, bottom, right, top
  Vec2 spacing;
  Vec2 align{0.5f, 0.5f};    // where the children stand in the room that is left
  bool fit = false;          // the own box takes the size of its content
  FIELDS(padding, spacing, align, fit)
  virtual Vec2 Arrange(class Layouter&, Box&) const = 0;
};
class Row : public Flow {
 public:
  Vec2 Arrange(Layouter&, Box&) const override;
};
class Column : public Flow {
 public:
  Vec2 Arrange(Layouter&, Box&) const override;
};
class Grid : public Flow {
 public:
  Vec2 cell{100, 100};
  int columns = 0;           // 0: as many as fit
  FIELDS_AFTER(Flow, cell, columns)
  Vec2 Arrange(Layouter&, Box&) const override;
};

// Draws a visual of the world (a figure, particles) inside a canvas, scaled to its box.
class WorldInWidget : public WidgetVisual {
 public:
  void Draw(Painter& painter) const override;
  float unit = 100;          // widget units for one unit of the world
  FIELDS_AFTER(WidgetVisual, unit)
};
