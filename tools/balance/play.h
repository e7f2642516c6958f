// Plays stages with bots that choose more or less well: what a player of their kind would meet. The same seed gives the
// same battle.
#pragma once

#include <string>
#include <vector>

#include "tools/balance/report.h"

// One line a stage; `only` leaves out all others ("2-3", or "2-" for a chapter; "" is every stage).
void PlayStages(const std::vector<Arrival>& arrivals, int seeds, const std::string& only);
