// The device's connection. Draws by chance need one. This build needs no server, so it always has a connection; tests
// may switch it off.
#pragma once

struct Network {
  static inline bool isConnected = true;
  static bool Require();  // whether there is one; if not, the player is told
  // Tells him that a server was silent, or that it has answered and something else went wrong.
  static void ShowError(bool isSilent);
};
