// The device's network connection. Random rewards need a connection, so that players can't repeat them offline. This
// program always has one, because it needs no server. Tests can switch it off.
#pragma once

struct Network {
  static inline bool isConnected = true;
  static bool RequireConnection();  // Returns whether there is a connection. If not, tells the player.
  // Shows the player an error: either that no response came from the server, or that something else went wrong.
  static void ShowError(bool hasNoResponse);
};
