/*
 * Runs the game's countdowns, each with one tick a second, and reports them to listeners through
 * the Scheduler of its type. The functions named Active... decide from the player's data whether a
 * timer is needed and pass it to Restart, which ticks at once; OnUpdate then repeats the tick
 * until Stop is called. A timer itself only knows whether it runs and the time since its last
 * tick. What remains is calculated anew in each tick, mostly from end times in UserDataManager, so
 * the player's data must be loaded before LoadComplete starts the timers.
 */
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
#include "playerdata/saving/game_callbacks.h"
#include "tables/game_config_manager.h"
#include "tables/shop.h"

COMPONENT(UserScheduleManager)

namespace {
using enum SchedulerType;

// Gives 0 as long as the clock isn't set. Tick checks this before it calls any function that
// calculates with the time.
int UtcNow() { return TimeManager::GetCurrentTime(inUtc); }
const GameConfigManager& Config() { return *GameConfigManager::Instance(); }

// Returns the seconds until `endTime`. If more than `maxSeconds` remain, the clock was set back. In this case, changes
// the end time, so that only `maxSeconds` remain.
template <class SetTime>
int GetRemainingSecondsAndCorrectEndTime(int endTime, int maxSeconds, SetTime setEndTime) {
  const int now = UtcNow();
  // Uses 64 bits, because the difference of two int values may not fit into an int.
  const int64_t remainingSeconds = int64_t(endTime) - now;
  const bool wasClockSetBack = remainingSeconds > maxSeconds;
  constexpr int64_t minRemainingSeconds = -TimeManager::Month;
  // Exactly `maxSeconds` is still valid, because a countdown that has just started has this much
  // left. The lower limit keeps the result within an int: an end time of 0 gives minus one month
  // and not the seconds since 1970.
  if (!wasClockSetBack) return int(std::max(remainingSeconds, minRemainingSeconds));
  // For example, with `now` 1000, an end time of 9000 and a maximum of 3600, 8000 seconds would
  // remain. The new end time is 4600 and the result is 3600.
  setEndTime(now + maxSeconds);
  return maxSeconds;
}

// Whether the player may have set the clock forward and back again to end this cooldown early. The game then counts the
// cooldown in days instead of seconds.
bool MayBeClockCheat(const std::string& shopID, int clockSetBackSeconds) {
  // A clock that is set back by exactly 14 hours still counts as a correction of the time zone,
  // one second more doesn't.
  constexpr int maxZoneDifference = 14 * TimeManager::Hour;
  const bool mayBeZoneCorrection = clockSetBackSeconds <= maxZoneDifference;
  // A package is decided here, even if the ID is also in the price table. Only packages that
  // refill can count as a cheat, and only beyond the tolerance for time zones.
  if (const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID))
    return package->Refill && !mayBeZoneCorrection;
  // True if the price table contains the ID. The tolerance for time zones doesn't apply to single
  // products. An ID in neither table gives false, so its end time is merely corrected.
  const bool isSingleProduct = Table_Shop::Instance()->GetTableShopPriceData(shopID);
  return isSingleProduct;
}

// Returns the longest time that a cooldown or a limited offer of this product can last.
int GetMaxCooldownSeconds(std::string_view shopID) {
  // One day is the least that is allowed, even for a product that is in neither table. A shorter
  // cooldown therefore counts as wrong only if more than a day remains.
  int maxSeconds = TimeManager::Day;
  // Without the prefix, the tables are searched for the product itself.
  if (shopID.starts_with(queuedOfferKeyPrefix)) shopID.remove_prefix(queuedOfferKeyPrefix.size());
  if (const TableShopPackageData* package = Table_Shop::Instance()->GetTableShopPackageData(shopID))
    maxSeconds = std::max({maxSeconds, package->Period, package->Cooltime});
  if (const TableShopPriceData* product = Table_Shop::Instance()->GetTableShopPriceData(shopID)) {
    // If the player pays by watching an advert, `Price` is the cooldown in seconds.
    const int advertCooldown = product->PriceType == CurrencyType::Ad ? product->Price.ToInt() : 0;
    // The longest value wins, because it isn't known here which of these times started the
    // cooldown. An advert with a price of 1800 still gives one day, but a Cooltime of two days
    // gives two days.
    maxSeconds = std::max({maxSeconds, product->Cooltime, advertCooldown});
  }
  return maxSeconds;
}

