// For popups with long animations, for example when a box is opened. The player can skip these animations with a tap.
#pragma once

#include "engine/world/object.h"

// Jumps to the end of all clips and tweens below `root`. Looping clips continue. Events of the skipped clips aren't
// sent.
void SkipAnimations(Object& root);
void StopDrumroll();  // stops the sound that plays until a reward is visible; SkipAnimations calls this function, too
