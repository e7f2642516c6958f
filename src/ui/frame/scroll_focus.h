// Scrolls a view until an item is in its center. For pages that snap into place, use a List with "snaps" instead.
#pragma once

#include "engine/view/widgets/scroll.h"

namespace ScrollViewFocusFunctions {

// Returns the scroll position that brings the item's center, moved up by `offsetY`, to the center of the view.
Vec2 CalculateFocusedScrollPosition(const Scroll& scroll, const Box& item, float offsetY = 0);
void FocusOnItem(Scroll& scroll, const Box& item);
// Scrolls to the item in about 1 / `speed` real seconds. Start the routine from the component that calls it.
Routine FocusOnItemCoroutine(Handle<Scroll> scroll, Handle<Box> item, float speed, float offsetY = 0);

// Whether the item's center is near the edge of the view, or outside of it. `max` and `min` are the limits of the inner
// area, from 0 to 1, for example 0.8 and 0.2. Always true while the view is scrolled to one of its ends.
bool IsCheckFocusOnItem(const Scroll& scroll, const Box& item, float max, float min);

}  // namespace ScrollViewFocusFunctions
