// Offers tickets to a player who has no entries to a dungeon left today.
#pragma once

#include "foundation/ids/types.h"

// Returns whether the player can enter. If not, opens an offer for tickets, or shows that they are sold out.
bool RequireTicket(StageType dungeon);

// Opens the same offer at most once a day for each dungeon. Must be called when the popup of the dungeon opens.
void OfferTicketsOnceADay(StageType dungeon);
