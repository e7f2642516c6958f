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
const bool hooked = (
    Hooks::Get().CancelAllNotification =
        [] {
          if (NotificationManager::IsInstance()) NotificationManager::Instance()->CancelAllNotification();
        },
    Hooks::Get().CheckPermissionStatus =
        [] { return NotificationManager::IsInstance() ? NotificationManager::Instance()->CheckPermissionStatus() : 1; },
    Hooks::Get().CheckNotificationPermissionStatus =
        [](const std::function<void(bool)>& answer) {
          if (!NotificationManager::IsInstance()) return answer(true);
          NotificationManager::Instance()->CheckNotificationPermissionStatus(answer);
        },
    true);

std::string NameOf(const NotificationData& data) {
  return fmt::format("{}_{}", Name(data.NotificationType), data.Index);
}
std::string ChannelOf(const NotificationData& data) {
  return fmt::format("Ch_{}_{}", int(data.NotificationType), data.Index);
}

std::string DescOf(const NotificationData& data) {
  const Table_Language& language = *Table_Language::Instance();
  const std::string text = language.GetLanguage(data.Desc);
  if (data.NotificationType != NotificationType::DungeonStoneChange) return text;
  return FormatText(text, language.GetLanguage("Type_" + Name(Function::GetStoneType(CurrencyType(data.Index)))));
}

double DeviceTime() {  // in its own zone, in seconds since 1970
  const WallClock& clock = TimeManager::Instance()->clock;
  return clock.utc() + clock.zone();
}

// In how many seconds of the game clock it is time for a notice of this kind; nothing if there is no reason for one.
std::optional<int> SecondsUntil(const NotificationData& data) {
  const UserResourceData& owned = UserDataManager::UserResourceData;
  const GameConfigManager& config = *GameConfigManager::Instance();
  const int now = TimeManager::GetCurrentTime(true);
  switch (data.NotificationType) {
    case NotificationType::EnergyRefill: {
      const int missing =
          (owned.GetRealCurrency(CurrencyType::EnergyMax) - owned.GetRealCurrency(CurrencyType::Energy)).ToInt();
      if (missing <= 0) return {};
      return UserDataManager::EnergyRefillTime() + config.EnergyRefillTime * missing - now;
    }
    case NotificationType::SuperHeroContest:
      if (!UserDataManager::IsClearTutorial(TutorialType::Tutorial_RecruitHero_Special) ||
          !UserDataManager::UserShopData.IsSpecialRecruitState)
        return {};
      return UserDataManager::SpecialRecruitTime() - now;
    case NotificationType::DungeonStoneChange: {
      constexpr int stones = 5;
      const int steps = (data.Index - int(owned.CurrentStoneType) + stones) % stones;
      const AttributeType element = Function::GetStoneType(CurrencyType(data.Index));
      if (steps == 0 || !UserDataManager::UserOptionData.GetAttributeNoti(element) ||
          !Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_Stone, 1))
        return {};
      return UserDataManager::HeroStoneChangeTime() + config.StoneChangeTime * (steps - 1) - now;
    }
    case NotificationType::EnergyMail:  // comes at times of the day
    case NotificationType::None: break;
  }
  return {};
}
}  // namespace

void NotificationManager::Load() {
  openedBy_ = DeviceNotifications::Get().openedBy;
  if (!openedBy_.empty()) LogManager::DebugLog("AppOpenNoti : " + openedBy_);
  const auto addChannels = [](const auto& notices) {
    for (const NotificationData& data : notices)
      if (data.Active && DeviceNotifications::Get().addChannel)
        DeviceNotifications::Get().addChannel(ChannelOf(data), NameOf(data));
  };
  addChannels(notificationDatas);
  addChannels(notificationRepeatDatas);
  addChannels(notificationTimeDatas);
  SceneSingleton::Load();
}

