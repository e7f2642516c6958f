// The interface to notifications that a phone shows while the game isn't running. The functions are empty in this
// build.
#pragma once

#include <functional>
#include <string>

#include "engine/base/geometry.h"
#include "foundation/values/date_time.h"

struct ScheduledNotification {
  std::string channel, group;  // the player can mute a channel in the device's settings
  std::string name;            // such as "EnergyRefill_0"; see DeviceNotifications::openedBy
  std::string title, text;
  std::string smallIcon, largeIcon;  // empty: the game's own icon
  Color colour;                      // the background of the icon
  DateTime time;                     // in the device's time zone
};

struct DeviceNotifications {
  std::function<void(const std::string& channel, const std::string& name)> addChannel;  // adds or replaces a channel
  std::function<void(const ScheduledNotification&)> schedule;
  std::function<void()> cancelAll;
  // Asks the player for permission if necessary. Returns 1 if notifications are allowed.
  std::function<int()> askPermission;
  std::function<bool()> isAllowed;  // doesn't ask the player
  std::string openedBy;             // the name of the notification that the player has tapped to open the game, or ""
  static DeviceNotifications& Get() {
    static DeviceNotifications notifications;
    return notifications;
  }
};
