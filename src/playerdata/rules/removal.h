// Removes items that the player must not have, for a command of the server: amounts, cards, relics, passes, and
// packages with their contents. Never removes more than the player has.
#pragma once

#include "foundation/values/mail_records.h"

struct Removal {
  // Returns false if this build doesn't support the command. Each command is executed only once: if it arrives again,
  // this function only returns true.
  static bool Execute(const MailRemoveInfo& command);
};
