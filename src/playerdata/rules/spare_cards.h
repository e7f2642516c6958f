// Converts the cards of fully awakened heroes to soul stones. Only old saves contain such cards.
#pragma once

#include "tables/table.h"

Rewards ConvertSpareCardsToSoulStones();  // returns the soul stones that the player gets
