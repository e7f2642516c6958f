// Functions that skip the long animations of popups, such as the opening of a box, when the player taps.
#pragma once

#include "engine/world/object.h"

// Jumps to the end of all clips and tweens of `root` and its children. Looping clips continue. Events of the skipped
// clips aren't sent.
void SkipAnimations(Object& root);
// Stops the sound that plays until a reward is visible. SkipAnimations calls this function, too.
void StopRewardDrumroll();
