// The user interface is made of widgets: rectangles in a canvas. Every object of a canvas that takes part in its layout
// has a Box; what it shows and does are further components beside it: Image, Label, Button, Slider, Scroll, List,
// TextField, Row, Column, Grid.
//
//   {"name": "Ok", "Box": {"anchor": [0.5, 0], "position": [0, 90], "size": [300, 120]},
//    "Image": {"picture": "ui/button-go"}, "Label": {"text": "OK"}, "Button": {"click": "Accept"}}
//
// A widget that says nothing of its Box fills its parent, and so does an object that only groups others.
//
// Units are those of a 1080 x 1920 screen, which is always wholly visible; other shapes of window get more height or
// width. (0, 0) is the middle of the screen, y grows upwards, and a widget's WorldMatrix() leads to these units.
// Children are drawn after their parent, the last one in front, and asked first when tapped.
//
// The layout says where an object stands; the object's own position, rotation and scale come on top, around its pivot.
// So a tween from [0, -300] to [0, 0] lets any widget slide in, and nothing is laid out anew.
//
// Figures, sprites and particles (visual.h) stand in a canvas as children without a Box, or beside one: they are drawn
// in their place of the tree, by no camera, and a unit of the world is 100 units there. Their feet are at the box's
// pivot.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/view/widgets/input.h"
#include "engine/world/object.h"

// A point of the parent in shares of its size, written [x, y], or a part of it: [left, bottom, right, top].
struct Anchor {
  Vec2 min{0.5f, 0.5f}, max{0.5f, 0.5f};
  bool operator==(const Anchor&) const = default;
};
template <>
struct Codec<Anchor> {
  static bool Read(Anchor& value, const DataNode& node, DataStyle style);
  static void Write(const Anchor& value, DataWriter& writer);
};

// A rectangle. Where its anchor is a point it has a size of its own, and 0 means as large as its content: the picture,
// the text, or the children of a Row, Column or Grid. Where its anchor is a part it stretches with the parent.
class Box final : public Component {
 public:
  Anchor anchor;
  Vec2 pivot{0.5f, 0.5f};  // the own point that stands at `position`; it turns and grows around it
  Vec2 position;           // of the pivot, from the anchor; in a Row, Column or Grid from its place there
  Vec2 size;
  Rect margin;                // where it stretches: kept free at the left, bottom, right and top
  float flexible = 0;         // in a Row or Column: its share of the room that is left, on top of `size`
  bool ignoreLayout = false;  // stands by its anchor even in a Row, Column or Grid
  bool safeArea = false;      // keeps clear of the screen's notches; for children of the canvas itself
  bool clips = false;         // nothing below it is seen or tapped outside of it
  float fade = 1;             // how visible it is, with all below it; may be set at any time
  FIELDS(anchor, pivot, position, size, margin, flexible, ignoreLayout, safeArea, clips, fade)

  void SetPosition(Vec2 changed);
  void SetSize(Vec2 changed);
  void SetAnchor(Anchor changed);
  void SetOffsets(Vec2 lowerLeft, Vec2 upperRight);  // where the corners stand, from those of the anchor
  void Changed();                                    // after any other setting was changed

  // Where it is now; what changed meanwhile is laid out first.
  const Rect& Area() const;           // in its own units, around its pivot
  Rect CanvasArea() const;            // in units of the canvas; of a turned one: what holds its corners
  Vec2 FromScreen(Vec2 pixel) const;  // to its own units
  Vec2 ToScreen(Vec2 point) const;

  Box* Parent() const;
  class Canvas* GetCanvas() const;
  bool IsInFrontOf(const Box& other) const;
  bool IsInSight() const;                // its middle is on the screen, and no page lies over it; a thin shade may
  static Box* Of(const Object& object);  // null if it has none
  static Box& For(Object& object);       // one that fills the parent if it has none

 protected:
  void Created() override;
  void Shown() override;
  void Hidden() override;
  void ChildrenChanged() override;

 private:
  friend class Layouter;
  friend class WidgetWalk;
  friend class Button;
  friend class Image;
  friend class Input;
  friend class Scroll;
  struct Parts {  // what stands beside it
    std::vector<class WidgetVisual*> visuals;
    std::vector<class Touch*> touches;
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
  Vec2 origin_;  // where the pivot stands, from the parent's
  Vec2 wanted_;  // the size that its content needs, as far as it is known
  bool known_[2] = {false, false};
  bool stale_ = true;        // it has to be arranged again
  bool staleBelow_ = false;  // something below it has to
  float sunk_ = 0;           // how much lower a pressed button is drawn
};

// Where widgets live: it fills the screen. Canvases are drawn over all cameras, by order, and of two with the same
// order the one that was shown later is in front. One inside of another stays in that one's layout, but is drawn and
// tapped by its own order: add a Canvas to a widget to lift it above a popup, and switch it off to put the widget back.
class Canvas : public Component {
 public:
  int order = 0;
  bool takesInput = true;  // false: everything in it is as if it weren't there for taps
  FIELDS(order, takesInput)
  void SetOrder(int changed);

