// The effect of closing popups. A closed popup is destroyed at once, and the game goes on. Its picture stays for a
// moment, fades and shrinks. Nothing in this picture can be tapped or found by name.
#pragma once

#include <string_view>

#include "engine/world/object.h"

void PlayClosingAnimation(const Object& closing);  // call it before the popup is hidden

// The same for a single widget: its picture plays a clip in front of a layer of popups, and is removed at the end.
Object& AnimateCopy(const Object& widget, Object& layer, std::string_view clip);
