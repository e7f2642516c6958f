// Shakes a widget and plays a sound, to show why a tap has no effect. For example, a price shakes if the player can't
// pay.
#pragma once

#include "engine/world/object.h"

void PlayErrorShake(Object& widget);