void StartTimer(SchedulerType type) {
  using Manager = UserScheduleManager;
  // LoadComplete comes here for each type. A new type needs a case here and another one in Tick.
  switch (type) {
    case DailyReset: return Manager::ActiveDailyReset();
    case RestaurantSpeedUp: return Manager::ActiveRestaurantSpeedUp();
    case EnergyRefill: return Manager::ActiveEnergyRefillTimer();
    case ShopRefill: return Manager::ActiveShopRefillTimer();
    case SpecialRecruit: return Manager::ActiveSpecialRecruit();
    case HeroStone: return Manager::ActiveHeroStoneChange();
    case DailyEnergyMail: return Manager::ActiveDailyEnergyMail();
    case RiftRankReset: return;  // this timer starts later, when the game knows the current week of the rift
    case CrystalJar: return Manager::ActiveCrystalJar();
  }
}
}  // namespace

Scheduler& UserScheduleManager::Get(SchedulerType type) {
  // Belongs to no instance, so listeners can connect before the manager exists and stay connected
  // when it is replaced.
  static EnumArray<SchedulerType, Scheduler> schedulers;
  return schedulers[type];
}

// ---- starting and stopping ----

void UserScheduleManager::LoadComplete() {
  // Each timer that starts also ticks at once. Countdowns that ended while the game was closed are
  // therefore handled here and not a second later.
  for (const SchedulerType type : enumValues<SchedulerType>) StartTimer(type);
  SceneSingleton::LoadComplete();
}

bool UserScheduleManager::IsActiveRoutine(SchedulerType type) {
  return IsInstance() && Instance()->timers_[type].isRunning;
}

void UserScheduleManager::Stop(SchedulerType type) {
  if (!IsInstance()) return;
  // Cleared before the signal, so a listener that asks IsActiveRoutine gets the new state, and one
  // that starts the timer again isn't overruled.
  Instance()->timers_[type].isRunning = false;
  constexpr bool isRunning = false;
  Get(type).TimerActivator.Emit(isRunning);
}

void UserScheduleManager::Restart(SchedulerType type) {
  if (!IsInstance()) return;
  // Listeners thus get false and then true, even if the timer was already running, and can set up
  // their display again.
  Stop(type);
  UserScheduleManager& manager = *Instance();
  Timer& timer = manager.timers_[type];
  // Starts a full second from zero, because OnUpdate also adds time to stopped timers.
  timer = {.isRunning = true, .secondsSinceTick = 0};
  Get(type).TimerActivator.Emit(timer.isRunning);
  // The first tick comes at once, so that listeners needn't wait a second for the first value.
  if (timer.isRunning) manager.Tick(type);  // a listener may have stopped the timer
}

