// Shows the player why a tap isn't possible: the widget that is the reason shakes, with a sound. If the reason isn't
// obvious, also show a toast.
#pragma once

#include "engine/world/object.h"

void PlayErrorShake(Object& reason);  // `reason` is for example a lock or a price
