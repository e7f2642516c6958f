/*
 * Converts an item's place on the canvas into a scroll position, and either jumps there, glides
 * there over several frames, or checks how far the item is from the middle of the view. All three
 * ways start from CenterInContent, so they agree on what the item's center is.
 */
#include "ui/frame/scroll_focus.h"

#include "engine/world/world.h"

namespace ScrollViewFocusFunctions {

namespace {
// Returns the center of the item, in the coordinates of the scrolled content.
Vec2 CenterInContent(const Scroll& scroll, const Box& item) {
  // The inverse matrix of the content removes its current scroll offset, so the result doesn't
  // depend on how far the view is scrolled.
  const Box* content = scroll.Content();
  return content ? content->Owner().WorldMatrix().Inverse().TransformPoint(item.CanvasArea().Center()) : Vec2{};
}
}  // namespace

Vec2 CalculateFocusedScrollPosition(const Scroll& scroll, const Box& item, float offsetY) {
  return scroll.GetScrollRatioToShowPoint(CenterInContent(scroll, item) + Vec2{0, offsetY});
}

void FocusOnItem(Scroll& scroll, const Box& item) { scroll.SetPosition(CalculateFocusedScrollPosition(scroll, item)); }

Routine FocusOnItemCoroutine(Handle<Scroll> scroll, Handle<Box> item, float progressPerSecond, float offsetY) {
  if (!scroll || !item) co_return;
  // Start and target are calculated once. The item may disappear during the movement, but if it
  // moves, the target doesn't follow.
  const Vec2 start = scroll->Position(), target = CalculateFocusedScrollPosition(*scroll, *item, offsetY);
  for (float progress = 0; progress < 1;) {
    co_await NextFrame();
    // The view can be destroyed while the coroutine waits, so the handle is checked after each
    // frame.
    if (!scroll) co_return;
    // The limit of 1 makes the last step end exactly at the target. With 2 per second and a frame
    // of 0.1 seconds, progress is 0.2 and the eased progress 1 - 0.8 * 0.8 = 0.36.
    progress = std::min(1.f, progress + progressPerSecond * scroll->GetWorld().time.realFrameSeconds);
    const float easedProgress = 1 - (1 - progress) * (1 - progress);  // the movement becomes slower towards the end
    scroll->SetPosition(Lerp(start, target, easedProgress));
  }
}

bool IsCheckFocusOnItem(const Scroll& scroll, const Box& item, float middlePartEnd, float middlePartStart) {
  const Vec2 itemCenter = CenterInContent(scroll, item), position = scroll.Position();
  // At these two scroll positions, the item's center is exactly on the edge of the view's middle part.
  const Vec2 positionWithItemAtEnd = scroll.GetScrollRatioToShowPoint(itemCenter, {middlePartEnd, middlePartEnd}),
             positionWithItemAtStart = scroll.GetScrollRatioToShowPoint(itemCenter, {middlePartStart, middlePartStart});
  const Vec2 scrollRange = scroll.Content()->Area().Size() - scroll.GetBox().Area().Size();
  // A direction counts only if the content is larger than the view, because otherwise scrolling
  // can't bring the item closer.
  const bool canScrollX = scroll.horizontal && scrollRange.x > 0, canScrollY = scroll.vertical && scrollRange.y > 0;
  // A higher scroll position moves the item towards the start of the view, so the position with
  // the item at the end is the lower limit. An item exactly on an edge counts as outside.
  const bool isOutsideX = position.x <= positionWithItemAtEnd.x || position.x >= positionWithItemAtStart.x;
  const bool isOutsideY = position.y <= positionWithItemAtEnd.y || position.y >= positionWithItemAtStart.y;
  return (canScrollX && isOutsideX) || (canScrollY && isOutsideY);
}

}  // namespace ScrollViewFocusFunctions