void UserScheduleManager::ActiveDailyReset() { Restart(DailyReset); }
void UserScheduleManager::ActiveHeroStoneChange() { Restart(HeroStone); }
void UserScheduleManager::ActiveDailyEnergyMail() { Restart(DailyEnergyMail); }
void UserScheduleManager::ActiveRiftRankingReset() { Restart(RiftRankReset); }
void UserScheduleManager::ActiveRestaurantSpeedUp() {
  // Starts the timer even if the speed-up has already ended, because its end time stays in the save until the timer's
  // first tick clears it.
  if (UserDataManager::RestaurantSpeedUpEndTime() > 0) Restart(RestaurantSpeedUp);
}
void UserScheduleManager::ActiveEnergyRefillTimer() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  // Compares with >=, because the energy may be above its maximum. Whoever changes the energy or
  // its maximum can call this function again, since it stops the timer as well as starting it.
  const bool isFull = resources.GetCurrency(CurrencyType::Energy) >= resources.GetCurrency(CurrencyType::EnergyMax);
  isFull ? Stop(EnergyRefill) : Restart(EnergyRefill);
}
void UserScheduleManager::ActiveShopRefillTimer() {
  // Starts the timer even if all cooldowns have already ended, because ended cooldowns stay in the list until the
  // timer's first tick removes them.
  const bool hasCooldowns = !UserDataManager::GetShopRefillDictionary().empty();
  hasCooldowns ? Restart(ShopRefill) : Stop(ShopRefill);
}
void UserScheduleManager::ActiveSpecialRecruit() {
  if (UserDataManager::UserShopData.IsSpecialRecruitState) Restart(SpecialRecruit);
}
void UserScheduleManager::ActiveCrystalJar() {
  const bool isUnlocked = UserDataManager::Level() >= Config().CrystalJarOpenLevel;
  // The timer is needed both while the jar is on sale and during its cooldown. A jar that is
  // filling has no end time to wait for.
  const bool isFilling = UserDataManager::UserShopData.ActiveCrystalJarState == UserShopData::jarIsFilling;
  if (isUnlocked && !isFilling) Restart(CrystalJar);
}

void UserScheduleManager::OnUpdate(float seconds) {
  for (const SchedulerType type : enumValues<SchedulerType>) {
    Timer& timer = timers_[type];
    timer.secondsSinceTick += seconds;
    if (!timer.isRunning || timer.secondsSinceTick < 1) continue;
    // Keeps the fraction, so the ticks don't drift. A frame of 3.4 seconds gives one tick and
    // leaves 0.4. The skipped ticks don't matter, because the ticks calculate with the clock and
    // don't count seconds.
    timer.secondsSinceTick = std::fmod(timer.secondsSinceTick, 1.f);
    Tick(type);
  }
}

// ---- the functions that run once a second ----

void UserScheduleManager::Tick(SchedulerType type) {
  const bool isClockSet = UtcNow() != 0;
  // The timer keeps running and tries again a second later. Without this check, a time of 0 would
  // make end times look far too distant, and they would be overwritten.
  if (!isClockSet) return;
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
  // Uses local time, so the countdown reaches the player's own midnight. It is sent before the
  // check for a new day.
  scheduler.TimerInt.Emit(TimeManager::GetTimeUntilNextDay(inLocalTime));
  const bool isNewDay = UserDataManager::DailyReset();
  if (!isNewDay) return;
  scheduler.TimerEnd.Emit();
  // A week of the rift can't have more than seven days left. If the remaining time is longer, the clock was wrong, and
  // the game requests the week from the server again.
  const bool isRiftTimeWrong = GameCallbacks::Get().GetRiftRemainTime() > TimeManager::Week;
  if (isRiftTimeWrong) GameCallbacks::Get().RequestRiftGetWeekState(UserDataManager::UserRiftData.WeekNo);
}

void UserScheduleManager::TickRestaurantSpeedUp() {
  const int remainingSeconds =
      GetRemainingSecondsAndCorrectEndTime(UserDataManager::RestaurantSpeedUpEndTime(), Config().RestaurantSpeedUpTime,
                                           UserDataManager::SetRestaurantSpeedUpEndTime);
  Get(RestaurantSpeedUp).TimerInt.Emit(remainingSeconds);
  // At 0 the timer goes on for one more tick. With an end time of 500, listeners get 0 at 500 and
  // -1 at 501, and only then is the speed-up cleared. Most of the other countdowns here end in the
  // same way.
  if (remainingSeconds >= 0) return;
  UserDataManager::SetRestaurantSpeedUpEndTime(0);  // otherwise setting the clock back would restart the speed-up
  Stop(RestaurantSpeedUp);
}

