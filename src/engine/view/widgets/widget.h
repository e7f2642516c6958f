// The user interface consists of widgets: rectangles in a canvas. Every object that takes part in the layout has a Box.
// What it shows and does are further components beside the Box: Image, Label, Button, Slider, Scroll, List, TextField,
// Row, Column, Grid. This header is defined in widget.cpp, widget_layout.cpp and widget_touch.cpp.
//
//   {"name": "Ok", "Box": {"anchor": [0.5, 0], "position": [0, 90], "size": [300, 120]},
//    "Image": {"picture": "ui/button-go"}, "Label": {"text": "OK"}, "Button": {"click": "Accept"}}
//
// A widget without settings for its Box fills its parent, and so does an object that only groups others.
//
// Units are those of a screen with 1080 x 1920, which is always completely visible. Windows of another shape show more
// height or width. (0, 0) is the middle of the screen, and y grows upwards. A widget's WorldMatrix() maps to these
// units. Children are drawn after their parent, the last one in front. Taps go to the front first.
//
// The layout sets where an object is. The object's own position, rotation and scale are added to that, around its
// pivot. So a tween from [0, -300] to [0, 0] lets any widget slide in, without a new layout.
//
// Figures, sprites and particles (visual.h) can also be in a canvas, as children without a Box or beside one. They are
// drawn in the order of the tree, without a camera. One unit of the world is 100 units here. Their feet are at the
// pivot of the box.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/view/widgets/input.h"
#include "engine/world/object.h"

// A point of the parent, as shares of its size: [x, y]. Or an area of it: [left, bottom, right, top].
struct Anchor {
  Vec2 min{0.5f, 0.5f}, max{0.5f, 0.5f};
  bool operator==(const Anchor&) const = default;
};
template <>
struct Codec<Anchor> {
  static bool Read(Anchor& value, const DataNode& node, DataStyle style);
  static void Write(const Anchor& value, DataWriter& writer);
};

// A rectangle. If its anchor is a point, it has its own size. A size of 0 means as large as the content: the picture,
// the text, or the children of a Row, Column or Grid. If its anchor is an area, it stretches with the parent.
class Box final : public Component {
 public:
  Anchor anchor;
  Vec2 pivot{0.5f, 0.5f};  // the point of the box that is at `position`; also the centre of rotation and scale
  Vec2 position;           // of the pivot, relative to the anchor, or to its place in a Row, Column or Grid
  Vec2 size;
  Rect margin;                // if it stretches: free space at the left, bottom, right and top
  float flexible = 0;         // in a Row or Column: its share of the free space, in addition to `size`
  bool ignoreLayout = false;  // uses its anchor even in a Row, Column or Grid
  bool safeArea = false;      // leaves out the screen's notches; only for direct children of the canvas
  bool clips = false;         // its children can't be seen or tapped outside of it
  float fade = 1;             // opacity of it and its children; may be set at any time
  FIELDS(anchor, pivot, position, size, margin, flexible, ignoreLayout, safeArea, clips, fade)

  void SetPosition(Vec2 changed);
  void SetSize(Vec2 changed);
  void SetAnchor(Anchor changed);
  void SetOffsets(Vec2 lowerLeft, Vec2 upperRight);  // distance of its corners from those of the anchor
  void MarkLayoutDirty();                            // call it after changing any other setting

  // Its present place. If anything has changed, the layout is updated first.
  const Rect& Area() const;           // in its own units, around its pivot
  Rect CanvasArea() const;            // in units of the canvas; the bounds, if it is rotated
  Vec2 FromScreen(Vec2 pixel) const;  // converts to its own units
  Vec2 ToScreen(Vec2 point) const;

  Box* Parent() const;
  class Canvas* GetCanvas() const;
  bool IsInFrontOf(const Box& other) const;
  bool IsVisible() const;  // its middle is on the screen and not behind a page; a thin shade may cover it
  static Box* Find(const Object& object);  // null if there is none
  static Box& GetOrAdd(Object& object);    // adds one that fills the parent if there is none

