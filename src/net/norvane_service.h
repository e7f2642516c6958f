// The game's own server: whether it knows a newer version, what it allows, its time. No server is connected: the check
// is answered as if the device were offline, and the game plays on.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "foundation/runtime/singleton.h"
#include "foundation/values/date_time.h"

struct NorvaneInitCheckInfo {
  int userState = 0;
  int needUpdate = 0;  // 0 none, 1 the player must update, 2 may
  DateTime currentTime;
  std::string country;
};

class NorvaneService : public SceneSingleton<NorvaneService> {
 public:
  using SceneSingleton::Load;
  void Load() {}

  // Answers once, in a later frame; null if no server could be asked.
  void RequestInitGameInfo(bool skip, std::function<void(const NorvaneInitCheckInfo*)> result, int tryCount);

  // The player's name for servers and support. It is made when it is first asked for, and stays on this device.
  static std::string GetUserIndex();
  static std::string GenUserKey();
  // A number in letters and digits that can't be mistaken for each other, filled up with "0".
  static std::string GenAlphabetNumericCode(int64_t sn, int fillCount);

  // Another way to ask, for tests and for whoever connects a server.
  std::function<void(std::function<void(const NorvaneInitCheckInfo*)>)> check;
};
