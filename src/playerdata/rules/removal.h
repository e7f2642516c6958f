// Takes back, by order of the server, what the player should not have: amounts, cards, relics, passes, and packages
// with what was in them. Never more than he has.
#pragma once

#include "foundation/values/mail_records.h"

struct Removal {
  // False if this build doesn't know such an order. Each is carried out once: one that comes again only answers true.
  static bool Execute(const MailRemoveInfo& order);
};
