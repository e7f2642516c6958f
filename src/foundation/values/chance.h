// The world's one source of chance; without a world, one of its own.
#pragma once

#include "engine/base/random.h"

Random& Chance();
