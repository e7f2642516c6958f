// Schedules notifications that the device shows while the game isn't running: when energy is full or a mail contains
// energy, when a special recruit has new heroes, when the stone dungeon has the player's element, and reminders after
// some days. They are scheduled when the game is minimized, and cancelled when it is opened again.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"
#include "platform/device_notifications.h"

#define NOTIFICATION_TYPES(X) \
  X(None, 0) X(EnergyRefill, 100) X(EnergyMail, 101) X(SuperHeroContest, 110) X(DungeonStoneChange, 120)
ENUM(NotificationType, int, NOTIFICATION_TYPES)

struct NotificationData {
  bool Active = true;
  ::NotificationType NotificationType = ::NotificationType::None;
  int Index = 0;  // distinguishes notifications of the same type; for DungeonStoneChange, the CurrencyType of the stone
  std::string Title, Desc;  // keys of the texts
  std::string SmallIcon, LargeIcon;
  Color IconBGColor;
  FIELDS(Active, NotificationType, Index, Title, Desc, SmallIcon, LargeIcon, IconBGColor)
};
struct NotificationRepeatData : NotificationData {
  int RepeatCount = 1;  // number of days on which it is shown
  FIELDS_AFTER(NotificationData, RepeatCount)
};
struct NotificationTimeData : NotificationRepeatData {
  int AddDay = 0, NotiHour = 0, NotiMinute = 0;  // the first day, counted from today, and the time of day
  FIELDS_AFTER(NotificationRepeatData, AddDay, NotiHour, NotiMinute)
};

class NotificationManager : public SceneSingleton<NotificationManager> {
 public:
  std::vector<NotificationData> notificationDatas;  // their times depend on the player's data
  std::vector<NotificationRepeatData> notificationRepeatDatas;
  std::vector<NotificationTimeData> notificationTimeDatas;
  FIELDS(notificationDatas, notificationRepeatDatas, notificationTimeDatas)

  void Load() override;
  void LoadComplete() override;

  void SetNotification();  // replaces all scheduled notifications
  void CancelAllNotification();
  const std::vector<ScheduledNotification>& GetScheduled() const { return scheduled_; }  // the earliest first

  // Asks the player if necessary, and saves his answer in the options; returns 1 if notifications are allowed.
  int CheckPermissionStatus();
  Signal<> permissionChecked;  // sent after CheckPermissionStatus
  void CheckNotificationPermissionStatus(const std::function<void(bool)>& callback);  // doesn't ask the player

 protected:
  void OnPaused(bool paused) override;

 private:
  void UpdatePermission();
  void SendNotification(const NotificationData& data, double delay, int repeatCount);
  void ScheduleDaily(const NotificationRepeatData& data, int day, int minuteOfDay);
  std::vector<ScheduledNotification> scheduled_;
  std::string openedBy_;  // the name of the notification by which the player has opened the game
};
