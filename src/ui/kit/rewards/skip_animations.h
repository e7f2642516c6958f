// Some popups play long clips, for example when a box is opened. These clips activate objects, which then play their
// own clips. With SkipAnimations, the player can skip all of them with a tap.
#pragma once

#include "engine/world/object.h"

// Jumps to the end of all clips and tweens below `root`. Looping clips continue. Events of the skipped clips aren't
// sent.
void SkipAnimations(Object& root);
void StopDrumroll();  // must be called when the reward is visible; SkipAnimations calls it, too
