// Whether the device is connected to a network. Random rewards need a connection, so that players can't repeat them
// offline until they like the result. In this program, `isConnected` is always true. Only tests set it to false.
#pragma once

struct Network {
  static inline bool isConnected = true;
  static bool RequireConnection();  // returns isConnected; if it is false, also shows the player an error
  // Shows the player that the server hasn't responded, or that another error has occurred.
  static void ShowError(bool hasNoResponse);
};
