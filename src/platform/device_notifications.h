// The interface to the device's notifications, which it shows while the game isn't running. A desktop has none: the
// functions are empty, and notifications count as allowed.
#pragma once

#include <functional>
#include <string>

#include "engine/base/geometry.h"
#include "foundation/values/date_time.h"

struct ScheduledNotification {
  std::string channel, group;  // the player can mute a channel in the device's settings
  std::string name;  // such as "EnergyRefill_0"; passed to the game if the player opens it by this notification
  std::string title, text;
  std::string smallIcon, largeIcon;  // empty: the game's own icon
  Color colour;                      // the background of the icon
  DateTime time;                     // in the device's time zone
};

struct DeviceNotifications {
  std::function<void(const std::string& channel, const std::string& name)> addChannel;  // adds or replaces a channel
  std::function<void(const ScheduledNotification&)> plan;
  std::function<void()> cancelAll;
  // Asks the player if the device requires it; returns 1 if notifications are allowed.
  std::function<int()> askPermission;
  std::function<bool()> isAllowed;  // doesn't ask the player
  std::string openedBy;             // the name of the notification by which the player has opened the game
  static DeviceNotifications& Get() {
    static DeviceNotifications notifications;
    return notifications;
  }
};