 protected:
  void OnCreated() override;
  void OnShown() override;
  void OnHidden() override;
  void OnChildrenChanged() override;

 private:
  friend class Layouter;
  friend class WidgetWalk;
  friend class Button;
  friend class Image;
  friend class Input;
  friend class Scroll;
  struct Parts {  // components of the same object
    std::vector<class WidgetVisual*> visuals;
    std::vector<class TouchTarget*> touches;
    std::vector<class Visual*> figures;
    class Flow* flow = nullptr;
    class Canvas* canvas = nullptr;
    size_t components = 0;
  };
  const Parts& GetParts() const;
  bool IsCanvas() const;
  void LayOut() const;

  mutable Parts parts_;
  Rect area_;
  Vec2 origin_;         // position of the pivot, relative to the parent's
  Vec2 preferredSize_;  // the size that its content needs, if known_ says so for the axis
  bool isPreferredSizeValid_[2] = {false, false};
  bool stale_ = true;        // it needs a new layout
  bool staleBelow_ = false;  // something below it needs one
  float sunk_ = 0;           // how much lower it is drawn as a pressed button
};

// The root of widgets, which fills the screen. Canvases are drawn over all cameras, sorted by `order`. If two have the
// same order, the one that was shown later is in front. A canvas inside of another one stays in that one's layout, but
// is drawn and tapped by its own order. So add a Canvas to a widget to lift it above a popup, and switch it off to put
// the widget back.
class Canvas : public Component {
 public:
  int order = 0;
  bool takesInput = true;  // false: taps pass through everything in it
  FIELDS(order, takesInput)
  void SetOrder(int changed);

  // All canvases have the same units.
  static Vec2 Size();    // at least 1080 x 1920
  static Matrix View();  // from canvas units to pixels
  static Vec2 FromScreen(Vec2 pixel) { return View().Inverse().Point(pixel); }
  static Vec2 ToScreen(Vec2 point) { return View().Point(point); }
  static Rect safeAreaInsets;  // set by the window: the hidden areas at the edges of the screen, in pixels

  static const std::vector<Canvas*>& All();  // the shown canvases, the last one in front

 protected:
  void OnCreated() override;
  void OnShown() override;
  void OnHidden() override;
  void OnEnabledChanged() override;
};

void DrawCanvases(World& world, Painter& painter);

// Base of components that need a Box beside them.
class WidgetPart : public Component {
 public:
  Box& GetBox() const { return *Box::Find(Owner()); }

 protected:
  void OnCreated() override { Box::GetOrAdd(Owner()); }  // an override has to call it
};

// ---- what widgets show ----

class WidgetVisual : public WidgetPart {
 public:
  virtual void Draw(Painter& painter, const PaintStyle& style) const = 0;  // `style` has the tint and the opacity
  virtual Vec2 PreferredSize(float /*width*/) const { return {}; }         // width 0: no limit

  Color tint;  // multiplied with the colours; may be set at any time
  FIELDS(tint)

 protected:
  void ContentChanged() const;  // updates the layout if the size of the box depends on the content
};

#define FILL_DIRECTIONS(X) X(None, 0) X(Right, 1) X(Left, 2) X(Up, 3) X(Down, 4) X(Around, 5)
ENUM(FillDirection, uint8_t, FILL_DIRECTIONS)

class Image : public WidgetVisual {
 public:
  void Draw(Painter& painter, const PaintStyle& style) const override;
  Vec2 PreferredSize(float width) const override;
  void SetPicture(std::string_view name);
  void Replace(std::string_view name);  // shows another picture until it is called with ""
  void CopyPicture(const Image& other) { Replace(other.replacement_); }

