#include "playerdata/owned/user_schedule_manager.h"

#include <algorithm>
#include <cmath>

#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"
#include "tables/game_config_manager.h"
#include "tables/shop.h"

COMPONENT(UserScheduleManager)

namespace {
using enum SchedulerType;

int Now() { return TimeManager::GetCurrentTime(true); }
const GameConfigManager& Config() { return *GameConfigManager::Instance(); }

// Returns the seconds until `timestamp`. The timestamp is never set more than `maxSeconds` ahead. If it is further
// ahead, the device's clock was set back since then, and the wait starts again now with `maxSeconds`.
template <class Set>
int UpdateRemainingSeconds(int timestamp, int maxSeconds, Set setTimestamp) {
  const int now = Now();
  const int64_t remaining = int64_t(timestamp) - now;
  if (remaining <= maxSeconds) return int(std::max<int64_t>(remaining, -TimeManager::Month));
  setTimestamp(now + maxSeconds);
  return maxSeconds;
}

// Whether a shop cooldown has to count new days instead of seconds after the clock was set back by `setBackSeconds`, so
// that changing the clock brings no advantage. Offers that expire never need this, and packages only if a new time zone
// can't explain the difference.
bool NeedsNewDays(const std::string& shopID, int setBackSeconds) {
  constexpr int maxZoneDifference = 14 * TimeManager::Hour;
  if (const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID))
    return package->Refill && setBackSeconds > maxZoneDifference;
  return Table_Shop::Instance()->GetTableShopPriceData(shopID) != nullptr;
}

// The longest cooldown or sale time that this shop id can have, in seconds.
int GetMaxShopTime(std::string_view shopID) {
  int maxSeconds = TimeManager::Day;
  if (shopID.starts_with(queuedOfferPrefix)) shopID.remove_prefix(queuedOfferPrefix.size());
  if (const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID))
    maxSeconds = std::max({maxSeconds, package->Period, package->Cooltime});
  if (const TableShopPriceData* price = Table_Shop::Instance()->GetTableShopPriceData(shopID))
    maxSeconds =
        std::max({maxSeconds, price->Cooltime, price->PriceType == CurrencyType::Ad ? price->Price.ToInt() : 0});
  return maxSeconds;
}

void StartTimer(SchedulerType type) {
  using Manager = UserScheduleManager;
  switch (type) {
    case DailyReset: return Manager::ActiveDailyReset();
    case RestaurantSpeedUp: return Manager::ActiveRestaurantSpeedUp();
    case EnergyRefill: return Manager::ActiveEnergyRefillTimer();
    case ShopRefill: return Manager::ActiveShopRefillTimer();
    case SpecialRecruit: return Manager::ActiveSpecialRecruit();
    case HeroStone: return Manager::ActiveHeroStoneChange();
    case DailyEnergyMail: return Manager::ActiveDailyEnergyMail();
    case RiftRankReset: return;  // starts when the leaderboards have told which week runs
    case CrystalJar: return Manager::ActiveCrystalJar();
  }
}
}  // namespace

Scheduler& UserScheduleManager::Get(SchedulerType type) {
  static EnumArray<SchedulerType, Scheduler> schedulers;
  return schedulers[type];
}

// ---- starting and stopping ----

void UserScheduleManager::LoadComplete() {
  for (const SchedulerType type : members<SchedulerType>) StartTimer(type);
  SceneSingleton::LoadComplete();
}

bool UserScheduleManager::IsActiveRoutine(SchedulerType type) {
  return IsInstance() && Instance()->timers_[type].isRunning;
}

void UserScheduleManager::SetRunning(SchedulerType type, bool isRunning) {
  if (!IsInstance()) return;
  UserScheduleManager& manager = *Instance();
  Timer& timer = manager.timers_[type];
  timer.isRunning = false;
  Get(type).TimerActivator.Emit(false);
  if (!isRunning) return;
  timer = {true, 0};  // before Tick, which may stop or restart the timer
  Get(type).TimerActivator.Emit(true);
  if (timer.isRunning) manager.Tick(type);
}

