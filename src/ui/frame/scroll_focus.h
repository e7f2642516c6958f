// Scrolls a view until an item is in the center of the view.
#pragma once

#include "engine/view/widgets/scroll.h"

namespace ScrollViewFocusFunctions {

// Returns the scroll position at which the item is `offsetY` units below the center of the view.
Vec2 CalculateFocusedScrollPosition(const Scroll& scroll, const Box& item, float offsetY = 0);
void FocusOnItem(Scroll& scroll, const Box& item);
// Scrolls smoothly to the item within 1 / `progressPerSecond` seconds. Also works while the game is paused.
Routine FocusOnItemCoroutine(Handle<Scroll> scroll, Handle<Box> item, float progressPerSecond, float offsetY = 0);

// Returns whether the item's center is outside the middle part of the view. The middle part reaches from
// `middlePartStart` to `middlePartEnd`, for example from 0.2 to 0.8, where 0 and 1 are the edges of the view. Also
// returns true if the view is scrolled to its start or end.
bool IsCheckFocusOnItem(const Scroll& scroll, const Box& item, float middlePartEnd, float middlePartStart);

}  // namespace ScrollViewFocusFunctions
