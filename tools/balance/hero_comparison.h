// Compares the strength of all heroes.
#pragma once

#include <string>

#include "tools/balance/curves.h"

// Returns a table with the damage per second of each hero at each step, against a boss, a row and a crowd of monsters,
// and what merging gains. If `playerCount` isn't 0, this number of players is simulated, too. Then the text also says
// how often their teams win with each hero, and how much damage the active skills of legends do.
std::string CompareHeroes(int playerCount, const Habits& habits);
