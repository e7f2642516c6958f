// Notices for a player who is away: his energy is full, free energy is in the mail, heroes wait at an audition, the
// mine has the stone that he wants, the guests miss him. They are planned whenever the program is minimised, and
// cancelled when it comes back, so whoever plays is never disturbed.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"
#include "platform/device_notices.h"

#define NOTIFICATION_TYPES(X) \
  X(None, 0) X(EnergyRefill, 100) X(EnergyMail, 101) X(SuperHeroContest, 110) X(DungeonStoneChange, 120)
ENUM(NotificationType, int, NOTIFICATION_TYPES)

struct NotificationData {
  bool Active = true;
  ::NotificationType NotificationType = ::NotificationType::None;
  int Index = 0;            // tells those of one type apart; a stone's is its currency
  std::string Title, Desc;  // keys of texts
  std::string SmallIcon, LargeIcon;
  Color IconBGColor;
  FIELDS(Active, NotificationType, Index, Title, Desc, SmallIcon, LargeIcon, IconBGColor)
};
struct NotificationRepeatData : NotificationData {
  int RepeatCount = 1;  // days in a row
  FIELDS_AFTER(NotificationData, RepeatCount)
};
struct NotificationTimeData : NotificationRepeatData {
  int AddDay = 0, NotiHour = 0, NotiMinute = 0;  // how many days from now, and when
  FIELDS_AFTER(NotificationRepeatData, AddDay, NotiHour, NotiMinute)
};

class NotificationManager : public SceneSingleton<NotificationManager> {
 public:
  std::vector<NotificationData> notificationDatas;  // their times follow from the player's data
  std::vector<NotificationRepeatData> notificationRepeatDatas;
  std::vector<NotificationTimeData> notificationTimeDatas;
  FIELDS(notificationDatas, notificationRepeatDatas, notificationTimeDatas)

  void Load() override;
  void LoadComplete() override;

  void SetNotification();  // plans all anew
  void CancelAllNotification();
  const std::vector<ScheduledNotification>& Planned() const { return scheduled_; }  // the earliest first

  int CheckPermissionStatus();  // asks the player if need be; 1: allowed. His options remember it
  Signal<> permissionChecked;   // for those who show it
  void CheckNotificationPermissionStatus(const std::function<void(bool)>& callback);  // asks nobody

 protected:
  void OnPaused(bool paused) override;

 private:
  void HeedPermission();
  void SendNotification(const NotificationData& data, double delay, int repeatCount);
  void PlanDaily(const NotificationRepeatData& data, int day, int minuteOfDay);
  std::vector<ScheduledNotification> scheduled_;
  std::string openedBy_;
};
