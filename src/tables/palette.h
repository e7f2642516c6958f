// The colours that stand for tiers and elements. Pictures take the same ones from assets/art/colors.json.
#pragma once

#include "engine/base/geometry.h"
#include "foundation/ids/types.h"

Color TierColor(Tier tier);
Color ElementColor(AttributeType element);
