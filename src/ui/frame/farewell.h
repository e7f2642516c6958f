// How popups leave. A closed one is dead at once, and whatever follows goes on; its picture stays behind for a moment,
// fades and shrinks. Nothing in it can be tapped or found by name.
#pragma once

#include <string_view>

#include "engine/world/object.h"

void Farewell(const Object& closing);  // before it is hidden

// The same for a widget that goes its own way: its picture plays a clip in front of a layer of popups, and is gone with
// that.
Object& LeaveBehind(const Object& widget, Object& layer, std::string_view clip);
