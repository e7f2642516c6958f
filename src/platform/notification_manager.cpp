#include "platform/notification_manager.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "platform/analytics.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"

COMPONENT(NotificationManager)

namespace {
const bool areHooksSet = (
    Hooks::Get().CancelAllNotification =
        [] {
          if (NotificationManager::IsInstance()) NotificationManager::Instance()->CancelAllNotification();
        },
    Hooks::Get().CheckPermissionStatus =
        [] { return NotificationManager::IsInstance() ? NotificationManager::Instance()->CheckPermissionStatus() : 1; },
    Hooks::Get().CheckNotificationPermissionStatus =
        [](const std::function<void(bool)>& callback) {
          if (!NotificationManager::IsInstance()) return callback(true);
          NotificationManager::Instance()->CheckNotificationPermissionStatus(callback);
        },
    true);

std::string GetName(const NotificationData& data) {
  return fmt::format("{}_{}", Name(data.NotificationType), data.Index);
}
std::string GetChannel(const NotificationData& data) {
  return fmt::format("Ch_{}_{}", int(data.NotificationType), data.Index);
}

std::string GetDescription(const NotificationData& data) {
  const std::string text = Translate(data.Desc);
  if (data.NotificationType != NotificationType::DungeonStoneChange) return text;
  return FormatText(text, Translate("Type_" + Name(Function::GetStoneType(CurrencyType(data.Index)))));
}

// Returns the seconds since 1970 in the device's time zone.
double DeviceTime() {
  const WallClock& clock = TimeManager::Instance()->clock;
  return clock.getUtc() + clock.getZoneOffset();
}

// Returns the delay of a notification in seconds, or nothing if there is no reason to show it.
std::optional<int> GetDelay(const NotificationData& data) {
  const UserResourceData& resourceData = UserDataManager::UserResourceData;
  const GameConfigManager& config = *GameConfigManager::Instance();
  const int now = TimeManager::GetCurrentTime(true);
  switch (data.NotificationType) {
    case NotificationType::EnergyRefill: {
      const int missingEnergy =
          (resourceData.GetRealCurrency(CurrencyType::EnergyMax) - resourceData.GetRealCurrency(CurrencyType::Energy))
              .ToInt();
      if (missingEnergy <= 0) return {};
      return UserDataManager::EnergyRefillTime() + config.EnergyRefillTime * missingEnergy - now;
    }
    case NotificationType::SuperHeroContest:
      if (!UserDataManager::IsClearTutorial(TutorialType::Tutorial_RecruitHero_Special) ||
          !UserDataManager::UserShopData.IsSpecialRecruitState)
        return {};
      return UserDataManager::SpecialRecruitTime() - now;
    case NotificationType::DungeonStoneChange: {
      constexpr int stoneCount = 5;
      const int changesUntilStone = (data.Index - int(resourceData.CurrentStoneType) + stoneCount) % stoneCount;
      const AttributeType element = Function::GetStoneType(CurrencyType(data.Index));
      if (changesUntilStone == 0 || !UserDataManager::UserOptionData.GetAttributeNoti(element) ||
          !Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_Stone, 1))
        return {};
      return UserDataManager::HeroStoneChangeTime() + config.StoneChangeTime * (changesUntilStone - 1) - now;
    }
    case NotificationType::EnergyMail:  // scheduled by ScheduleDaily instead
    case NotificationType::None: break;
  }
  return {};
}
}  // namespace

void NotificationManager::Load() {
  openedBy_ = DeviceNotifications::Get().openedBy;
  if (!openedBy_.empty()) LogManager::DebugLog("AppOpenNoti : " + openedBy_);
  const auto addChannels = [](const auto& notifications) {
    for (const NotificationData& data : notifications)
      if (data.Active && DeviceNotifications::Get().addChannel)
        DeviceNotifications::Get().addChannel(GetChannel(data), GetName(data));
  };
  addChannels(notificationDatas);
  addChannels(notificationRepeatDatas);
  addChannels(notificationTimeDatas);
  SceneSingleton::Load();
}

