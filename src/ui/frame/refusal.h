// Feedback for a tap that isn't possible: the widget that is the reason shakes, with a sound. If the reason isn't
// obvious, also show a notice.
#pragma once

#include "engine/world/object.h"

void PlayErrorShake(Object& reason);  // for example a lock or a price