// Nobody counts events before this.
void NotificationManager::LoadComplete() {
  const std::string notice = std::exchange(openedBy_, "");
  if (!notice.empty()) Analytics::LogDesignEvent("AppOpenNoti:" + notice);
  HeedPermission();  // it may have changed meanwhile, or the save may come from another device
  SceneSingleton::LoadComplete();
}

void NotificationManager::OnPaused(bool paused) {
  if (!Session::Current().IsInitialize) return;
  if (paused) return SetNotification();
  CancelAllNotification();
  HeedPermission();
}

void NotificationManager::HeedPermission() {
  CheckNotificationPermissionStatus([](bool isAllowed) { UserDataManager::UserOptionData.NotiPermission = isAllowed; });
}

// ---- planning ----

void NotificationManager::SetNotification() {
  CancelAllNotification();
  for (const NotificationData& data : notificationDatas)
    if (const std::optional<int> delay = data.Active ? SecondsUntil(data) : std::nullopt)
      SendNotification(data, *delay, 0);

  const std::vector<LocalMailRewardInfo>& mails = GameConfigManager::Instance()->DailyEnergyMailRewards;
  if (UserDataManager::IsClearTutorial(TutorialType::Tutorial_Attendance) && !mails.empty())
    for (const NotificationRepeatData& data : notificationRepeatDatas)
      if (data.NotificationType == NotificationType::EnergyMail) PlanDaily(data, 0, mails.front().Time / 60);

  for (const NotificationTimeData& data : notificationTimeDatas)
    PlanDaily(data, data.AddDay, data.NotiHour * 60 + data.NotiMinute);
}

// At the same minute of several days. Who has only just left isn't called back: then it begins a day later.
void NotificationManager::PlanDaily(const NotificationRepeatData& data, int day, int minuteOfDay) {
  constexpr double justLeft = 600;  // seconds
  const double now = DeviceTime();
  double delay = (std::floor(now / TimeManager::Day) + day) * TimeManager::Day + minuteOfDay * 60 - now;
  if (delay <= justLeft) delay += TimeManager::Day;
  if (data.Active && delay > 0) SendNotification(data, delay, data.RepeatCount - 1);
}

void NotificationManager::SendNotification(const NotificationData& data, double delay, int repeatCount) {
  const UserOptionData& options = UserDataManager::UserOptionData;
  if (!options.Noti || !options.NotiPermission) return;
  LogManager::DebugLog("SendNotification Type : " + Name(data.NotificationType));
  for (int day = 0; day <= repeatCount; ++day) {
    const double time = DeviceTime() + std::ceil(delay) + day * TimeManager::Day;
    ScheduledNotification notice{.channel = ChannelOf(data),
                                 .group = Name(data.NotificationType),
                                 .name = NameOf(data),
                                 .title = Translate(data.Title),
                                 .text = DescOf(data),
                                 .smallIcon = data.SmallIcon,
                                 .largeIcon = data.LargeIcon,
                                 .colour = data.IconBGColor,
                                 .time = {std::llround(time * 1000)}};
    if (DeviceNotifications::Get().plan) DeviceNotifications::Get().plan(notice);
    const auto later = std::ranges::upper_bound(scheduled_, notice.time, {}, &ScheduledNotification::time);
    scheduled_.insert(later, std::move(notice));
  }
}

void NotificationManager::CancelAllNotification() {
  scheduled_.clear();
  if (DeviceNotifications::Get().cancelAll) DeviceNotifications::Get().cancelAll();
}

// ---- permission ----

int NotificationManager::CheckPermissionStatus() {
  const auto& ask = DeviceNotifications::Get().askPermission;
  const int status = ask ? ask() : 1;
  LogManager::DebugLog("Noti PermissionStatus : " + std::to_string(status));
  UserDataManager::UserOptionData.SetNotiPermission(status == 1);
  permissionChecked.Emit();
  return status;
}

void NotificationManager::CheckNotificationPermissionStatus(const std::function<void(bool)>& callback) {
  const auto& isAllowed = DeviceNotifications::Get().isAllowed;
  callback(!isAllowed || isAllowed());
}
