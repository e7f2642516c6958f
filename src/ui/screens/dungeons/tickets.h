// What is told to a player who has no entry to a dungeon left today.
#pragma once

#include "foundation/ids/types.h"

// Whether there is one left. If not, the player is offered some, or told that they are sold out.
bool HasTicket(StageType dungeon);

// When the player comes to see a dungeon: the first time of the day that he has no entry left.
void OfferTickets(StageType dungeon);
