// Nothing uses it yet. Scrolls a view until an item is in its middle. For pages that snap, use a List with "snaps".
#pragma once

#include "engine/view/widgets/scroll.h"

namespace ScrollViewFocusFunctions {

// The scroll position at which the item's middle, moved up by `offsetY`, is in the middle of the view.
Vec2 CalculateFocusedScrollPosition(const Scroll& scroll, const Box& item, float offsetY = 0);
void FocusOnItem(Scroll& scroll, const Box& item);
// The same as a movement of about 1 / speed real seconds. Start it from the component that calls it.
Routine FocusOnItemCoroutine(Handle<Scroll> scroll, Handle<Box> item, float speed, float offsetY = 0);

// Whether the item's middle is near the edge of the view or outside. `max` and `min` are shares of the view, for
// example 0.8 and 0.2. Always true while the view is at one of its ends.
bool IsCheckFocusOnItem(const Scroll& scroll, const Box& item, float max, float min);

}  // namespace ScrollViewFocusFunctions
