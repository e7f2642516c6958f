// Converts cards of fully awake heroes into soul stones of their tier. Players can have such cards from the time before
// soul stones existed.
#pragma once

#include "tables/table.h"

Rewards ConvertSpareCards();  // returns the soul stones that the player got; none the second time
