/*
 * Turns the three lists of notifications into dated messages for the device each time the game is
 * minimized, and withdraws them when the player returns. SetNotification gets a delay in seconds
 * from GetDelaySeconds or ScheduleDailyNotification; SendNotification turns it into a local time
 * and passes the message to DeviceNotifications. Functions that the platform hasn't set there are
 * skipped. `scheduledNotifications_` mirrors the device's list, so both are filled and cleared
 * together. `NotiPermission` must be up to date before scheduling, because SendNotification drops
 * everything without it.
 */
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
#include "playerdata/saving/game_callbacks.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"

COMPONENT(NotificationManager)

namespace {
// The comma operator makes these assignments run while static objects are initialized, before a
// manager exists. So each function looks for the manager when it is called. Without one,
// cancelling does nothing, and the permission counts as given (1 or true).
const bool areCallbacksSet = (
    GameCallbacks::Get().CancelAllNotification =
        [] {
          if (NotificationManager::IsInstance()) NotificationManager::Instance()->CancelAllNotification();
        },
    GameCallbacks::Get().CheckPermissionStatus =
        [] { return NotificationManager::IsInstance() ? NotificationManager::Instance()->CheckPermissionStatus() : 1; },
    GameCallbacks::Get().CheckNotificationPermissionStatus =
        [](const std::function<void(bool)>& callback) {
          if (!NotificationManager::IsInstance()) return callback(true);
          NotificationManager::Instance()->CheckNotificationPermissionStatus(callback);
        },
    true);

std::string GetName(const NotificationData& data) {
  return fmt::format("{}_{}", Name(data.NotificationType), data.Index);
}
// The channel contains the number of the type, so EnergyRefill with index 0 gets "Ch_100_0". Load
// registers this text and SendNotification uses it, so both must get it from here.
std::string GetChannel(const NotificationData& data) {
  return fmt::format("Ch_{}_{}", int(data.NotificationType), data.Index);
}

std::string GetNotificationText(const NotificationData& data) {
  const std::string text = Translate(data.Desc);
  if (data.NotificationType != NotificationType::DungeonStoneChange) return text;
  const auto stone = CurrencyType(data.Index);
  const std::string elementName = Translate("Type_" + Name(Function::GetStoneType(stone)));
  return FormatText(text, elementName);
}

// Returns the device's local time in seconds since 1970.
double GetLocalSeconds() {
  const WallClock& clock = TimeManager::Instance()->clock;
  return clock.getUtc() + clock.getZoneOffset();
}

// Returns the seconds until the notification, or nothing if the player doesn't need the notification.
std::optional<int> GetDelaySeconds(const NotificationData& data) {
  const UserResourceData& resourceData = UserDataManager::UserResourceData;
  const GameConfigManager& config = *GameConfigManager::Instance();
  const int now = TimeManager::GetCurrentTime(inUtc);
  switch (data.NotificationType) {
    case NotificationType::EnergyRefill: {
      // With 4 energy missing, 300 seconds per energy, and a refill time that was 100 seconds ago,
      // the energy is full in 300 * 4 - 100 = 1100 seconds.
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
      // Counts the steps through the cycle of five stones. Adding `stoneCount` keeps the result
      // from being negative: for the stone one place before the current one, (-1 + 5) % 5 = 4
      // changes are left. The current stone gives 0 and needs no notification.
      const int changesUntilStone = (data.Index - int(resourceData.CurrentStoneType) + stoneCount) % stoneCount;
      const AttributeType element = Function::GetStoneType(CurrencyType(data.Index));
      if (changesUntilStone == 0 || !UserDataManager::UserOptionData.GetAttributeNoti(element) ||
          !Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_Stone, 1))
        return {};
      // HeroStoneChangeTime is the time of the next change, so only the changes after it add a
      // full interval. The fourth change is three intervals later.
      return UserDataManager::HeroStoneChangeTime() + config.StoneChangeTime * (changesUntilStone - 1) - now;
    }
    case NotificationType::EnergyMail:  // scheduled by ScheduleDailyNotification instead
    case NotificationType::None: break;
  }
  return {};
}
}  // namespace

