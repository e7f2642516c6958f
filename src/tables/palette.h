// The colors of tiers and elements. Pictures use the same colors; all are defined in assets/art/colors.json.
#pragma once

#include "engine/base/geometry.h"
#include "foundation/ids/types.h"

Color TierColor(Tier tier);
Color ElementColor(AttributeType element);
