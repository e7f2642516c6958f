// Brings a part of a scrolled view to where the player looks. Rows of pages that snap are a List with "snaps".
#pragma once

#include "engine/view/widgets/scroll.h"

namespace ScrollViewFocusFunctions {

// The scroll position with the item's middle, moved up by `offsetY`, in the middle of the view.
Vec2 CalculateFocusedScrollPosition(const Scroll& scroll, const Box& item, float offsetY = 0);
void FocusOnItem(Scroll& scroll, const Box& item);
// The same over about 1 / speed real seconds; start it from the component that asks for it.
Routine FocusOnItemCoroutine(Handle<Scroll> scroll, Handle<Box> item, float speed, float offsetY = 0);

// Whether the item's middle lies near the view's edge or outside: `max` and `min` are shares of the view, say 0.8 and
// 0.2. At an end of the way it counts as such wherever it is.
bool IsCheckFocusOnItem(const Scroll& scroll, const Box& item, float max, float min);

}  // namespace ScrollViewFocusFunctions
