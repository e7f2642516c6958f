// The user interface consists of widgets: rectangles in a canvas. Every object that takes part in the layout has a Box.
// Its pictures, texts and behaviour are further components beside the Box: Image, Label, Button, Slider, Scroll, List,
// TextField, Row, Column, Grid. This header is defined in widget.cpp, widget_layout.cpp and widget_button.cpp.
//
//   {"name": "Ok", "Box": {"anchor": [0.5, 0], "position": [0, 90], "size": [300, 120]},
//    "Image": {"picture": "ui/button-go"}, "Label": {"text": "OK"}, "Button": {"clickName": "Accept"}}
//
// A widget without settings for its Box fills its parent. An object between two widgets also gets such a Box.
//
// Units are those of a screen of 1080 x 1920, which is always completely visible. Windows of another shape show more
// height or width. (0, 0) is the centre of the screen, and y grows upwards. A widget's WorldMatrix() maps to these
// units. Children are drawn after their parent, and the last child is in front. Taps are sent to the frontmost widget
// first.
//
// The layout decides where each widget is. The position of the widget's object is added to the position from the
// layout, and is normally [0, 0]. So a tween from [0, -300] to [0, 0] lets any widget slide in, without a new layout.
// Rotation and scale work in the same way.
//
// Figures, sprites and particles (visual.h) can also be in a canvas. Their object may have a Box, but doesn't need one.
// They are drawn in the order of the tree, without a camera. In a canvas, one world unit is 100 canvas units. The feet
// of a figure are at the pivot of the box.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/draw/painter.h"
#include "engine/view/widgets/input.h"
#include "engine/world/object.h"

// The point or area of the parent to which a widget is attached. All numbers are relative to the parent's size: [x, y]
// or [left, bottom, right, top].
struct Anchor {
  Vec2 min{0.5f, 0.5f}, max{0.5f, 0.5f};
  bool operator==(const Anchor&) const = default;
};
template <>
struct Codec<Anchor> {
  static bool Read(Anchor& value, const DataNode& node, DataSource source);
  static void Write(const Anchor& value, DataWriter& writer);
};

// The rectangle of a widget. If the anchor is an area, the widget stretches with its parent. If the anchor is a point,
// the widget has its own `size`, or the size of its content if `size` is 0.
class Box final : public Component {
 public:
  Anchor anchor;
  Vec2 pivot{0.5f, 0.5f};  // the point of the box that is at `position`; also the centre of rotation and scale
  Vec2 position;           // position of the pivot, relative to the anchor or to the slot in a Row, Column or Grid
  Vec2 size;
  Rect margin;  // free space at the left, bottom, right and top, if the widget stretches
  // How much of the free space in a Row or Column this child gets, relative to the other children. 0: the child doesn't
  // grow.
  float flexible = 0;
  bool ignoreLayout = false;  // the anchor is used even in a Row, Column or Grid
  // Whether the widget avoids the screen edges that a notch or rounded corners can cover. Only for direct children of a
  // canvas.
  bool safeArea = false;
  bool clipsChildren = false;  // children are only visible and touchable inside of the widget
  float opacity = 1;           // opacity of the widget and its children; may be set at any time
  FIELDS(anchor, pivot, position, size, margin, flexible, ignoreLayout, safeArea, clipsChildren, opacity)

  void SetPosition(Vec2 newValue);
  void SetSize(Vec2 newValue);
  void SetAnchor(Anchor newValue);
  void SetCornerOffsetsFromAnchor(Vec2 lowerLeft, Vec2 upperRight);
  void MarkLayoutDirty();  // must be called after any other setting was changed

  // These functions first update the layout, if necessary.
  const Rect& Area() const;           // in the widget's own units, around its pivot
  Rect CanvasArea() const;            // in units of the canvas; for a rotated widget, its bounds
  Vec2 FromScreen(Vec2 pixel) const;  // converts pixels to the widget's own units
  Vec2 ToScreen(Vec2 point) const;

  Box* Parent() const;
  class Canvas* GetCanvas() const;
  bool IsDrawnInFrontOf(const Box& other) const;
  // Whether the player can see the widget's centre: directly, or through a transparent picture in front of the widget.
  bool IsCenterVisible() const;
  static Box* Find(const Object& object);  // returns null if the object has no Box
  static Box& GetOrAdd(Object& object);    // adds a Box that fills the parent if there is none

 protected:
  void OnCreated() override;
  void OnShown() override;
  void OnHidden() override;
  void OnChildrenChanged() override;

