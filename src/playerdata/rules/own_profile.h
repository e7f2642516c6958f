// What other players see of the player.
#pragma once

#include "foundation/values/profile_records.h"

UserProfile OwnProfile();
