// Returns the colors of tiers and elements. The game reads them from assets/art/colors.json.
#pragma once

#include "engine/base/geometry.h"
#include "foundation/ids/types.h"

Color TierColor(Tier tier);
Color ElementColor(AttributeType element);
