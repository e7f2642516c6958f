// The player's profile on the leaderboards, and his name.
#pragma once

#include <string>

#include "foundation/values/profile_records.h"

UserProfile GetPlayerProfile();

int GetNameChangePrice();  // returns the price in crystals. The first change is free
// Charges the player, and changes his name. Returns false if the name isn't valid or the player can't pay.
bool ChangePlayerName(const std::string& name);
