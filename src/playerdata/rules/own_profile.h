// What other players see of the player, and the name under which they do.
#pragma once

#include <string>

#include "foundation/values/profile_records.h"

UserProfile GetPlayerProfile();

int RenamingPrice();  // in crystals. The first time it is 0
// Checks the name, pays and changes it. What is missing is offered in a small shop.
bool Rename(const std::string& name);
