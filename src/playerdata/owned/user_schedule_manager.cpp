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

// The seconds until a moment that is never set further ahead than `longest`. Where one is, the device's clock was set
// back since: perhaps by years, if it was wrong before. Then the longest wait begins now.
template <class Set>
int Remaining(int timestamp, int longest, Set set) {
  const int now = Now();
  const int64_t remaining = int64_t(timestamp) - now;
  if (remaining <= longest) return int(std::max<int64_t>(remaining, -TimeManager::Month));
  set(now + longest);
  return longest;
}

// Whether a pause has to wait for new days once the clock was set back by so much, or each trip of the clock would pay.
// Not an offer that ends, nor a package where the clock was only corrected, at most from another zone's time.
bool NeedsNewDays(const std::string& shopID, int setBack) {
  constexpr int farthestZone = 14 * TimeManager::Hour;
  if (const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID))
    return package->Refill && setBack > farthestZone;
  return Table_Shop::Instance()->GetTableShopPriceData(shopID) != nullptr;
}

// The longest time for which the shop closes or offers this.
int LongestShopTime(std::string_view shopID) {
  int longest = TimeManager::Day;
  if (shopID.starts_with(queuedOfferPrefix)) shopID.remove_prefix(queuedOfferPrefix.size());
  if (const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID))
    longest = std::max({longest, package->Period, package->Cooltime});
  if (const TableShopPriceData* price = Table_Shop::Instance()->GetTableShopPriceData(shopID))
    longest = std::max({longest, price->Cooltime, price->PriceType == CurrencyType::Ad ? price->Price.ToInt() : 0});
  return longest;
}

void StartWithGame(SchedulerType type) {
  using Manager = UserScheduleManager;
  switch (type) {
    case DailyReset: return Manager::ActiveDailyReset();
    case RestaurantSpeedUp: return Manager::ActiveRestaurantSpeedUp();
    case EnergyRefill: return Manager::ActiveEnergyRefillTimer();
    case ShopRefill: return Manager::ActiveShopRefillTimer();
    case SpecialRecruit: return Manager::ActiveSpecialRecruit();
    case HeroStone: return Manager::ActiveHeroStoneChange();
    case DailyEnergyMail: return Manager::ActiveDailyEnergyMail();
    case RiftRankReset: return;  // when the boards have told which week runs
    case CrystalJar: return Manager::ActiveCrystalJar();
  }
}
}  // namespace

Scheduler& UserScheduleManager::Get(SchedulerType type) {
  static PerMember<SchedulerType, Scheduler> schedulers;
  return schedulers[type];
}

// ---- starting and stopping ----

void UserScheduleManager::LoadComplete() {
  for (const SchedulerType type : members<SchedulerType>) StartWithGame(type);
  SceneSingleton::LoadComplete();
}

bool UserScheduleManager::IsActiveRoutine(SchedulerType type) {
  return IsInstance() && Instance()->clocks_[type].isRunning;
}

void UserScheduleManager::Run(SchedulerType type, bool isNeeded) {
  if (!IsInstance()) return;
  UserScheduleManager& manager = *Instance();
  Clock& clock = manager.clocks_[type];
  clock.isRunning = false;
  Get(type).TimerActivator.Emit(false);
  if (!isNeeded) return;
  clock = {true, 0};  // before the tick, which may stop or restart it
  Get(type).TimerActivator.Emit(true);
  if (clock.isRunning) manager.Tick(type);
}

void UserScheduleManager::ActiveDailyReset() { Run(DailyReset); }
void UserScheduleManager::ActiveHeroStoneChange() { Run(HeroStone); }
void UserScheduleManager::ActiveDailyEnergyMail() { Run(DailyEnergyMail); }
void UserScheduleManager::ActiveRiftRankingReset() { Run(RiftRankReset); }
void UserScheduleManager::ActiveRestaurantSpeedUp() {
  if (UserDataManager::RestaurantSpeedUpEndTime() > 0) Run(RestaurantSpeedUp);  // also if it ended while nobody played
}
void UserScheduleManager::ActiveEnergyRefillTimer() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  Run(EnergyRefill, resources.GetCurrency(CurrencyType::Energy) < resources.GetCurrency(CurrencyType::EnergyMax));
}
void UserScheduleManager::ActiveShopRefillTimer() {
  Run(ShopRefill, !UserDataManager::GetShopRefillDictionary().empty());  // also for what came while the game was closed
}
void UserScheduleManager::ActiveSpecialRecruit() {
  if (UserDataManager::UserShopData.IsSpecialRecruitState) Run(SpecialRecruit);
}
void UserScheduleManager::ActiveCrystalJar() {
  if (UserDataManager::Level() >= Config().CrystalJarOpenLevel &&
      UserDataManager::UserShopData.ActiveCrystalJarState != 1)
    Run(CrystalJar);
}

void UserScheduleManager::Frame(float seconds) {
  for (const SchedulerType type : members<SchedulerType>) {
    Clock& clock = clocks_[type];
    clock.time += seconds;
    if (!clock.isRunning || clock.time < 1) continue;
    clock.time = std::fmod(clock.time, 1.f);
    Tick(type);
  }
}

// ---- what happens each second ----

void UserScheduleManager::Tick(SchedulerType type) {
  if (Now() == 0) return;  // the device's clock is not set: nothing can fall due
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
  // No week lasts as long as one that began while the clock ran ahead.
  if (Hooks::Get().GetRiftRemainTime() > TimeManager::Week)
    Hooks::Get().RequestRiftGetWeekState(UserDataManager::UserRiftData.WeekNo);
}

