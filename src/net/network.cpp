#include "net/network.h"

#include "foundation/runtime/popups.h"
#include "tables/language.h"

bool Network::Require() {
  if (!isConnected) ShowError(true);
  return isConnected;
}

void Network::ShowError(bool isSilent) { ShowToast(Translate(isSilent ? "Desc_ErrorEnternet" : "Desc_Error")); }
