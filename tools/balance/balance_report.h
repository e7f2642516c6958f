// Measures the balance of the game with simulated players, and compares the results with their targets.
#pragma once

#include <string>

#include "tools/balance/curves.h"

// Simulates `playerCount` sensible players, with a different seed for each. At each new stage that one of them reaches,
// bots of all three skill levels fight with his team. Returns a text with a line for each figure: its name, its value
// and its target.
std::string SimulatePlayers(int playerCount, uint64_t seed, const Habits& habits);
