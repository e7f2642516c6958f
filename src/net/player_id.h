// How a player is called by everybody but his own devices and their servers: on screens, on boards, in mails, logs and
// rows. It follows from his key, but nobody finds that from it. It is shorter than a key, so that none is taken for it.
#pragma once

#include "engine/files/cipher.h"

inline std::string PlayerIDOf(std::string_view key) { return Sha256(key).substr(0, 20); }
