// Shows are clips for special moments. They switch parts on, which then play their own clips. The player can skip a
// show with a tap.
#pragma once

#include "engine/world/object.h"

// Jumps to the end of all clips below. Looping clips go on. Skipped events aren't sent.
void SkipAnimations(Object& root);
void EndDrumroll();  // call it when the prize is visible; SkipShow does it, too
