// What the game aims at, and what lives of bots say to that.
#pragma once

#include <string>

#include "tools/balance/curves.h"

// So many sensible players live through the game, with other luck for each seed. Wherever they come to a new stage, all
// three kinds of players fight there as strong as they are. The text has a line for each figure, with its aim.
std::string SimulatePlayers(int lives, uint64_t seed, const Habits& habits);