 private:
  friend class Layouter;
  friend class WidgetTree;
  friend class Button;
  friend class Image;
  friend class Input;
  friend class Scroll;
  friend class TouchTarget;
  struct WidgetComponents {  // the components of the same object, by their kind
    std::vector<class WidgetVisual*> visuals;
    std::vector<class TouchTarget*> touchTargets;
    std::vector<class Visual*> worldVisuals;
    class ChildArranger* childArranger = nullptr;
    class Canvas* canvas = nullptr;
    size_t checkedComponentCount = 0;
  };
  const WidgetComponents& GetWidgetComponents() const;
  bool IsCanvas() const;
  void LayOutWholeTree() const;

  mutable WidgetComponents widgetComponents_;
  Rect area_;
  Vec2 layoutPosition_;  // position of the pivot, relative to the parent's pivot
  Vec2 preferredSize_;   // the size that the content needs; for each axis only valid if isPreferredSizeValid_ is set
  bool isPreferredSizeValid_[2] = {false, false};
  bool isDirty_ = true;              // this widget needs a new layout
  bool hasDirtyDescendant_ = false;  // a widget below this one needs a new layout
  float pressOffset_ = 0;            // how much lower the widget is drawn while it is pressed as a button
};

// The root of a tree of widgets. It fills the screen. Canvases are drawn in front of all cameras, sorted by `order`. If
// two canvases have the same order, the canvas that was shown later is in front.
//
// A Canvas component can also raise a widget above a popup. The widget then keeps its place in the layout, but is drawn
// and tapped according to its own `order`. When the Canvas component is disabled, the widget is behind the popup again.
class Canvas : public Component {
 public:
  int order = 0;
  bool takesInput = true;  // false: taps pass through all widgets of the canvas
  FIELDS(order, takesInput)
  void SetOrder(int newValue);

  // All canvases have the same size and the same units.
  static Vec2 Size();    // at least 1080 x 1920
  static Matrix View();  // maps canvas units to pixels
  static Vec2 FromScreen(Vec2 pixel) { return View().Inverse().TransformPoint(pixel); }
  static Vec2 ToScreen(Vec2 point) { return View().TransformPoint(point); }
  // How many pixels a notch or rounded corners can cover at the left, lower, right and upper edge of the screen.
  static Rect safeAreaInsets;

  static const std::vector<Canvas*>& All();  // the shown canvases, the last one in front

 protected:
  void OnCreated() override;
  void OnShown() override;
  void OnHidden() override;
  void OnEnabledChanged() override;
};

void DrawCanvases(World& world, Painter& painter);

// The base class of components whose object must have a Box.
class WidgetPart : public Component {
 public:
  Box& GetBox() const { return *Box::Find(Owner()); }

 protected:
  void OnCreated() override { Box::GetOrAdd(Owner()); }  // an override must call this
};

// ---- pictures and texts ----

class WidgetVisual : public WidgetPart {
 public:
  virtual void Draw(Painter& painter, const PaintStyle& style) const = 0;  // `style` contains the tint and the opacity
  virtual Vec2 PreferredSize(float /*width*/) const { return {}; }         // width 0: unlimited

  Color tint;  // multiplied with the colours; may be set at any time
  FIELDS(tint)

 protected:
  // Must be called when the picture or text has changed.
  void MarkContentDirty() const;
};

#define FILL_DIRECTIONS(X) X(None, 0) X(Right, 1) X(Left, 2) X(Up, 3) X(Down, 4) X(Around, 5)
ENUM(FillDirection, uint8_t, FILL_DIRECTIONS)

class Image : public WidgetVisual {
 public:
  void Draw(Painter& painter, const PaintStyle& style) const override;
  Vec2 PreferredSize(float width) const override;
  void SetPicture(std::string_view name);
  void OverridePicture(std::string_view name);  // shows this picture instead of `picture`; "" ends this
  void CopyPicture(const Image& other) { OverridePicture(other.overridingPicture_); }

  std::string picture;            // a picture with a border is drawn as a nine-slice
  bool keepsAspectRatio = false;  // keeps the picture's proportions and fits it into the box
  // Enlarges the picture until it covers the whole box, and keeps its proportions. Parts of it may be outside of the
  // box.
  bool coversBox = false;
  Vec2 align{0.5f, 0.5f};  // position of the picture in the free space: 0 left or bottom, 1 right or top
  FillDirection fill = FillDirection::None;
  float fillRatio = 1;  // 0..1: the visible part of the picture, if `fill` isn't None; may be set at any time
  float flash = 0;      // 0..1: how much white is mixed in
  FIELDS_AFTER(WidgetVisual, picture, keepsAspectRatio, coversBox, align, fill, fillRatio, flash)

 private:
  const Picture& GetShownPicture() const;
  std::string overridingPicture_;
  mutable const Picture* loadedPicture_ = nullptr;
};

