// Offers tickets for dungeons.
#pragma once

#include "foundation/ids/types.h"

// Returns whether the player can enter the dungeon. If he can't, offers him tickets.
bool HasTicketElseOfferTickets(StageType dungeon);

// Offers tickets if the player can't enter the dungeon, but only once a day.
void OfferTicketsOnceADay(StageType dungeon);
