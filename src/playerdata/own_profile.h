// What other players see of the player.
#pragma once

#include "foundation/profile_records.h"

UserProfile OwnProfile();
