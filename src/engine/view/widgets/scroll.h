// A view of a larger content. Drags move the content. After a fast drag it goes on by itself until a finger stops it,
// and if it was dragged beyond its end it moves back. The content is the view's first child, in a vertical view usually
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

  // 0..1 on each axis, from the left and from the bottom. (0, 1) is the beginning, also if everything fits into the
  // view.
  Vec2 Position() const;
  void SetPosition(Vec2 position);
  void GlideTo(Vec2 position);
  // The position at which a widget of the content is at `place` of the view, as near as the ends allow: 0 is the left
  // or lower edge, 1 the right or upper one. The second form takes a point, in units of the content.
  Vec2 PositionOf(const Box& widget, Vec2 place = {0.5f, 0.5f}) const;
  Vec2 PositionOf(Vec2 point, Vec2 place = {0.5f, 0.5f}) const;

  Box* Content() const;
  bool IsDragging() const { return isDragging_; }

  // settings; SetEnabled(false) stops all scrolling
  bool horizontal = false, vertical = true;
  float maxHeight = 0;          // if not 0, the view is as high as its content, up to this
  Ref<Box> bar, horizontalBar;  // scroll bars, which move within their parents; hidden while everything is visible
  FIELDS(horizontal, vertical, maxHeight, bar, horizontalBar)

  bool OnPointer(const PointerEvent& event) override;
  bool WantsDrag(Vec2 direction) const override;
  bool OnWheel(Vec2 notches) override;
  void OnResized() override;

 protected:
  void OnCreated() override;
  void OnHidden() override;
  void Frame(float seconds) override;
  void OnEnabledChanged() override;

  // The offset is how far the content was moved from its beginning, to the left and upwards. At 0 the upper left
  // corners of content and view are at the same point.
  Vec2 Offset() const { return offset_; }
  void SetOffset(Vec2 offset);
  Vec2 Range() const;                                // the offset at its end
  Vec2 DragStart() const { return grabbedOffset_; }  // the offset when the last drag began
  double DragSeconds() const;                        // real seconds since then
  void GlideToOffset(Vec2 offset);
  virtual void Moved() {}
  virtual void Released(bool /*wasDragged*/) {}  // the finger was lifted; may call GlideToOffset
  virtual void Arrived() {}                      // a glide has nearly ended

 private:
  Vec2 Clamp(Vec2 offset) const;
  void ShowBars();
  void Release();

  enum class Motion : uint8_t { None, Free, Glide };
  Vec2 offset_, speed_, target_;
  Vec2 grabbed_, grabbedOffset_, lastOffset_;
  int finger_ = -1;
  Motion motion_ = Motion::None;
  bool isDragging_ = false, hasArrived_ = true;
  double draggingSince_ = 0;
};
