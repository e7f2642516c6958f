// The random numbers of the world. Without a world, a separate generator.
#pragma once

#include "engine/base/random.h"

Random& GetRandom();
