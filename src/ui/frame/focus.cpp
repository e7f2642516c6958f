/*
 * Converts an item's center on the canvas into a scroll position, then jumps there, glides there,
 * or compares it with the present position.
 */
#include "ui/frame/focus.h"

#include "engine/world/world.h"

namespace ScrollViewFocusFunctions {

namespace {
Vec2 Middle(const Scroll& scroll, const Box& item) {  // in the content's units
  const Box* content = scroll.Content();
  return content ? content->Owner().WorldMatrix().Inverse().Point(item.CanvasArea().Center()) : Vec2{};
}
}  // namespace

Vec2 CalculateFocusedScrollPosition(const Scroll& scroll, const Box& item, float offsetY) {
  return scroll.PositionOf(Middle(scroll, item) + Vec2{0, offsetY});
}

void FocusOnItem(Scroll& scroll, const Box& item) { scroll.SetPosition(CalculateFocusedScrollPosition(scroll, item)); }

Routine FocusOnItemCoroutine(Handle<Scroll> scroll, Handle<Box> item, float speed, float offsetY) {
  if (!scroll || !item) co_return;
  // The target is calculated once, so the movement doesn't follow an item that moves later.
  const Vec2 start = scroll->Position(), target = CalculateFocusedScrollPosition(*scroll, *item, offsetY);
  for (float time = 0; time < 1;) {
    co_await NextFrame();
    // The view can disappear during the wait. The item is no longer needed.
    if (!scroll) co_return;
    time = std::min(1.f, time + speed * scroll->GetWorld().time.realFrame);
    // Slows down towards the end: at time 0.5, 1 - 0.5 * 0.5 = 0.75 of the way is done.
    scroll->SetPosition(Lerp(start, target, 1 - (1 - time) * (1 - time)));
  }
}

bool IsCheckFocusOnItem(const Scroll& scroll, const Box& item, float max, float min) {
  const Vec2 point = Middle(scroll, item), now = scroll.Position();
  const Vec2 high = scroll.PositionOf(point, {max, max}), low = scroll.PositionOf(point, {min, min});
  // A content of 500 in a view of 300 leaves 200 to scroll. An axis with nothing left over is
  // ignored.
  const Vec2 over = scroll.Content()->Area().Size() - scroll.GetBox().Area().Size();
  return (scroll.horizontal && over.x > 0 && (now.x <= high.x || now.x >= low.x)) ||
         (scroll.vertical && over.y > 0 && (now.y <= high.y || now.y >= low.y));
}

}  // namespace ScrollViewFocusFunctions
