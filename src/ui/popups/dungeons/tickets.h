// Entries to dungeons: a ticket or, when they are used up, an advert of the day.
#pragma once

#include "ui/kit/amounts/entry.h"

EntryPrice TicketFor(StageType dungeon, const char* purpose);  // "G_Start_", "G_Sweep_": for the logs

// Whether there is one left. If not, the player is offered some, or told that they are sold out.
bool HasTicket(StageType dungeon);

// When the player comes to see a dungeon, once a day.
void OfferTickets(StageType dungeon);