  std::string picture;     // a picture with a border is a nine-slice
  bool keepShape = false;  // fits into the box, undistorted
  bool covers = false;     // the same, but covers the whole box and may be larger
  Vec2 align{0.5f, 0.5f};  // its place in the free space: 0 left or bottom, 1 right or top
  FillDirection fill = FillDirection::None;
  float amount = 1;  // 0..1: the visible part, with `fill`; may be set at any time
  float flash = 0;   // 0..1: mixed with white
  FIELDS_AFTER(WidgetVisual, picture, keepShape, covers, align, fill, amount, flash)

 private:
  const Picture& Current() const;
  std::string replacement_;
  mutable const Picture* loaded_ = nullptr;
};

class Label : public WidgetVisual {
 public:
  void Draw(Painter& painter, const PaintStyle& style) const override;
  Vec2 PreferredSize(float width) const override;
  void SetText(std::string_view changed);
  void SetKey(std::string_view changed);
  void SetStyle(const TextStyle& changed);
  // For counting up: shows its numbers multiplied by this share, so "+60" is "+30" at 0.5. 1 shows the text as it is.
  void Count(float share);
  float Counted() const { return counted_; }
  // The place of a part of the text in the box. For a text of one line; `begin` and `end` are in bytes.
  Rect Span(size_t begin, size_t end) const;
  const TextLayout& Layout() const;  // lines and widths in the box, before `shrink`

  std::string text;
  std::string key;  // key of a text in the player's language, instead of `text`; SetText removes it
  TextStyle style;
  Rect padding;           // space between the box and the text: left, bottom, right, top
  float vertical = 0.5f;  // 0 at the bottom, 1 at the top
  bool wrap = true;
  float maxWidth = 0;  // width of the text, if the box is as wide as its content
  bool shrink = true;  // a text that doesn't fit is drawn smaller
  FIELDS_AFTER(WidgetVisual, text, key, style, padding, vertical, wrap, maxWidth, shrink)

  // Set by the game: returns a text by its key. languageChanged is sent when the player changes the language.
  static std::function<std::string(std::string_view key)> translate;
  static Signal<> languageChanged;

 protected:
  void OnCreated() override;

 private:
  Rect AvailableArea() const;
  void Fit() const;
  void TextChanged();

  mutable TextLayout layout_;
  mutable Vec2 fitFor_{-1, -1};  // the space for which layout_ was made
  mutable float shrunk_ = 1;
  float counted_ = 1;
  bool followsLanguage_ = false;
};

// ---- widgets that get taps ----

// When a finger goes down, OnPointer is called for each Touch under it, from front to back, until one returns true.
// That one gets all further events of this finger. So a Touch that returns false can react to a tap and let it through
// to the widgets behind. The base class takes every finger and does nothing, to protect what is behind a popup.
class TouchTarget : public WidgetPart {
 public:
  // For Down, returns whether it takes the finger. A Cancel ends the touch without an Up: because the widget was
  // hidden, its canvas was switched off, or a parent has taken the finger.
  virtual bool OnPointer(const PointerEvent&) { return IsEnabled(); }
  // Called when a finger starts to drag that this widget or a child has taken, first for the child, then for its
  // parents. The first one that returns true gets the finger from there on, beginning with a Down at the place where
  // the finger went down.
  virtual bool WantsDrag(Vec2 /*direction*/) const { return false; }
  // The mouse wheel was turned over it or a child of it. Returns whether it used that.
  virtual bool OnWheel(Vec2 /*notches*/) { return false; }

  // Called while it has the focus (Input::SetFocus):
  virtual bool OnKey(const KeyEvent&) { return false; }
  virtual void OnText(std::string_view /*typed*/, bool /*isComposing*/) {}
  virtual void FocusLost() {}

  virtual void OnResized() {}  // the size of its box, or of a child's box, has changed

  static std::vector<TouchTarget*> AllAt(Vec2 pixel);  // from front to back
};

