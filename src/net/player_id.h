// The public id of a player, for screens, leaderboards, mails, logs and analytics events. It is calculated from the
// player's secret key, but the key can't be found from the id. An id is shorter than a key, so the two can't be
// confused.
#pragma once

#include "engine/files/cipher.h"

inline std::string GetPublicPlayerId(std::string_view key) { return Sha256(key).substr(0, 20); }
