// Animates popups that close. A closed popup is destroyed at once, and the game continues. Only a copy of the popup's
// visuals stays for a moment, fades and shrinks. The objects in the copy can't be tapped or found by name.
#pragma once

#include <string_view>

#include "engine/world/object.h"

void PlayClosingAnimation(const Object& popup);  // must be called before the popup is hidden

// Copies a single widget into a popup layer, plays a clip on the copy, and returns the copy. The copy is destroyed when
// the clip ends.
Object& PlayClipOnCopy(const Object& widget, Object& layer, std::string_view clipName);
