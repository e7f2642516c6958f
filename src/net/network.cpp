/*
 * Gates actions on the connection flag, and turns errors into translated toasts for the player.
 */
#include "net/network.h"

#include "foundation/runtime/popups.h"
#include "tables/language.h"

bool Network::RequireConnection() {
  if (!isConnected) ShowError(true);
  return isConnected;
}

void Network::ShowError(bool hasNoResponse) {
  ShowToast(Translate(hasNoResponse ? "Desc_ErrorEnternet" : "Desc_Error"));
}
