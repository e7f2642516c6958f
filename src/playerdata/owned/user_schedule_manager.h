// The timers of the game. While a timer runs, its function is called once in a game second, and acts when the time has
// come. The times are saved as timestamps of the game clock. So times that pass while the game is closed are handled
// after the next start.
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
  Signal<> TimerEnd;                               // the time has come
  Signal<bool> TimerActivator;                     // the timer was started (true) or stopped (false)
  Signal<int> TimerInt;                            // once a second: the remaining seconds
  Signal<const std::string&, int> TimerAdsRefill;  // only for ShopRefill: a shop id and its remaining seconds
};

// The prefix under which a queued offer is stored among the cooldowns of the shop. The offer's shop id follows.
constexpr std::string_view queuedOfferPrefix = "Offer awaited ";

class UserScheduleManager : public SceneSingleton<UserScheduleManager> {
 public:
  void LoadComplete() override;

  static Scheduler& Get(SchedulerType type);
  static bool IsActiveRoutine(SchedulerType type);  // whether the timer runs

  // Each of these functions restarts its timer, if there is something to wait for.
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
  void Frame(float seconds) override;

 private:
  struct Timer {
    bool isRunning = false;
    float time = 0;  // seconds since the last tick
  };
  // Starts the timer from the beginning, or stops it.
  static void SetRunning(SchedulerType type, bool isRunning = true);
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