  // All canvases have the same units.
  static Vec2 Size();    // at least 1080 x 1920
  static Matrix View();  // from canvas units to pixels
  static Vec2 FromScreen(Vec2 pixel) { return View().Inverse().Point(pixel); }
  static Vec2 ToScreen(Vec2 point) { return View().Point(point); }
  static Rect notches;  // set by the window: what the screen's edges hide, in pixels

  static const std::vector<Canvas*>& All();  // the shown ones, the last in front

 protected:
  void Created() override;
  void Shown() override;
  void Hidden() override;
  void Switched() override;
};

void DrawCanvases(World& world, Painter& painter);

// What stands beside a Box.
class WidgetPart : public Component {
 public:
  Box& GetBox() const { return *Box::Of(Owner()); }

 protected:
  void Created() override { Box::For(Owner()); }  // an override calls it
};

// ---- what widgets show ----

class WidgetVisual : public WidgetPart {
 public:
  virtual void Draw(Painter& painter, const PaintStyle& style) const = 0;  // the style holds the tint and all fading
  virtual Vec2 PreferredSize(float /*width*/) const { return {}; }         // width 0: as it likes

  Color tint;  // multiplies; may be set at any time
  FIELDS(tint)

 protected:
  void ContentChanged() const;  // lays out anew if the box is as large as its content
};

#define FILL_DIRECTIONS(X) X(None, 0) X(Right, 1) X(Left, 2) X(Up, 3) X(Down, 4) X(Around, 5)
ENUM(FillDirection, uint8_t, FILL_DIRECTIONS)

class Image : public WidgetVisual {
 public:
  void Draw(Painter& painter, const PaintStyle& style) const override;
  Vec2 PreferredSize(float width) const override;
  void SetPicture(std::string_view name);
  void Replace(std::string_view name);  // shows another one for a while; "" ends it
  void LookLike(const Image& other) { Replace(other.replacement_); }

  std::string picture;     // one with a border is a nine-slice
  bool keepShape = false;  // fits inside the box without being distorted
  bool covers = false;     // the same, but fills the whole box and sticks out of it
  Vec2 align{0.5f, 0.5f};  // where it then stands in the room that is left: 0 left or bottom, 1 right or top
  FillDirection fill = FillDirection::None;
  float amount = 1;  // 0..1 of the filling; may be set at any time
  float flash = 0;   // 0..1: how white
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
  // Shows its numbers only so far, while they count up: "+60" is "+30" at 0.5. 1 shows the text as it is.
  void Count(float share);
  float Counted() const { return counted_; }
  // Where a stretch of the text stands in the box, for a text of one line; counted in bytes.
  Rect Span(size_t begin, size_t end) const;
  const TextLayout& Layout() const;  // lines and widths as they are set in the box, before it is shrunk

  std::string text;
  std::string key;  // names a text of the game's language instead; SetText ends that
  TextStyle style;
  Rect padding;           // between the box and the text: left, bottom, right, top
  float vertical = 0.5f;  // 0 at the bottom, 1 at the top
  bool wrap = true;
  float maxWidth = 0;  // of the text, where the box is as wide as its content
  bool shrink = true;  // a text that does not fit is set smaller
  FIELDS_AFTER(WidgetVisual, text, key, style, padding, vertical, wrap, maxWidth, shrink)

  // Set by the game: finds a text by its key, and tells when the language changed.
  static std::function<std::string(std::string_view key)> translate;
  static Signal<> languageChanged;

 protected:
  void Created() override;

 private:
  Rect Room() const;
  void Fit() const;
  void TextChanged();

  mutable TextLayout layout_;
  mutable Vec2 fitFor_{-1, -1};  // the room for which it was laid out
  mutable float shrunk_ = 1;
  float counted_ = 1;
  bool followsLanguage_ = false;
};

// ---- what hears taps ----

// A finger's Down is offered to every Touch under it, from the front, until one takes it; that one gets all that
// follows of the finger. So one that answers false acts on a tap and lets it through to what lies beneath. A Touch as
// such takes everything and does nothing: it shields what lies behind a popup.
class Touch : public WidgetPart {
 public:
  // For Down: whether it takes the finger. A Cancel ends it without an Up: the widget was hidden, its canvas was
  // switched off, or a parent took the finger over.
  virtual bool OnPointer(const PointerEvent&) { return IsEnabled(); }
  // Asked when a finger that a child (or itself) took starts to drag, upwards from the child. Whoever wants it has it
  // from there on, beginning with a Down where the finger went down.
  virtual bool WantsDrag(Vec2 /*direction*/) const { return false; }
  // The mouse wheel turned over it or a child of it. Whether it follows.
  virtual bool OnWheel(Vec2 /*notches*/) { return false; }

