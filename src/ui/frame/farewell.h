// How popups leave. A closed one is dead at once, and whatever follows goes on; its picture stays behind for a moment,
// fades and shrinks. Nothing in it can be tapped or found by name.
#pragma once

#include "engine/world/object.h"

void Farewell(const Object& closing);  // before it is hidden
