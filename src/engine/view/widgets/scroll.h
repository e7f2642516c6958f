// A view on something larger. Drags move the content; flung, it goes on by itself until a finger holds it, and drawn
// beyond its end it comes back. The content is the view's first child, in a vertical view usually
//
//   {"name": "View", "Box": {...}, "Scroll": {}, "children": [
//     {"name": "Content", "Box": {"anchor": [0, 1, 1, 1]}, "Column": {}, "children": [...]}]}
#pragma once

#include "engine/view/widgets/widget.h"
#include "engine/world/template.h"

class Scroll : public Touch {
 public:
  Signal<> dragBegan, dragEnded;
  Signal<> moved;

  // 0..1 on each axis, from the left and from the bottom. (0, 1) is the beginning, also where everything fits in.
  Vec2 Position() const;
  void SetPosition(Vec2 position);
  void GlideTo(Vec2 position);
  // The position that brings a widget of the content to a place of the view, as near as the ends allow: 0 is the left
  // or lower edge, 1 the right or upper one. Or a point, in the content's own units.
  Vec2 PositionOf(const Box& widget, Vec2 place = {0.5f, 0.5f}) const;
  Vec2 PositionOf(Vec2 point, Vec2 place = {0.5f, 0.5f}) const;

  Box* Content() const;
  bool IsDragging() const { return isDragging_; }

  // settings; switched off with SetEnabled(false) it stands still
  bool horizontal = false, vertical = true;
  float maxHeight = 0;          // where it is set, the view is as high as its content, but not higher
  Ref<Box> bar, horizontalBar;  // show along their parents which part is seen; hidden while all of it is
  FIELDS(horizontal, vertical, maxHeight, bar, horizontalBar)

  bool OnPointer(const PointerEvent& event) override;
  bool WantsDrag(Vec2 direction) const override;
  bool OnWheel(Vec2 notches) override;
  void Resized() override;

 protected:
  void Created() override;
  void Hidden() override;
  void Frame(float seconds) override;
  void Switched() override;

  // The offset is how far the content was moved from its beginning, where the upper left corners meet: left and
  // upwards.
  Vec2 Offset() const { return offset_; }
  void SetOffset(Vec2 offset);
  Vec2 Range() const;                                // the offset at its end
  Vec2 DragStart() const { return grabbedOffset_; }  // the offset when the last drag began
  double DragSeconds() const;                        // since then, of real time
  void GlideToOffset(Vec2 offset);
  virtual void Moved() {}
  virtual void Released(bool /*wasDragged*/) {}  // by its finger; may glide somewhere instead of going on
  virtual void Arrived() {}                      // a glide is as good as over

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
