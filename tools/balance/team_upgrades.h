// How a bot selects and upgrades the player's team, and how strong the player is.
#pragma once

#include <vector>

#include "foundation/ids/character_type.h"

// Selects the heroes and relics of the deck, then buys upgrades for heroes, talents and relics while the player can
// pay. Returns the number of levels that the heroes of the deck gained.
int UpgradeTeam();

// The heroes for which a bot spends its soul stones: all fully awakened heroes of the deck. If there are none, the
// strongest fully awakened hero outside the deck, which may then replace a hero of the deck.
std::vector<CharacterType> GetHeroesToInfuse();

float GetTeamLevel();        // the mean level of the heroes in the deck
bool IsTeamShortOfStones();  // whether a hero of the deck could be upgraded if the player had enough stones

// The strength of the player, from the damage of his team and the health of his wall. With twice the strength he can
// beat about twice as many monsters.
double GetPlayerStrength();
