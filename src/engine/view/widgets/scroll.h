// A view that shows a part of a larger content. The content is the view's first child. The player drags the content.
// After a fast drag, the content slides on until it gets slow or a finger stops it. If the content was dragged beyond
// its end, it moves back. A vertical view usually looks like this:
//
//   {"name": "View", "Box": {...}, "Scroll": {}, "children": [
//     {"name": "Content", "Box": {"anchor": [0, 1, 1, 1]}, "Column": {}, "children": [...]}]}
#pragma once

#include "engine/view/widgets/widget.h"
#include "engine/world/template.h"

class Scroll : public TouchTarget {
 public:
  Signal<> dragBegan, dragEnded;
  Signal<> moved;

  // The scroll position as a ratio: (0, 0) shows the lower left corner of the content, (1, 1) the upper right corner. A
  // list begins at (0, 1).
  Vec2 Position() const;
  void SetPosition(Vec2 scrollRatio);
  void ScrollSmoothlyTo(Vec2 scrollRatio);
  // Returns the scroll position that shows a widget. `alignment` is the widget's place in the view: (0, 0) is the lower
  // left, (1, 1) the upper right.
  Vec2 GetScrollRatioToShow(const Box& widget, Vec2 alignment = {0.5f, 0.5f}) const;
  // Returns the scroll position that shows a point of the content.
  Vec2 GetScrollRatioToShowPoint(Vec2 point, Vec2 alignment = {0.5f, 0.5f}) const;

  Box* Content() const;
  bool IsDragging() const { return isDragging_; }
  // Whether the content moves fast without a finger, for example after a flick, or has done so a moment ago. A tap then
  // is meant to stop the content, or was aimed at a widget that has moved away.
  bool HasJustMovedByItself() const;

  // These settings are read from data files. SetEnabled(false) stops all scrolling.
  bool horizontal = false, vertical = true;
  float maxHeight = 0;  // if not 0, the view is as high as its content, but at most this high
  // The scroll bars. They are hidden while the whole content is visible.
  Ref<Box> verticalBar, horizontalBar;
  FIELDS(horizontal, vertical, maxHeight, verticalBar, horizontalBar)

  bool OnPointer(const PointerEvent& event) override;
  bool WantsDrag(Vec2 direction) const override;
  bool OnWheel(Vec2 steps) override;
  void OnResized() override;

 protected:
  void OnCreated() override;
  void OnHidden() override;
  void OnUpdate(float seconds) override;
  void OnEnabledChanged() override;

  // How far the content has moved to the left and upwards. At (0, 0), the view shows the upper left of the content.
  Vec2 Offset() const { return offset_; }
  void SetOffset(Vec2 offset);
  Vec2 GetMaxOffset() const;                                 // the offset at the end of the content
  Vec2 DragStartOffset() const { return dragStartOffset_; }  // the offset when the last drag began
  double DragSeconds() const;                                // real seconds since the last drag began
  void ScrollSmoothlyToOffset(Vec2 offset);
  void ScrollByWheelToOffset(Vec2 offset);
  virtual void OnScrolled() {}
  virtual void OnReleased(bool /*wasDragged*/) {}  // called when the finger was lifted; may call ScrollSmoothlyToOffset
  virtual void OnArrived() {}                      // called when a glide is nearly at its target

 private:
  Vec2 Clamp(Vec2 offset) const;
  void UpdateScrollbars();
  void ReleaseFinger();

  enum class Motion : uint8_t { None, Fling, Glide };
  Vec2 offset_, speed_, targetOffset_;
  Vec2 dragStartPoint_, dragStartOffset_, lastOffset_;
  int finger_ = noFinger;
  Motion motion_ = Motion::None;
  bool isDragging_ = false, hasArrived_ = true;
  bool isMovedByWheel_ = false;  // whether the wheel has started the last glide
  double dragStartTime_ = 0;
  // The time at which the player has noticed where the content is after a fast movement, in real seconds. Until then,
  // buttons that ignore early taps can't be tapped, and a tap beside a button doesn't press it.
  double positionNoticedAt_ = 0;
};
