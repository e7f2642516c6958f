// The player's profile as other players see it, and the change of his name.
#pragma once

#include <string>

#include "foundation/values/profile_records.h"

UserProfile GetPlayerProfile();

int GetNameChangePrice();  // in crystals. The first change is free
// Checks the name, takes the price, and changes the name. If the player has too few crystals, a popup offers him more.
bool ChangePlayerName(const std::string& name);
