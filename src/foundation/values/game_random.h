// Random numbers for the rules of the game.
#pragma once

#include "engine/base/random.h"

// Returns the random generator of the current World. If no World exists, returns a separate generator.
Random& GetRandom();
