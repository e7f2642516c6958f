// Takes items away from the player when the server sends a command for this.
#pragma once

#include "foundation/values/mail_records.h"

struct Removal {
  // Does nothing if the command was executed before. Returns false if this build doesn't support the command.
  static bool Execute(const MailRemoveInfo& command);
};
