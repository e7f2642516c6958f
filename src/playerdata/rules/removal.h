// Removes items from the player when the server sends a command.
#pragma once

#include "foundation/values/mail_records.h"

struct Removal {
  // Executes each command only once. Returns false if this build doesn't support the command.
  static bool Execute(const MailRemoveInfo& command);
};
