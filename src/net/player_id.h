// Returns the public id of a player. The id is calculated from his secret key, but nobody can calculate the key from
// the id.
#pragma once

#include "engine/files/cipher.h"

inline std::string GetPublicPlayerId(std::string_view key) { return GetSha256Hex(key).substr(0, 20); }
