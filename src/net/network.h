// The device's connection. What is drawn by chance asks for one. This build needs no server, so there always is one;
// tests may cut it.
#pragma once

struct Network {
  static inline bool isThere = true;
  static bool Require();  // whether there is one; if not, the player is told
  // Tells him that a server was silent, or that it has answered and something else went wrong.
  static void TellFailure(bool isSilent);
};
