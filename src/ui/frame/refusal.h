// The answer to a tap that can't be granted: what stands in the way shakes its head, and one hears it. It says nothing
// more; where the reason isn't plain to see, a notice goes with it.
#pragma once

#include "engine/world/object.h"

void Refuse(Object& reason);  // a lock, a price