void NotificationManager::Load() {
  // Kept until LoadComplete, which passes it to the analytics.
  tappedNotification_ = DeviceNotifications::Get().openedBy;
  if (!tappedNotification_.empty()) LogManager::DebugLog("AppOpenNoti : " + tappedNotification_);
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

// If the player has opened the game by tapping a notification, logs which one.
void NotificationManager::LoadComplete() {
  if (!tappedNotification_.empty()) Analytics::LogDesignEvent("AppOpenNoti:" + tappedNotification_);
  tappedNotification_.clear();
  // The player may have changed the permission while the game was closed.
  UpdateNotificationPermission();
  SceneSingleton::LoadComplete();
}

void NotificationManager::OnPaused(bool isPaused) {
  if (!Session::Current().HasLoadedScene) return;
  if (isPaused) return SetNotification();
  CancelAllNotification();
  UpdateNotificationPermission();
}

void NotificationManager::UpdateNotificationPermission() {
  // The check calls back before it returns, so the option is up to date when this function ends.
  CheckNotificationPermissionStatus([](bool isAllowed) { UserDataManager::UserOptionData.NotiPermission = isAllowed; });
}

// ---- scheduling ----

void NotificationManager::SetNotification() {
  // Without this, each pause would add the same notifications again.
  CancelAllNotification();
  constexpr int noRepeat = 0;
  for (const NotificationData& data : notificationDatas)
    if (const std::optional<int> delaySeconds = data.Active ? GetDelaySeconds(data) : std::nullopt)
      SendNotification(data, *delaySeconds, noRepeat);

  const std::vector<LocalMailRewardInfo>& energyMails = GameConfigManager::Instance()->DailyEnergyMailRewards;
  if (UserDataManager::IsClearTutorial(TutorialType::Tutorial_Attendance) && !energyMails.empty())
    for (const NotificationRepeatData& data : notificationRepeatDatas)
      if (data.NotificationType == NotificationType::EnergyMail) {
        // `Time` is in seconds since midnight: 43200 / 60 = 720, which is 12:00. Only the first
        // mail in the list gets a notification.
        const int minuteOfDay = energyMails.front().Time / 60;
        constexpr int today = 0;
        ScheduleDailyNotification(data, today, minuteOfDay);
      }

  for (const NotificationTimeData& data : notificationTimeDatas)
    ScheduleDailyNotification(data, data.AddDay, data.NotiHour * 60 + data.NotiMinute);
}

// Schedules a notification at `minuteOfDay` on `data.RepeatCount` successive days. Starts one day later if the first
// time is less than ten minutes away.
void NotificationManager::ScheduleDailyNotification(const NotificationRepeatData& data, int daysFromToday,
                                                    int minuteOfDay) {
  constexpr double minDelaySeconds = 600;
  const double now = GetLocalSeconds();
  const double startOfToday = std::floor(now / TimeManager::Day) * TimeManager::Day;
  // At 11:55, a notification for 12:00 has a delay of 43200 - 42900 = 300 seconds. That is below
  // the limit, so it moves to the next day: 300 + 86400 = 86700.
  double delaySeconds = startOfToday + daysFromToday * TimeManager::Day + minuteOfDay * 60 - now;
  if (delaySeconds <= minDelaySeconds) delaySeconds += TimeManager::Day;
  // `RepeatCount` includes the first day, but SendNotification expects the number of further days,
  // so 1 becomes 0.
  if (data.Active && delaySeconds > 0) SendNotification(data, delaySeconds, data.RepeatCount - 1);
}

// Schedules a notification, and repeats it on the next `repeatCount` days.
void NotificationManager::SendNotification(const NotificationData& data, double delaySeconds, int repeatCount) {
  const UserOptionData& options = UserDataManager::UserOptionData;
  // Both the player's option and the device's permission are necessary. If one is missing, the
  // notification isn't added to `scheduledNotifications_` either.
  if (!options.Noti || !options.NotiPermission) return;
  LogManager::DebugLog("SendNotification Type : " + Name(data.NotificationType));
  for (int day = 0; day <= repeatCount; ++day) {
    // Rounds the delay up, so that the notification doesn't appear a fraction of a second early.
    // `time` below is in milliseconds.
    const double showAtSeconds = GetLocalSeconds() + std::ceil(delaySeconds) + day * TimeManager::Day;
    ScheduledNotification notification{.channel = GetChannel(data),
                                       .group = Name(data.NotificationType),
                                       .name = GetName(data),
                                       .title = Translate(data.Title),
                                       .text = GetNotificationText(data),
                                       .smallIcon = data.SmallIcon,
                                       .largeIcon = data.LargeIcon,
                                       .colour = data.IconBGColor,
                                       .time = {std::llround(showAtSeconds * 1000)}};
    if (DeviceNotifications::Get().schedule) DeviceNotifications::Get().schedule(notification);
    // Finds the place after notifications with the same time, so the list stays sorted, and equal
    // times keep the order in which they were scheduled. This must happen before `notification` is
    // moved.
    const auto firstLaterNotification =
        std::ranges::upper_bound(scheduledNotifications_, notification.time, {}, &ScheduledNotification::time);
    scheduledNotifications_.insert(firstLaterNotification, std::move(notification));
  }
}

void NotificationManager::CancelAllNotification() {
  scheduledNotifications_.clear();
  if (DeviceNotifications::Get().cancelAll) DeviceNotifications::Get().cancelAll();
}

// ---- permission ----

int NotificationManager::CheckPermissionStatus() {
  const auto& askPermission = DeviceNotifications::Get().askPermission;
  constexpr int allowed = 1;
  // A platform without this function needs no permission. Any status other than 1 is stored as not
  // allowed.
  const int status = askPermission ? askPermission() : allowed;
  LogManager::DebugLog("Noti PermissionStatus : " + std::to_string(status));
  UserDataManager::UserOptionData.SetNotiPermission(status == allowed);
  // Sent after the option is stored, so that receivers read the new value.
  permissionChecked.Emit();
  return status;
}

void NotificationManager::CheckNotificationPermissionStatus(const std::function<void(bool)>& callback) {
  const auto& isAllowed = DeviceNotifications::Get().isAllowed;
  callback(!isAllowed || isAllowed());
}