  // While it has Input's focus:
  virtual bool OnKey(const KeyEvent&) { return false; }
  virtual void OnText(std::string_view /*typed*/, bool /*isComposing*/) {}
  virtual void FocusLost() {}

  virtual void Resized() {}  // its box has another size, or the box of a child has

  static std::vector<Touch*> Under(Vec2 pixel);  // the frontmost first
};

// Tells of every tap on it and lets it through: it closes a bubble, and the same tap presses what lies beneath.
class PassThrough : public Touch {
 public:
  Signal<> touched;
  bool OnPointer(const PointerEvent& event) override;
};

// One that pays is deaf for half a second after it appeared, or after what covered it went away: a tap that comes that
// early was meant for something else. And it rests after each tap (debounce), so that a double tap buys once. Where it
// comes unasked, a longer rest also makes it deaf for so long.
class Button : public Touch {
 public:
  Signal<> clicked;
  Signal<> held;  // half a second after it was pressed, if anyone listens; then it isn't clicked
  Signal<bool> pressedChanged;

  // Switched off with SetEnabled(false) it swallows taps.
  std::string click;  // what the ClickHandler above it is told, with the argument
  int argument = 0;
  std::string sound;                            // one of its own, beside that of the touch
  bool sinks = true;                            // while it is pressed
  bool disabled = false;                        // begins switched off
  bool pays = false;                            // or gives up what can't be had back
  float rest = 0.5f;                            // seconds after a tap in which one that pays takes no other
  std::string pressedPicture, disabledPicture;  // what its Image shows instead
  FIELDS(click, argument, sound, sinks, disabled, pays, rest, pressedPicture, disabledPicture)

  void Click();                      // as if it were tapped
  void Expected() { readyAt_ = 0; }  // by a player who has just called it up: one that pays takes his next tap, too
  bool IsPressed() const { return finger_ >= 0; }

  bool OnPointer(const PointerEvent& event) override;
  static std::function<void(std::string_view sound)> playSound;  // set by the game

 protected:
  void Created() override;
  void Switched() override;
  void Shown() override;
  void Hidden() override;

 private:
  friend class Box;
  static void Uncover(const Box& gone);  // the paying ones behind it
  void WaitForEyes();
  Routine Hold();
  void Press(int finger);
  void ShowState();
  int finger_ = -1;
  bool inside_ = false;
  double readyAt_ = 0;  // real seconds
  RoutineHandle holding_;
};

// Derive a screen, a popup or a list's row from it. A button's click goes to the nearest one above that takes it.
class ClickHandler : public Component {
 public:
  virtual bool OnClick(std::string_view click, int argument, Button& button) = 0;
};

// ---- what arranges its children ----

// Puts the children in a line or a grid, in their order. Hidden ones take no room. Across a line, a child whose anchor
// is a part stretches, as it would anywhere.
class Flow : public WidgetPart {
 public:
  Rect padding;  // left, bottom, right, top
  Vec2 spacing;
  Vec2 align{0.5f, 0.5f};  // where the children stand in the room that is left: 0 left or bottom, 1 right or top
  FIELDS(padding, spacing, align)

 protected:
  friend class Layouter;
  virtual float Content(const Box& box, int axis) const = 0;  // how much room they need
  virtual void Place(const Box& box, int axis) const = 0;
};

class Row : public Flow {
 protected:
  float Content(const Box& box, int axis) const override;
  void Place(const Box& box, int axis) const override;
};
class Column : public Flow {  // from the top
 protected:
  float Content(const Box& box, int axis) const override;
  void Place(const Box& box, int axis) const override;
};
class Grid : public Flow {  // row by row, from the upper left
 public:
  Vec2 cell;        // 0: the columns share the width; rows are as high as the highest child
  int columns = 0;  // 0: as many as fit
  FIELDS_AFTER(Flow, cell, columns)

 protected:
  float Content(const Box& box, int axis) const override;
  void Place(const Box& box, int axis) const override;
  int Columns(const Box& box, int count) const;
  float RowHeight(const Box& box) const;
};