class Label : public WidgetVisual {
 public:
  void Draw(Painter& painter, const PaintStyle& style) const override;
  Vec2 PreferredSize(float width) const override;
  void SetText(std::string_view newValue);
  void SetTranslationKey(std::string_view newValue);
  void SetStyle(const TextStyle& newValue);
  // Multiplies all numbers in the shown text, for example to let a reward count up. With 0.5, "+60" is shown as "+30".
  void SetMultiplierOfNumbersInText(float multiplier);
  float GetMultiplierOfNumbersInText() const { return multiplierOfNumbersInText_; }
  // Returns the area of the text from byte `begin` to byte `end`, in the box's coordinates. Only for texts with a
  // single line.
  Rect GetTextArea(size_t begin, size_t end) const;
  const TextLayout& Layout() const;  // the text's lines in full size, even if `canShrink` makes the text smaller

  std::string text;
  // If not "", the label shows the translated text with this key. SetText removes the key.
  std::string translationKey;
  TextStyle style;
  Rect padding;                    // space between the box and the text: left, bottom, right, top
  float verticalAlignment = 0.5f;  // position of the text: 0 at the bottom, 1 at the top
  bool wrap = true;
  float maxWidth = 0;     // maximum width of the text, if the box is as wide as its content
  bool canShrink = true;  // a text that is too large for the box is drawn smaller
  FIELDS_AFTER(WidgetVisual, text, translationKey, style, padding, verticalAlignment, wrap, maxWidth, canShrink)

  static std::function<std::string(std::string_view key)> translate;  // set by the game; returns the text for a key
  static Signal<> languageChanged;  // must be sent when the player changes the language

 protected:
  void OnCreated() override;

 private:
  Rect AvailableArea() const;
  void UpdateTextLayout() const;
  void OnTextChanged();

  mutable TextLayout layout_;
  mutable Vec2 lastAvailableSize_{-1, -1};  // the available size for which layout_ was made
  mutable float textScale_ = 1;
  float multiplierOfNumbersInText_ = 1;
  bool isListeningToLanguage_ = false;
};

// ---- widgets that receive taps ----

// A widget that reacts to fingers. When a finger goes down, OnPointer is called for each TouchTarget under the finger,
// from front to back, until a target returns true. This target captures the finger: all later events of the finger are
// sent to it. A target that returns false can react to a tap and also let the tap through to the widgets behind. The
// base class captures every finger and does nothing. In this way, it protects the widgets behind a popup.
class TouchTarget : public WidgetPart {
 public:
  // Handles an event of a finger. For a Down event, returns whether this target captures the finger.
  virtual bool OnPointer(const PointerEvent&) { return IsEnabled(); }
  // Returns whether this target wants to capture a finger that has started to drag.
  virtual bool WantsDrag(Vec2 /*direction*/) const { return false; }
  // Called when the mouse wheel turns over this widget or its children. Returns whether this widget has used the event.
  virtual bool OnWheel(Vec2 /*steps*/) { return false; }

  // These functions are called while this target has the focus (Input::SetFocus).
  virtual bool OnKey(const KeyEvent&) { return false; }
  virtual void OnText(std::string_view /*typed*/, bool /*isComposing*/) {}
  virtual void OnFocusLost() {}

  virtual void OnResized() {}  // called when the size of this widget's box has changed, or the size of a child's box

  static std::vector<TouchTarget*> FindAllAt(Vec2 pixel);  // the targets at a pixel, from front to back
};

// Reports taps and turns of the mouse wheel on its widget, but also lets them through to the widgets behind. If the
// object has an Image, the player can't see what is behind. Then only drags and the wheel reach the lists there, so
// that a tap can't press a button that is hidden behind the picture.
class PassThrough : public TouchTarget {
 public:
  Signal<> touched;
  bool OnPointer(const PointerEvent& event) override;
  bool OnWheel(Vec2 steps) override;
  static bool LetsTapsThrough(const TouchTarget& target);  // whether taps reach the widgets behind `target`
};

// A button. After SetEnabled(false), the button still captures taps, but does nothing.
//
// A button with `ignoresEarlyTaps` ignores taps
// - for `delay` seconds after it has appeared or was uncovered, because such an early tap was meant for another widget.
//   A button that appears unexpectedly needs a longer `delay`.
// - for 0.3 seconds longer, if the player has just tapped another widget at the same place. Otherwise, the first tap of
//   a slow double tap could close a popup, and the second one could press the button behind it.
// - for `cooldown` seconds after each tap, so that a double tap buys only once.
// - with `waitsForPause`, until the player pauses, if he was already tapping at this place when the button appeared.
//   For example, he skips a show, and hasn't seen the button yet.
// - in a list that moves by itself, until the list has been slow for a moment. Such a tap is meant to stop the list.
class Button : public TouchTarget {
 public:
  Signal<> clicked;
  Signal<> held;  // sent after half a second of pressing, if it has listeners; `clicked` isn't sent then
  Signal<bool> pressedChanged;

