// How a bot makes his team stronger, and how strong it is.
#pragma once

#include <vector>

#include "foundation/ids/character_type.h"

int Grow();  // heroes, talents, relics, and who is in the team; answers how many levels the team's heroes gained

// Whom his spirits are for: the team, as far as it is fully awake. While all of it still waits for cards, the best of
// those at home rises, and may take somebody's place.
std::vector<CharacterType> WhomToInfuse();

float TeamLevel();   // the mean of its heroes
bool LacksStones();  // somebody of the team could be trained at once, but for his stones

// What the team's damage and the wall are worth together: twice as much beats about twice as many monsters.
double Strength();
