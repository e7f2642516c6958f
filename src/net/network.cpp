#include "net/network.h"

#include "foundation/runtime/popups.h"
#include "tables/language.h"

bool Network::Require() {
  if (!isThere) TellFailure(true);
  return isThere;
}

void Network::TellFailure(bool isSilent) {
  ShowNotice(Table_Language::Instance()->GetLanguage(isSilent ? "Desc_ErrorEnternet" : "Desc_Error"));
}