void UserScheduleManager::ActiveDailyReset() { SetRunning(DailyReset); }
void UserScheduleManager::ActiveHeroStoneChange() { SetRunning(HeroStone); }
void UserScheduleManager::ActiveDailyEnergyMail() { SetRunning(DailyEnergyMail); }
void UserScheduleManager::ActiveRiftRankingReset() { SetRunning(RiftRankReset); }
void UserScheduleManager::ActiveRestaurantSpeedUp() {
  // Also if it ended while the game was closed.
  if (UserDataManager::RestaurantSpeedUpEndTime() > 0) SetRunning(RestaurantSpeedUp);
}
void UserScheduleManager::ActiveEnergyRefillTimer() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  SetRunning(EnergyRefill,
             resources.GetCurrency(CurrencyType::Energy) < resources.GetCurrency(CurrencyType::EnergyMax));
}
void UserScheduleManager::ActiveShopRefillTimer() {
  // Also for times that have passed while the game was closed.
  SetRunning(ShopRefill, !UserDataManager::GetShopRefillDictionary().empty());
}
void UserScheduleManager::ActiveSpecialRecruit() {
  if (UserDataManager::UserShopData.IsSpecialRecruitState) SetRunning(SpecialRecruit);
}
void UserScheduleManager::ActiveCrystalJar() {
  if (UserDataManager::Level() >= Config().CrystalJarOpenLevel &&
      UserDataManager::UserShopData.ActiveCrystalJarState != 1)
    SetRunning(CrystalJar);
}

void UserScheduleManager::Frame(float seconds) {
  for (const SchedulerType type : members<SchedulerType>) {
    Timer& timer = timers_[type];
    timer.time += seconds;
    if (!timer.isRunning || timer.time < 1) continue;
    timer.time = std::fmod(timer.time, 1.f);
    Tick(type);
  }
}

// ---- the functions that run once a second ----

void UserScheduleManager::Tick(SchedulerType type) {
  if (Now() == 0) return;  // the device's clock isn't set, so no time is known
  switch (type) {
    case DailyReset: return TickDailyReset();
    case RestaurantSpeedUp: return TickRestaurantSpeedUp();
    case EnergyRefill: return TickEnergyRefill();
    case ShopRefill: return TickShopRefill();
    case SpecialRecruit: return TickSpecialRecruit();
    case HeroStone: return TickHeroStone();
    case DailyEnergyMail: return UserDataManager::UserMailData.AddDailyEnergyMails();
    case RiftRankReset: return TickRiftRankReset();
    case CrystalJar: return TickCrystalJar();
  }
}

void UserScheduleManager::TickDailyReset() {
  Scheduler& scheduler = Get(DailyReset);
  scheduler.TimerInt.Emit(TimeManager::GetTimeUntilNextDay(false));
  if (!UserDataManager::DailyReset()) return;
  scheduler.TimerEnd.Emit();
  // If more than a week remains, the clock was wrong when the week was loaded. So the week is loaded again.
  if (Hooks::Get().GetRiftRemainTime() > TimeManager::Week)
    Hooks::Get().RequestRiftGetWeekState(UserDataManager::UserRiftData.WeekNo);
}

void UserScheduleManager::TickRestaurantSpeedUp() {
  const int remaining =
      UpdateRemainingSeconds(UserDataManager::RestaurantSpeedUpEndTime(), Config().RestaurantSpeedUpTime,
                             UserDataManager::SetRestaurantSpeedUpEndTime);
  Get(RestaurantSpeedUp).TimerInt.Emit(remaining);
  if (remaining >= 0) return;
  UserDataManager::SetRestaurantSpeedUpEndTime(0);  // otherwise the speed-up would return if the clock is set back
  SetRunning(RestaurantSpeedUp, false);
}

void UserScheduleManager::TickEnergyRefill() {
  UserResourceData& resources = UserDataManager::UserResourceData;
  const auto missing = [&] {
    return resources.GetCurrency(CurrencyType::EnergyMax) - resources.GetCurrency(CurrencyType::Energy);
  };
  if (missing() <= 0) return SetRunning(EnergyRefill, false);
  const int period = std::max(1, Config().EnergyRefillTime);
  if (UserDataManager::EnergyRefillTime() > Now()) UserDataManager::SetEnergyRefillTime(Now());
  const int last = UserDataManager::EnergyRefillTime(),
            elapsed = int(std::min<int64_t>(int64_t(Now()) - last, INT32_MAX));
  Get(EnergyRefill).TimerInt.Emit(period - elapsed);
  if (elapsed < period) return;
  const int points = std::min<BigInteger>(elapsed / period, missing()).ToInt();
  UserDataManager::SetEnergyRefillTime(last + points * period);
  resources.AddCurrency(CurrencyType::Energy, points);
  if (missing() <= 0) SetRunning(EnergyRefill, false);
}

