/*
 * Returns whether there is a connection, and shows a notice if there is none.
 */
#include "platform/network.h"

#include "foundation/popups.h"
#include "tables/language.h"

bool Network::Require() {
  if (!isThere) ShowNotice(Table_Language::Instance()->GetLanguage("Desc_ErrorEnternet"));
  return isThere;
}
