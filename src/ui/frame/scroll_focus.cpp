#include "ui/frame/scroll_focus.h"

#include "engine/world/world.h"

namespace ScrollViewFocusFunctions {

namespace {
// The center of the item, in the coordinates of the scrolled content.
Vec2 CenterInContent(const Scroll& scroll, const Box& item) {
  const Box* content = scroll.Content();
  return content ? content->Owner().WorldMatrix().Inverse().TransformPoint(item.CanvasArea().Center()) : Vec2{};
}
}  // namespace

Vec2 CalculateFocusedScrollPosition(const Scroll& scroll, const Box& item, float offsetY) {
  return scroll.PositionOf(CenterInContent(scroll, item) + Vec2{0, offsetY});
}

void FocusOnItem(Scroll& scroll, const Box& item) { scroll.SetPosition(CalculateFocusedScrollPosition(scroll, item)); }

Routine FocusOnItemCoroutine(Handle<Scroll> scroll, Handle<Box> item, float speed, float offsetY) {
  if (!scroll || !item) co_return;
  const Vec2 start = scroll->Position(), target = CalculateFocusedScrollPosition(*scroll, *item, offsetY);
  for (float progress = 0; progress < 1;) {
    co_await NextFrame();
    if (!scroll) co_return;
    progress = std::min(1.f, progress + speed * scroll->GetWorld().time.realFrameSeconds);
    scroll->SetPosition(Lerp(start, target, 1 - (1 - progress) * (1 - progress)));
  }
}

bool IsCheckFocusOnItem(const Scroll& scroll, const Box& item, float max, float min) {
  const Vec2 center = CenterInContent(scroll, item), position = scroll.Position();
  const Vec2 positionAtMax = scroll.PositionOf(center, {max, max}),
             positionAtMin = scroll.PositionOf(center, {min, min});
  const Vec2 scrollRange = scroll.Content()->Area().Size() - scroll.GetBox().Area().Size();
  return (scroll.horizontal && scrollRange.x > 0 && (position.x <= positionAtMax.x || position.x >= positionAtMin.x)) ||
         (scroll.vertical && scrollRange.y > 0 && (position.y <= positionAtMax.y || position.y >= positionAtMin.y));
}

}  // namespace ScrollViewFocusFunctions
