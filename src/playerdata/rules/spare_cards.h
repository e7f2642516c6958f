// Cards that were kept for heroes who are fully awake, from times when cards were all that one got. Now each becomes a
// soul stone of the hero's tier.
#pragma once

#include "tables/table.h"

Rewards ConvertSpareCards();  // the stones, which the player has from now on; nothing the second time
