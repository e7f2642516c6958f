// Schedules notifications that the device shows while the game isn't running. They tell the player that
// - his energy is full, or a mail with energy has arrived,
// - the special recruit has new heroes,
// - the stone dungeon now has an element that he has selected in the options,
// - he hasn't played for some days.
// All notifications are scheduled when the game is minimized, and cancelled when the game is opened again.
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
  int RepeatCount = 1;  // number of days on which the notification is shown
  FIELDS_AFTER(NotificationData, RepeatCount)
};
struct NotificationTimeData : NotificationRepeatData {
  int AddDay = 0, NotiHour = 0, NotiMinute = 0;  // the first day, counted from today, and the time of day
  FIELDS_AFTER(NotificationRepeatData, AddDay, NotiHour, NotiMinute)
};

class NotificationManager : public SceneSingleton<NotificationManager> {
 public:
  std::vector<NotificationData> notificationDatas;  // shown at a time that is calculated from the player's data
  std::vector<NotificationRepeatData> notificationRepeatDatas;
  std::vector<NotificationTimeData> notificationTimeDatas;
  FIELDS(notificationDatas, notificationRepeatDatas, notificationTimeDatas)

  void Load() override;
  void LoadComplete() override;

  void SetNotification();  // replaces all scheduled notifications
  void CancelAllNotification();
  // Returns the notifications, sorted by time. The earliest notification is first.
  const std::vector<ScheduledNotification>& GetScheduled() const { return scheduledNotifications_; }

  // Asks the player for permission if necessary. Returns 1 if notifications are allowed.
  int CheckPermissionStatus();
  Signal<> permissionChecked;  // sent after CheckPermissionStatus
  // Tells `callback` whether notifications are allowed. Doesn't ask the player.
  void CheckNotificationPermissionStatus(const std::function<void(bool isAllowed)>& callback);

 protected:
  void OnPaused(bool paused) override;

 private:
  void UpdateNotificationPermission();
  void SendNotification(const NotificationData& data, double delaySeconds, int repeatCount);
  void ScheduleDailyNotification(const NotificationRepeatData& data, int daysFromToday, int minuteOfDay);
  std::vector<ScheduledNotification> scheduledNotifications_;
  std::string tappedNotification_;  // the name of the notification that the player has tapped to open the game, or ""
};
