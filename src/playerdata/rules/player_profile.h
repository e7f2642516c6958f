// The player's profile on the leaderboards, and his name.
#pragma once

#include <string>

#include "foundation/values/profile_records.h"

UserProfile GetPlayerProfile();

int GetNameChangePrice();  // returns the price in crystals. The first change is free
// Takes the price, and changes the name. Returns false if the name isn't valid or the player can't pay.
bool ChangePlayerName(const std::string& name);
