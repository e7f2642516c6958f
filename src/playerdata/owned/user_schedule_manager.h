// The timers of the game, for example for the refill of energy. While a timer runs, its tick function is called once
// per game second. This function compares the game clock with a saved time, and acts when this time has come. If the
// time comes while the game is closed, the function acts after the next start.
//
// This code shows the remaining seconds on the screen:
//
//   Listen(UserScheduleManager::Get(SchedulerType::EnergyRefill).TimerInt, [this](int seconds) { ... });
#pragma once

#include <string_view>

#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"

#define SCHEDULER_TYPES(X) \
  X(DailyReset, 0)         \
  X(RestaurantSpeedUp, 1)  \
  X(EnergyRefill, 2)       \
  X(ShopRefill, 3) X(SpecialRecruit, 4) X(HeroStone, 5) X(DailyEnergyMail, 6) X(RiftRankReset, 7) X(CrystalJar, 8)
ENUM(SchedulerType, int, SCHEDULER_TYPES)

// The signals of one timer.
struct Scheduler {
  Signal<> TimerEnd;            // emitted when the time is over
  Signal<bool> TimerActivator;  // emitted when the timer starts (true) or stops (false)
  Signal<int> TimerInt;         // emitted once a second, with the remaining seconds
  // Only for ShopRefill: emitted once a second for each product, with its shop id and its remaining seconds.
  Signal<const std::string&, int> TimerAdsRefill;
};

// Limited offers that the game will show later are saved in the same map as the cooldowns of the shop. The key of such
// an offer is this prefix, followed by the shop id.
constexpr std::string_view queuedOfferKeyPrefix = "Offer awaited ";

class UserScheduleManager : public SceneSingleton<UserScheduleManager> {
 public:
  void LoadComplete() override;

  static Scheduler& Get(SchedulerType type);
  static bool IsActiveRoutine(SchedulerType type);  // whether the timer runs

  // Each of these functions restarts one timer, if this timer is needed now.
  static void ActiveDailyReset();
  static void ActiveRestaurantSpeedUp();
  static void ActiveEnergyRefillTimer();
  static void ActiveShopRefillTimer();
  static void ActiveSpecialRecruit();
  static void ActiveHeroStoneChange();
  static void ActiveDailyEnergyMail();
  static void ActiveRiftRankingReset();
  static void ActiveCrystalJar();

 protected:
  void OnUpdate(float seconds) override;

 private:
  struct Timer {
    bool isRunning = false;
    float secondsSinceTick = 0;
  };
  static void Restart(SchedulerType type);
  static void Stop(SchedulerType type);
  void Tick(SchedulerType type);
  void TickDailyReset();
  void TickRestaurantSpeedUp();
  void TickEnergyRefill();
  void TickShopRefill();
  void TickSpecialRecruit();
  void TickHeroStone();
  void TickRiftRankReset();
  void TickCrystalJar();
  EnumArray<SchedulerType, Timer> timers_;
};