void UserScheduleManager::TickEnergyRefill() {
  UserResourceData& resources = UserDataManager::UserResourceData;
  // A function and not a value, because the amount is needed again after energy was added.
  const auto getMissingEnergy = [&] {
    return resources.GetCurrency(CurrencyType::EnergyMax) - resources.GetCurrency(CurrencyType::Energy);
  };
  if (getMissingEnergy() <= 0) return Stop(EnergyRefill);
  // At least 1, because the elapsed time is divided by this value.
  const int secondsPerEnergy = std::max(1, Config().EnergyRefillTime);
  const bool wasClockSetBack = UserDataManager::EnergyRefillTime() > UtcNow();
  // A last refill in the future would give a negative elapsed time. The refill starts again from
  // now, and the progress toward the next energy is lost.
  if (wasClockSetBack) UserDataManager::SetEnergyRefillTime(UtcNow());
  const int lastRefillTime = UserDataManager::EnergyRefillTime();
  // Calculates with 64 bits and limits the result, so a very old or unset refill time can't
  // overflow.
  const int elapsedSeconds = int(std::min<int64_t>(int64_t(UtcNow()) - lastRefillTime, INT32_MAX));
  Get(EnergyRefill).TimerInt.Emit(secondsPerEnergy - elapsedSeconds);
  if (elapsedSeconds < secondsPerEnergy) return;
  // With 300 seconds per energy, 1000 elapsed seconds and 5 missing, this gives 3. If only 2 are
  // missing, it gives 2, so the refill never goes beyond the maximum.
  const int newEnergy = std::min<BigInteger>(elapsedSeconds / secondsPerEnergy, getMissingEnergy()).ToInt();
  // Moves the time forward only by the energy that was given. In the example with 3 energy this is
  // 900 seconds, and the other 100 still count for the next one. Setting it to now would lose
  // them.
  UserDataManager::SetEnergyRefillTime(lastRefillTime + newEnergy * secondsPerEnergy);
  resources.AddCurrency(CurrencyType::Energy, newEnergy);
  if (getMissingEnergy() <= 0) Stop(EnergyRefill);
}

void UserScheduleManager::TickShopRefill() {
  for (const std::string& shopID : UserDataManager::GetShopRefillDictionary().Keys()) {
    // Once a cooldown is counted in days, its limit must be whole days too. Otherwise a cooldown
    // of 36 hours, counted as 2 days, would look as if the clock had been set back.
    const bool isCountedInDays = UserDataManager::GetRemainingCooldownDays(shopID) > 0;
    int maxCooldownSeconds = GetMaxCooldownSeconds(shopID);
    if (isCountedInDays)
      maxCooldownSeconds = TimeManager::RoundUpToDays(maxCooldownSeconds) * TimeManager::Day;  // only whole days
    const int refillTime = UserDataManager::GetShopRefillTime(shopID);
    const int remainingSeconds =
        GetRemainingSecondsAndCorrectEndTime(refillTime, maxCooldownSeconds, [&](int newRefillTime) {
          // How far the end time lies beyond the longest possible one. If three days remain for a
          // cooldown of one day, this is two days. That is more than the tolerance, so a
          // refillable package is then counted in days. In other cases the end time is just moved.
          const int clockSetBackSeconds = refillTime - newRefillTime;
          if (MayBeClockCheat(shopID, clockSetBackSeconds))
            UserDataManager::SetRemainingCooldownDays(shopID, TimeManager::RoundUpToDays(maxCooldownSeconds));
          else
            UserDataManager::SetShopRefillTime(shopID, newRefillTime);
        });
    // Sent before the cooldown is removed, so listeners still get the last value. Unlike most
    // countdowns here, this one already ends at 0.
    Get(ShopRefill).TimerAdsRefill.Emit(shopID, remainingSeconds);
    if (remainingSeconds < 1) UserDataManager::RemoveShopRefillTime(shopID);
  }
  // Checked after the loop, because the loop may have removed the last cooldown.
  const bool hasRunningCooldowns = UserDataManager::CheckRunningShopRefillTime();
  if (!hasRunningCooldowns) Stop(ShopRefill);
}