  // These settings are read from data files.
  std::string clickName;  // sent with `argument` to the ClickHandlers of the button and its parents
  int argument = 0;
  std::string sound;                 // played in addition to the sound of every touch
  bool movesDownWhenPressed = true;  // the button moves down while it is pressed
  bool disabled = false;             // the button is disabled at first
  bool ignoresEarlyTaps = false;     // for buttons that spend something or appear unexpectedly
  float delay = 0.3f;     // with `ignoresEarlyTaps`: ignores taps for this many seconds after the button has appeared
  float cooldown = 0.5f;  // with `ignoresEarlyTaps`: ignores further taps for this many seconds after a tap
  bool waitsForPause = false;                   // with `ignoresEarlyTaps`: for buttons that spend or give up something
  std::string pressedPicture, disabledPicture;  // pictures for the button's Image in these states
  FIELDS(clickName, argument, sound, movesDownWhenPressed, disabled, ignoresEarlyTaps, delay, cooldown, waitsForPause,
         pressedPicture, disabledPicture)

  // A finger may be up to this many units outside of a button when it taps the button, because fingers are thick.
  static constexpr float maxDistanceOutside = 30;

  void Click();  // does the same as a tap
  // Ends the delay during which a newly shown button ignores taps. Only for buttons that the player already expects.
  void EndTapDelay() { appearedAt_ = readyAt_ = 0; }
  // Must be called when a tap on the button now does something else than before, for example because the shop has a new
  // offer. Ends the current press, and ignores early taps as if the button had just appeared.
  void RestartTapDelay();
  bool IsPressed() const { return finger_ >= 0; }

  bool OnPointer(const PointerEvent& event) override;
  static std::function<void(std::string_view sound)> playSound;  // set by the game

 protected:
  void OnCreated() override;
  void OnEnabledChanged() override;
  void OnShown() override;
  void OnHidden() override;
  void OnUpdate(float seconds) override;

 private:
  friend class Box;
  // Must be called when a widget was hidden. Buttons with `ignoresEarlyTaps` that were behind this widget then ignore
  // taps for their `delay`.
  static void BrieflyIgnoreTapsOnUncoveredButtons(const Box& disappearingBox);
  void BrieflyIgnoreTaps();
  bool IsReadyForPress(int finger) const;
  Routine DetectHold();
  void SetPressingFinger(int finger);
  void UpdatePictureAndOffset();
  int finger_ = noFinger;
  bool isFingerInside_ = false;
  double appearedAt_ = 0;  // when the button has appeared or was uncovered, in real seconds
  double readyAt_ = 0;     // time from which taps are accepted, in real seconds
  RoutineHandle holdRoutine_;
};

// The base class of screens, popups and rows of lists. When a button is clicked, OnClick is called first for the
// handlers on the button's own object, then for those on each of its parents, until a handler returns true.
class ClickHandler : public Component {
 public:
  virtual bool OnClick(std::string_view clickName, int argument, Button& button) = 0;
};

// ---- widgets that arrange their children ----

// The base class of Row, Column and Grid, which arrange their children. Hidden children take no space.
class ChildArranger : public WidgetPart {
 public:
  Rect padding;  // left, bottom, right, top
  Vec2 spacing;
  Vec2 align{0.5f, 0.5f};  // position of the children in the free space: 0 left or bottom, 1 right or top
  FIELDS(padding, spacing, align)

 protected:
  friend class Layouter;
  virtual float PreferredLength(const Box& box, int axis) const = 0;  // the space that the children need
  virtual void PlaceChildren(const Box& box, int axis) const = 0;
};

class Row : public ChildArranger {
 protected:
  float PreferredLength(const Box& box, int axis) const override;
  void PlaceChildren(const Box& box, int axis) const override;
};
class Column : public ChildArranger {  // from top to bottom
 protected:
  float PreferredLength(const Box& box, int axis) const override;
  void PlaceChildren(const Box& box, int axis) const override;
};
class Grid : public ChildArranger {  // row by row, from the upper left
 public:
  Vec2 cellSize;    // 0: the columns share the width, and rows are as high as their highest child
  int columns = 0;  // 0: as many as there is space for
  FIELDS_AFTER(ChildArranger, cellSize, columns)

 protected:
  float PreferredLength(const Box& box, int axis) const override;
  void PlaceChildren(const Box& box, int axis) const override;
  int GetColumnCount(const Box& box, int count) const;
  float GetRowHeight(const Box& box) const;
};