// Logs by which notification the game was opened. This isn't done in Load, because Analytics isn't started then.
void NotificationManager::LoadComplete() {
  const std::string notificationName = std::exchange(openedBy_, "");
  if (!notificationName.empty()) Analytics::LogDesignEvent("AppOpenNoti:" + notificationName);
  // The permission may have changed while the game was closed, and the save may come from another device.
  UpdatePermission();
  SceneSingleton::LoadComplete();
}

void NotificationManager::OnPaused(bool paused) {
  if (!Session::Current().HasLoadedScene) return;
  if (paused) return SetNotification();
  CancelAllNotification();
  UpdatePermission();
}

void NotificationManager::UpdatePermission() {
  CheckNotificationPermissionStatus([](bool isAllowed) { UserDataManager::UserOptionData.NotiPermission = isAllowed; });
}

// ---- scheduling ----

void NotificationManager::SetNotification() {
  CancelAllNotification();
  for (const NotificationData& data : notificationDatas)
    if (const std::optional<int> delay = data.Active ? GetDelay(data) : std::nullopt) SendNotification(data, *delay, 0);

  const std::vector<LocalMailRewardInfo>& mails = GameConfigManager::Instance()->DailyEnergyMailRewards;
  if (UserDataManager::IsClearTutorial(TutorialType::Tutorial_Attendance) && !mails.empty())
    for (const NotificationRepeatData& data : notificationRepeatDatas)
      if (data.NotificationType == NotificationType::EnergyMail) ScheduleDaily(data, 0, mails.front().Time / 60);

  for (const NotificationTimeData& data : notificationTimeDatas)
    ScheduleDaily(data, data.AddDay, data.NotiHour * 60 + data.NotiMinute);
}

// Schedules a notification at the same time of several days. If the first one would be shown within ten minutes after
// the player has left the game, all are moved by one day.
void NotificationManager::ScheduleDaily(const NotificationRepeatData& data, int day, int minuteOfDay) {
  constexpr double minDelay = 600;  // seconds
  const double now = DeviceTime();
  double delay = (std::floor(now / TimeManager::Day) + day) * TimeManager::Day + minuteOfDay * 60 - now;
  if (delay <= minDelay) delay += TimeManager::Day;
  if (data.Active && delay > 0) SendNotification(data, delay, data.RepeatCount - 1);
}

void NotificationManager::SendNotification(const NotificationData& data, double delay, int repeatCount) {
  const UserOptionData& options = UserDataManager::UserOptionData;
  if (!options.Noti || !options.NotiPermission) return;
  LogManager::DebugLog("SendNotification Type : " + Name(data.NotificationType));
  for (int day = 0; day <= repeatCount; ++day) {
    const double time = DeviceTime() + std::ceil(delay) + day * TimeManager::Day;
    ScheduledNotification notification{.channel = GetChannel(data),
                                       .group = Name(data.NotificationType),
                                       .name = GetName(data),
                                       .title = Translate(data.Title),
                                       .text = GetDescription(data),
                                       .smallIcon = data.SmallIcon,
                                       .largeIcon = data.LargeIcon,
                                       .colour = data.IconBGColor,
                                       .time = {std::llround(time * 1000)}};
    if (DeviceNotifications::Get().plan) DeviceNotifications::Get().plan(notification);
    const auto next = std::ranges::upper_bound(scheduled_, notification.time, {}, &ScheduledNotification::time);
    scheduled_.insert(next, std::move(notification));
  }
}

void NotificationManager::CancelAllNotification() {
  scheduled_.clear();
  if (DeviceNotifications::Get().cancelAll) DeviceNotifications::Get().cancelAll();
}

// ---- permission ----

int NotificationManager::CheckPermissionStatus() {
  const auto& askPermission = DeviceNotifications::Get().askPermission;
  const int status = askPermission ? askPermission() : 1;
  LogManager::DebugLog("Noti PermissionStatus : " + std::to_string(status));
  UserDataManager::UserOptionData.SetNotiPermission(status == 1);
  permissionChecked.Emit();
  return status;
}

void NotificationManager::CheckNotificationPermissionStatus(const std::function<void(bool)>& callback) {
  const auto& isAllowed = DeviceNotifications::Get().isAllowed;
  callback(!isAllowed || isAllowed());
}