// Reports every tap on it and lets it through. So a tap closes a bubble, and also presses what is behind it.
class PassThrough : public TouchTarget {
 public:
  Signal<> touched;
  bool OnPointer(const PointerEvent& event) override;
};

// A button. One with `pays` ignores taps for `delay` seconds after it has appeared or was uncovered, because such an
// early tap was meant for something else. After each tap it also ignores others for `rest` seconds (debounce), so that
// a double tap buys only once. Set a longer `delay` for a button that appears unexpectedly.
class Button : public TouchTarget {
 public:
  Signal<> clicked;
  Signal<> held;  // after half a second of pressing, if it has listeners; then `clicked` isn't sent
  Signal<bool> pressedChanged;

  // After SetEnabled(false) it takes taps, but does nothing.
  std::string click;  // name of the click for the ClickHandler above it, with `argument`
  int argument = 0;
  std::string sound;                            // its own sound, in addition to that of every touch
  bool sinks = true;                            // moves down while it is pressed
  bool disabled = false;                        // switched off at first
  bool pays = false;                            // it spends something, or gives up something for good
  float delay = 0.5f;                           // with `pays`: seconds after it appeared in which it ignores taps
  float cooldown = 0.5f;                        // with `pays`: seconds after a tap in which it ignores others
  std::string pressedPicture, disabledPicture;  // pictures for its Image in these states
  FIELDS(click, argument, sound, sinks, disabled, pays, delay, cooldown, pressedPicture, disabledPicture)

  void Click();  // acts as if it were tapped
  // For a button with `pays` that the player has just opened himself: it then takes his next tap at once.
  void SkipTapDelay() { readyAt_ = 0; }
  bool IsPressed() const { return finger_ >= 0; }

  bool OnPointer(const PointerEvent& event) override;
  static std::function<void(std::string_view sound)> playSound;  // set by the game

 protected:
  void OnCreated() override;
  void OnEnabledChanged() override;
  void OnShown() override;
  void OnHidden() override;

 private:
  friend class Box;
  static void Uncover(const Box& gone);  // makes buttons with `pays` behind it ignore early taps
  void StartTapDelay();
  Routine Hold();
  void Press(int finger);
  void ShowState();
  int finger_ = -1;
  bool inside_ = false;
  double readyAt_ = 0;  // real seconds
  RoutineHandle holding_;
};

// Base of screens, popups and rows of lists. The click of a button goes up to its parents until one returns true.
class ClickHandler : public Component {
 public:
  virtual bool OnClick(std::string_view click, int argument, Button& button) = 0;
};

// ---- widgets that arrange their children ----

// Arranges the children in a line or a grid, in their order. Hidden ones take no space. Across the line, a child
// stretches if its anchor is an area, as usual.
class Flow : public WidgetPart {
 public:
  Rect padding;  // left, bottom, right, top
  Vec2 spacing;
  Vec2 align{0.5f, 0.5f};  // place of the children in the free space: 0 left or bottom, 1 right or top
  FIELDS(padding, spacing, align)

 protected:
  friend class Layouter;
  virtual float PreferredLength(const Box& box, int axis) const = 0;  // the space that the children need
  virtual void Place(const Box& box, int axis) const = 0;
};

class Row : public Flow {
 protected:
  float PreferredLength(const Box& box, int axis) const override;
  void Place(const Box& box, int axis) const override;
};
class Column : public Flow {  // from top to bottom
 protected:
  float PreferredLength(const Box& box, int axis) const override;
  void Place(const Box& box, int axis) const override;
};
class Grid : public Flow {  // row by row, from the upper left
 public:
  Vec2 cell;        // 0: the columns share the width, and rows have the height of their highest child
  int columns = 0;  // 0: as many as fit
  FIELDS_AFTER(Flow, cell, columns)

 protected:
  float PreferredLength(const Box& box, int axis) const override;
  void Place(const Box& box, int axis) const override;
  int Columns(const Box& box, int count) const;
  float RowHeight(const Box& box) const;
};