void UserScheduleManager::TickShopRefill() {
  for (const std::string& shopID : UserDataManager::GetShopRefillDictionary().Keys()) {
    // A cooldown that waits for new days is a number of whole days.
    const bool waitsForDays = UserDataManager::GetShopRefillDays(shopID) > 0;
    const int maxSeconds =
        waitsForDays ? TimeManager::RoundUpToDays(GetMaxShopTime(shopID)) * TimeManager::Day : GetMaxShopTime(shopID);
    const int refillTime = UserDataManager::GetShopRefillTime(shopID);
    const int remaining = UpdateRemainingSeconds(refillTime, maxSeconds, [&](int time) {
      if (NeedsNewDays(shopID, refillTime - time))
        UserDataManager::SetShopRefillDays(shopID, TimeManager::RoundUpToDays(maxSeconds));
      else
        UserDataManager::SetShopRefillTime(shopID, time);
    });
    Get(ShopRefill).TimerAdsRefill.Emit(shopID, remaining);
    if (remaining < 1) UserDataManager::RemoveShopRefillTime(shopID);
  }
  if (!UserDataManager::CheckRunningShopRefillTime()) SetRunning(ShopRefill, false);
}

void UserScheduleManager::TickSpecialRecruit() {
  const int remaining = UpdateRemainingSeconds(UserDataManager::SpecialRecruitTime(), Config().SpecialRecruit_Time,
                                               UserDataManager::SetSpecialRecruitTime);
  Get(SpecialRecruit).TimerInt.Emit(remaining);
  if (remaining >= 0) return;
  UserDataManager::UserShopData.SetSpecialRecruitState(false);
  Get(SpecialRecruit).TimerEnd.Emit();
  SetRunning(SpecialRecruit, false);
}

void UserScheduleManager::TickHeroStone() {
  const auto remaining = [] {
    return UpdateRemainingSeconds(UserDataManager::HeroStoneChangeTime(), Config().StoneChangeTime,
                                  UserDataManager::SetHeroStoneChangeTime);
  };
  const int remainingBefore = remaining();
  Get(HeroStone).TimerInt.Emit(remainingBefore);
  if (remainingBefore >= 0) return;
  UserDataManager::UserResourceData.ChangeStoneType();
  Get(HeroStone).TimerEnd.Emit();
  Get(HeroStone).TimerInt.Emit(remaining());
}

void UserScheduleManager::TickRiftRankReset() {
  const int remaining = Hooks::Get().GetRiftRemainTime();
  Get(RiftRankReset).TimerInt.Emit(remaining);
  if (remaining >= 0) return;
  Get(RiftRankReset).TimerEnd.Emit();
  SetRunning(RiftRankReset, false);
  // A battle belongs to the week in which it began. So during a battle, the next week is only requested after the
  // return to the restaurant.
  if (Session::Current().GameStep != GameStep::InGame)
    Hooks::Get().RequestRiftGetWeekState(UserDataManager::UserRiftData.WeekNo);
}

void UserScheduleManager::TickCrystalJar() {
  UserShopData& shop = UserDataManager::UserShopData;
  const bool isFull = shop.ActiveCrystalJarState == 2;
  const int cooldown = Config().CrystalJarResetTime;  // may be counted in whole days
  const int maxSeconds =
      isFull ? Config().CrystalJarActiveTime : TimeManager::RoundUpToDays(cooldown) * TimeManager::Day;
  const int remaining = UpdateRemainingSeconds(UserDataManager::CrystalJarTime(), maxSeconds, [&](int time) {
    isFull ? UserDataManager::SetCrystalJarTime(time) : UserDataManager::StartCrystalJarCooldown(cooldown);
  });
  Get(CrystalJar).TimerInt.Emit(remaining);
  if (remaining >= 0) return;
  Get(CrystalJar).TimerEnd.Emit();
  SetRunning(CrystalJar, false);
  shop.SetTimeOverCrystalJar();  // may start the timer again
}
