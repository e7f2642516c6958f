// The device's own service for notices that it shows while nobody plays. A desktop has none: whatever is empty here
// isn't asked, and notices are allowed.
#pragma once

#include <functional>
#include <string>

#include "engine/base/geometry.h"
#include "foundation/values/date_time.h"

struct ScheduledNotification {
  std::string channel, group;  // players can silence a channel in the device's settings
  std::string name;            // what the game hears if it is opened by this notice: "EnergyRefill_0"
  std::string title, text;
  std::string smallIcon, largeIcon;  // "" for the game's own
  Color colour;                      // behind the icon
  DateTime time;                     // of the device, in its zone
};

struct DeviceNotifications {
  std::function<void(const std::string& channel, const std::string& name)> addChannel;  // or replaces it
  std::function<void(const ScheduledNotification&)> plan;
  std::function<void()> cancelAll;
  std::function<int()> askPermission;  // of the player, if the device wants that; 1: allowed
  std::function<bool()> isAllowed;     // without asking him
  std::string openedBy;                // the name of the notice that opened the game
  static DeviceNotifications& Get() {
    static DeviceNotifications notices;
    return notices;
  }
};
