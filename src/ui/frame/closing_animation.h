// The animation of popups that close. A closed popup is destroyed at once, and the game continues. A copy of its
// visuals stays for a moment, fades and shrinks. The objects in this copy can't be tapped or found by name.
#pragma once

#include <string_view>

#include "engine/world/object.h"

void PlayClosingAnimation(const Object& popup);  // must be called before the popup is hidden

// Copies a single widget into a popup layer and plays a clip on the copy. Returns the copy; it is destroyed when the
// clip ends.
Object& AnimateCopy(const Object& widget, Object& layer, std::string_view clip);
