// The clocks of the game: each ticks once a game second while it runs, and acts when its moment has come. The moments
// are saved as times of the game clock, so what fell due meanwhile happens at the next tick.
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

// What one can hear of a clock.
struct Scheduler {
  Signal<> TimerEnd;                               // its moment has come
  Signal<bool> TimerActivator;                     // it started or stopped
  Signal<int> TimerInt;                            // each tick: the seconds that are left
  Signal<const std::string&, int> TimerAdsRefill;  // of ShopRefill: the same by shop id
};

// An offer that waits for a quiet moment does so among the pauses of the shop, under this and its own id.
constexpr std::string_view queuedOfferPrefix = "Offer awaited ";

class UserScheduleManager : public SceneSingleton<UserScheduleManager> {
 public:
  void LoadComplete() override;

  static Scheduler& Get(SchedulerType type);
  static bool IsActiveRoutine(SchedulerType type);  // it runs

  // Each starts its clock anew, if there is something to wait for.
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
  struct Clock {
    bool isRunning = false;
    float time = 0;  // since the last tick
  };
  static void Run(SchedulerType type, bool isNeeded = true);  // from the beginning, or not at all
  void Tick(SchedulerType type);
  void TickDailyReset();
  void TickRestaurantSpeedUp();
  void TickEnergyRefill();
  void TickShopRefill();
  void TickSpecialRecruit();
  void TickHeroStone();
  void TickRiftRankReset();
  void TickCrystalJar();
  PerMember<SchedulerType, Clock> clocks_;
};