void UserScheduleManager::TickSpecialRecruit() {
  const int remainingSeconds = GetRemainingSecondsAndCorrectEndTime(
      UserDataManager::SpecialRecruitTime(), Config().SpecialRecruit_Time, UserDataManager::SetSpecialRecruitTime);
  Get(SpecialRecruit).TimerInt.Emit(remainingSeconds);
  if (remainingSeconds >= 0) return;
  constexpr bool areOffersActive = false;
  // The state changes before TimerEnd is sent, so listeners already see that the offers are over.
  UserDataManager::UserShopData.SetSpecialRecruitState(areOffersActive);
  Get(SpecialRecruit).TimerEnd.Emit();
  Stop(SpecialRecruit);
}

void UserScheduleManager::TickHeroStone() {
  // Read once before and once after the change of the stone, because the change may set a new end
  // time.
  const auto getSecondsUntilChange = [] {
    return GetRemainingSecondsAndCorrectEndTime(UserDataManager::HeroStoneChangeTime(), Config().StoneChangeTime,
                                                UserDataManager::SetHeroStoneChangeTime);
  };
  const int remainingSeconds = getSecondsUntilChange();
  Get(HeroStone).TimerInt.Emit(remainingSeconds);
  if (remainingSeconds >= 0) return;
  UserDataManager::UserResourceData.ChangeStoneType();
  Get(HeroStone).TimerEnd.Emit();
  // Sends the new time at once, so listeners don't show the negative value until the next tick.
  // The timer isn't stopped, because the stones keep changing.
  Get(HeroStone).TimerInt.Emit(getSecondsUntilChange());
}

void UserScheduleManager::TickRiftRankReset() {
  // This time comes from GameCallbacks and not from an end time in the save, so there is nothing
  // to correct here if the clock was set back.
  const int remainingSeconds = GameCallbacks::Get().GetRiftRemainTime();
  Get(RiftRankReset).TimerInt.Emit(remainingSeconds);
  if (remainingSeconds >= 0) return;
  Get(RiftRankReset).TimerEnd.Emit();
  // Stopped before the request, so an answer that starts the timer for the new week isn't undone.
  Stop(RiftRankReset);
  // The points from a running battle still count for the old week. So the new week only starts after the battle.
  const bool isInBattle = Session::Current().GameStep == GameStep::InGame;
  if (!isInBattle) GameCallbacks::Get().RequestRiftGetWeekState(UserDataManager::UserRiftData.WeekNo);
}

void UserScheduleManager::TickCrystalJar() {
  UserShopData& shop = UserDataManager::UserShopData;
  const bool isOnSale = shop.ActiveCrystalJarState == UserShopData::jarIsOnSale;
  const int saleSeconds = Config().CrystalJarActiveTime, cooldownSeconds = Config().CrystalJarResetTime;
  // The cooldown is limited in whole days: one of 30 hours may show up to 2 days. A limit of 30
  // hours would take this for a clock that was set back and start the cooldown again and again.
  const int maxCooldownSeconds = TimeManager::RoundUpToDays(cooldownSeconds) * TimeManager::Day;
  const int maxSeconds = isOnSale ? saleSeconds : maxCooldownSeconds;
  const int remainingSeconds =
      GetRemainingSecondsAndCorrectEndTime(UserDataManager::CrystalJarTime(), maxSeconds, [&](int newEndTime) {
        // A sale just gets the corrected end time. A cooldown is started again from its full
        // length instead, so `newEndTime` isn't used for it.
        isOnSale ? UserDataManager::SetCrystalJarTime(newEndTime)
                 : UserDataManager::StartCrystalJarCooldown(cooldownSeconds);
      });
  Get(CrystalJar).TimerInt.Emit(remainingSeconds);
  if (remainingSeconds >= 0) return;
  Get(CrystalJar).TimerEnd.Emit();
  // Must come before SetTimeOverCrystalJar. In the other order, it would stop the timer that this
  // call may have just started.
  Stop(CrystalJar);
  shop.SetTimeOverCrystalJar();  // may start the timer again
}
