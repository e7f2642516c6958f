// Notices that the phone shows while the game is closed. A desktop needs none: they are allowed, and nothing is
// planned.
#pragma once

#include "foundation/runtime/singleton.h"

class NotificationManager : public SceneSingleton<NotificationManager> {
 public:
  int CheckPermissionStatus();  // 1: allowed; the player's options remember it
};
