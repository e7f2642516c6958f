#include "net/network.h"

#include "foundation/runtime/popups.h"
#include "tables/language.h"

bool Network::Require() {
  if (!isThere) ShowNotice(Table_Language::Instance()->GetLanguage("Desc_ErrorEnternet"));
  return isThere;
}
