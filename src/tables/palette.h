// Returns the colors of tiers and elements. They are defined in assets/art/colors.json, which the pictures use, too.
#pragma once

#include "engine/base/geometry.h"
#include "foundation/ids/types.h"

Color TierColor(Tier tier);
Color ElementColor(AttributeType element);
