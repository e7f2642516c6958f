// The random generator of the current World. Without a World, a separate generator.
#pragma once

#include "engine/base/random.h"

Random& GetRandom();
