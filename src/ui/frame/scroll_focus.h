// Scrolls a view until an item is in the center of the view.
#pragma once

#include "engine/view/widgets/scroll.h"

namespace ScrollViewFocusFunctions {

// Returns the scroll position that shows the item in the center of the view. `offsetY` moves the item down.
Vec2 CalculateFocusedScrollPosition(const Scroll& scroll, const Box& item, float offsetY = 0);
void FocusOnItem(Scroll& scroll, const Box& item);
// Scrolls smoothly to the item, within 1 / `speed` real seconds.
Routine FocusOnItemCoroutine(Handle<Scroll> scroll, Handle<Box> item, float speed, float offsetY = 0);

// Returns whether the item is too far from the center of the view. `min` and `max` are ratios of the view's size, such
// as 0.2 and 0.8. Always returns true at the ends of the scroll range.
bool IsCheckFocusOnItem(const Scroll& scroll, const Box& item, float max, float min);

}  // namespace ScrollViewFocusFunctions