void UserScheduleManager::TickRestaurantSpeedUp() {
  const int remaining = Remaining(UserDataManager::RestaurantSpeedUpEndTime(), Config().RestaurantSpeedUpTime,
                                  UserDataManager::SetRestaurantSpeedUpEndTime);
  Get(RestaurantSpeedUp).TimerInt.Emit(remaining);
  if (remaining >= 0) return;
  UserDataManager::SetRestaurantSpeedUpEndTime(0);  // or it would come back with an earlier clock
  Run(RestaurantSpeedUp, false);
}

void UserScheduleManager::TickEnergyRefill() {
  UserResourceData& resources = UserDataManager::UserResourceData;
  const auto missing = [&] {
    return resources.GetCurrency(CurrencyType::EnergyMax) - resources.GetCurrency(CurrencyType::Energy);
  };
  if (missing() <= 0) return Run(EnergyRefill, false);
  const int period = std::max(1, Config().EnergyRefillTime);
  if (UserDataManager::EnergyRefillTime() > Now()) UserDataManager::SetEnergyRefillTime(Now());
  const int last = UserDataManager::EnergyRefillTime(),
            elapsed = int(std::min<int64_t>(int64_t(Now()) - last, INT32_MAX));
  Get(EnergyRefill).TimerInt.Emit(period - elapsed);
  if (elapsed < period) return;
  const int points = std::min<BigInteger>(elapsed / period, missing()).ToInt();
  UserDataManager::SetEnergyRefillTime(last + points * period);
  resources.AddCurrency(CurrencyType::Energy, points);
  if (missing() <= 0) Run(EnergyRefill, false);
}

void UserScheduleManager::TickShopRefill() {
  for (const std::string& shopID : UserDataManager::GetShopRefillDictionary().Keys()) {
    const bool isInDays = UserDataManager::GetShopRefillDays(shopID) > 0;  // they are whole ones
    const int longest =
        isInDays ? TimeManager::DaysIn(LongestShopTime(shopID)) * TimeManager::Day : LongestShopTime(shopID);
    const int moment = UserDataManager::GetShopRefillTime(shopID);
    const int remaining = Remaining(moment, longest, [&](int time) {
      if (NeedsNewDays(shopID, moment - time))
        UserDataManager::SetShopRefillDays(shopID, TimeManager::DaysIn(longest));
      else
        UserDataManager::SetShopRefillTime(shopID, time);
    });
    Get(ShopRefill).TimerAdsRefill.Emit(shopID, remaining);
    if (remaining < 1) UserDataManager::RemoveShopRefillTime(shopID);
  }
  if (!UserDataManager::CheckRunningShopRefillTime()) Run(ShopRefill, false);
}

void UserScheduleManager::TickSpecialRecruit() {
  const int remaining = Remaining(UserDataManager::SpecialRecruitTime(), Config().SpecialRecruit_Time,
                                  UserDataManager::SetSpecialRecruitTime);
  Get(SpecialRecruit).TimerInt.Emit(remaining);
  if (remaining >= 0) return;
  UserDataManager::UserShopData.SetSpecialRecruitState(false);
  Get(SpecialRecruit).TimerEnd.Emit();
  Run(SpecialRecruit, false);
}

void UserScheduleManager::TickHeroStone() {
  const auto remaining = [] {
    return Remaining(UserDataManager::HeroStoneChangeTime(), Config().StoneChangeTime,
                     UserDataManager::SetHeroStoneChangeTime);
  };
  const int before = remaining();
  Get(HeroStone).TimerInt.Emit(before);
  if (before >= 0) return;
  UserDataManager::UserResourceData.ChangeStoneType();
  Get(HeroStone).TimerEnd.Emit();
  Get(HeroStone).TimerInt.Emit(remaining());
}

void UserScheduleManager::TickRiftRankReset() {
  const int remaining = Hooks::Get().GetRiftRemainTime();
  Get(RiftRankReset).TimerInt.Emit(remaining);
  if (remaining >= 0) return;
  Get(RiftRankReset).TimerEnd.Emit();
  Run(RiftRankReset, false);
  // A battle belongs to the week in which it began: whoever comes home from it asks for the next one.
  if (Session::Current().GameStep != GameStep::InGame)
    Hooks::Get().RequestRiftGetWeekState(UserDataManager::UserRiftData.WeekNo);
}

void UserScheduleManager::TickCrystalJar() {
  UserShopData& shop = UserDataManager::UserShopData;
  const bool isFull = shop.ActiveCrystalJarState == 2;
  const int pause = Config().CrystalJarResetTime;  // which may be counted in whole days
  const int longest = isFull ? Config().CrystalJarActiveTime : TimeManager::DaysIn(pause) * TimeManager::Day;
  const int remaining = Remaining(UserDataManager::CrystalJarTime(), longest, [&](int time) {
    isFull ? UserDataManager::SetCrystalJarTime(time) : UserDataManager::StartCrystalJarCooldown(pause);
  });
  Get(CrystalJar).TimerInt.Emit(remaining);
  if (remaining >= 0) return;
  Get(CrystalJar).TimerEnd.Emit();
  Run(CrystalJar, false);
  shop.SetTimeOverCrystalJar();  // may start it again
}
