#include <fmt/format.h>
#include <gmock/gmock.h>

#include <array>

#include "playerdata/game.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/rules/speed_up.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum SchedulerType;
using Manager = UserDataManager;
using Timers = UserScheduleManager;

namespace {
class TimersTest : public testing::Test {
 protected:
  TimersTest() {
    game.Start();
    start = Now();
  }

  void Set(CurrencyType type, int amount) {
    Manager::UserResourceData.AddCurrency(type, amount - Manager::UserResourceData.GetCurrency(type));
  }
  int Get(CurrencyType type) { return Manager::UserResourceData.GetCurrency(type).ToInt(); }
  static int Now() { return TimeManager::GetCurrentTime(true); }

  Game game;
  int start;
};
}  // namespace

TEST_F(TimersTest, RefillEnergyByWholePeriods) {
  struct Case {
    int energy, elapsed;
    int after, rest;  // seconds that count towards the next point
    bool isRunning;
  };
  for (const Case& c : {Case{95, 600, 100, 0, false}, Case{10, 250, 12, 10, true}, Case{99, 9999, 100, 9879, false},
                        Case{10, 119, 10, 119, true}, Case{10, -5000, 10, 0, true}}) {
    Set(CurrencyType::EnergyMax, 100);
    Set(CurrencyType::Energy, c.energy);
    Manager::SetEnergyRefillTime(start - c.elapsed);
    Timers::ActiveEnergyRefillTimer();
    EXPECT_EQ(Get(CurrencyType::Energy), c.after);
    EXPECT_EQ(start - Manager::EnergyRefillTime(), c.rest);
    EXPECT_EQ(Timers::IsActiveRoutine(EnergyRefill), c.isRunning);
  }
}

TEST_F(TimersTest, TickOnceAGameSecondUntilTheEnd) {
  std::vector<int> ticks;
  std::vector<bool> states;
  int ends = 0;
  Subscription heard[] = {Timers::Get(SpecialRecruit).TimerInt.Listen([&](int left) { ticks.push_back(left); }),
                          Timers::Get(SpecialRecruit).TimerActivator.Listen([&](bool on) { states.push_back(on); }),
                          Timers::Get(SpecialRecruit).TimerEnd.Listen([&] { ++ends; })};
  Manager::UserShopData.IsSpecialRecruitState = true;
  Manager::SetSpecialRecruitTime(start + 7);
  Timers::ActiveSpecialRecruit();
  game.world->time.scale = 0;
  game.world->Step(5);
  EXPECT_THAT(ticks, ElementsAre(7));
  game.world->time.scale = 1;
  game.world->Step(5.1);
  EXPECT_THAT(ticks, ElementsAre(7, 1, 0, -1));
  EXPECT_THAT(states, ElementsAre(false, true, false));
  EXPECT_EQ(ends, 1);

  // One that is stopped by who hears its first tick stays so.
  Subscription stopper = Timers::Get(ShopRefill).TimerAdsRefill.Listen([&](const std::string& id, int) {
    Manager::RemoveShopRefillTime(id);
    Timers::ActiveShopRefillTimer();
  });
  Manager::SetShopRefillTime("Shop_Free", start + 100);
  EXPECT_FALSE(Timers::IsActiveRoutine(ShopRefill));
}

TEST_F(TimersTest, BeginNewDaysOnce) {
  Set(CurrencyType::DungeonTicket_Gold, 5);
  Set(CurrencyType::DungeonTicket_Stone, 1);
  Set(CurrencyType::DungeonTicket_InfinityTower, 4);
  Set(CurrencyType::InfinityTowerPass01, 1);
  Manager::UseDungeonAdsCount(StageType::Dungeon_Rift);
  game.LoadComplete();
  const auto tickets = [&] {
    return std::array{Get(CurrencyType::DungeonTicket_Gold), Get(CurrencyType::DungeonTicket_Stone),
                      Get(CurrencyType::DungeonTicket_InfinityTower),
                      Manager::GetDungeonAdsCount(StageType::Dungeon_Rift)};
  };
  EXPECT_THAT(tickets(), ElementsAre(5, 3, 9, 2));

  // A clock that is set back gives nothing: for an hour after midnight, when summer time ends; because it isn't set at
  // all, and then is; for days.
  game.world->Step(2.1);
  for (const int hours : {-1, 1, -100000, 100000, -72}) {
    game.now += double(hours) * TimeManager::Hour;
    game.world->Step(2.1);
    EXPECT_THAT(tickets(), ElementsAre(5, 3, 9, 2)) << hours;
  }
  // No day pays twice, however often the clock goes there and back.
  struct Move {
    int days, towerTickets;
  };
  for (const auto& [days, towerTickets] :
       {Move{1, 14}, {2, 14}, {3, 19}, {-2, 24}, {2, 24}, {-3, 24}, {1, 24}, {3, 29}}) {
    game.now += double(days) * TimeManager::Day;
    game.world->Step(2.1);
    EXPECT_THAT(tickets(), ElementsAre(5, 3, towerTickets, 2)) << days;
  }
}

// He lives west of Greenwich, where the day is still the old one at UTC's midnight.
TEST_F(TimersTest, WhatIsDailyComesAtThePlayersMidnight) {
  UserShopData& shop = Manager::UserShopData;
  constexpr StageType mine = StageType::Dungeon_Gold;
  game.LoadComplete();
  const auto left = [&] {
    return std::array{Get(CurrencyType::DungeonTicket_Gold), Manager::GetDungeonAdsCount(mine), shop.ResetCount_Ads,
                      shop.ResetCount_Currency, int(!shop.IsOpenDungeonPackagePopup(mine))};
  };
  const auto all = left();
  for (int day = 1; day <= 2; ++day) {
    Manager::UserResourceData.UseCurrency(CurrencyType::DungeonTicket_Gold, 1, "");
    Manager::UseDungeonAdsCount(mine);
    for (const bool isAdvert : {true, false}) shop.UseResetCount(isAdvert);
    shop.SetOpenDungeonPackagePopup(mine);
    const auto used = left();
    game.now += TimeManager::GetTimeUntilNextDay(false) - 5;
    game.world->Step(2);
    EXPECT_EQ(left(), used) << day;
    game.world->Step(5);
    EXPECT_EQ(left(), all) << day;
  }
}

// Once the clock is right again, each day brings what it should, from the next one on.
TEST_F(TimersTest, FarTripsOfTheClockCostNoDay) {
  Set(CurrencyType::InfinityTowerPass01, 1);
  game.LoadComplete();
  const auto pays = [&](int days) {
    Set(CurrencyType::DungeonTicket_InfinityTower, 0);
    game.now += double(days) * TimeManager::Day;
    game.world->Step(1.1);
    return Get(CurrencyType::DungeonTicket_InfinityTower) > 0;
  };
  struct Trip {
    int days, played;  // how far, and for how long
  };
  for (const auto& [days, played] : {Trip{60, 0}, {60, 3}, {60, 90}, {9, 20}, {365, 1}, {-60, 0}, {-60, 2}}) {
    SCOPED_TRACE(testing::Message() << days << " days for " << played);
    EXPECT_EQ(pays(days), days > 0);
    for (int day = 0; day < played; ++day) EXPECT_TRUE(pays(1));
    pays(-days);
    for (int i = 0; i < 2; ++i) {  // there and back
      EXPECT_FALSE(pays(days));
      EXPECT_FALSE(pays(-days));
    }
    for (int day = 1; day <= 100; ++day) EXPECT_TRUE(pays(1)) << day;
  }
}

// Older builds kept these moments in local time: of the zone in which the game was last played.
TEST_F(TimersTest, OldMomentsComeWhenTheyWereToCome) {
  for (const int zone : {-8 * TimeManager::Hour, 0, 9 * TimeManager::Hour})
    for (const int flight : {0, 5 * TimeManager::Hour}) {
      SCOPED_TRACE(testing::Message() << zone << " " << flight);
      game.Stop();
      const int now = int(game.now), left = 1000, local = now + zone + left;
      Game::Plant("UserRestaurantData",
                  fmt::format(R"({{"LastManageTime": {{"Value": {}}}, "LastManageZone": {}}})", local, zone));
      Game::Plant("UserTimeData",
                  fmt::format(R"({{"CurrentDay": 100, "EnergyRefillTime": {0}, "RestaurantSpeedUpEndTime": {0},
                      "SpecialRecruitTime": {0}, "HeroStoneChangeTime": {0}, "CrystalJarTime": {0},
                      "ShopRefillTime": {{"Bells": {0}}}}})",
                              local));
      game.zone = zone + flight;
      for (const bool isAgain : {false, true}) {
        game.Start();
        EXPECT_THAT((std::array{Manager::EnergyRefillTime(), Manager::RestaurantSpeedUpEndTime(),
                                Manager::SpecialRecruitTime(), Manager::HeroStoneChangeTime(),
                                Manager::CrystalJarTime(), Manager::GetShopRefillTime("Bells")}),
                    testing::Each(now + left))
            << isAgain;
        if (!isAgain) game.world->Step(0.1), game.Stop();
      }
    }
}

// By an hour, or by years, if it ran ahead. What runs begins anew.
TEST_F(TimersTest, GoOnWhenTheClockIsSetBack) {
  const std::string package = "Growth";
  game.Fill<Table_Shop>(R"({"ShopPackageData": [{"ShopID": "Growth", "BuyCount": 1, "Period": 172800}]})");
  const GameConfigManager& config = *GameConfigManager::Instance();
  UserShopData& shop = Manager::UserShopData;
  Manager::SetLevel(config.CrystalJarOpenLevel);
  Set(CurrencyType::EnergyMax, 100);
  game.LoadComplete();
  for (const int back : {TimeManager::Hour, 5 * 365 * TimeManager::Day}) {
    SCOPED_TRACE(back);
    game.now += back;
    Set(CurrencyType::Energy, 10);
    Manager::SetEnergyRefillTime(Now());
    Manager::SetHeroStoneChangeTime(Now() + config.StoneChangeTime);
    shop.SetSpecialRecruitState(true);
    shop.ActiveCrystalJarState = 1;
    shop.SetTimeLimitCrystalJar();
    shop.RefillPackageCount(package);
    Manager::SetShopRefillTime(package, Now() + 2 * TimeManager::Day);
    SpeedUpRestaurant();
    EXPECT_TRUE(Timers::IsActiveRoutine(RestaurantSpeedUp));
    game.now -= back;
    game.world->Step(2.1);
    const auto left = [](int moment) { return double(moment - Now()); };
    EXPECT_NEAR(left(Manager::HeroStoneChangeTime()), config.StoneChangeTime, 2);
    EXPECT_NEAR(left(Manager::SpecialRecruitTime()), config.SpecialRecruit_Time, 2);
    EXPECT_NEAR(left(Manager::CrystalJarTime()), config.CrystalJarActiveTime, 2);
    EXPECT_NEAR(left(Manager::GetShopRefillTime(package)), 2 * TimeManager::Day, 2);
    EXPECT_NEAR(left(Manager::RestaurantSpeedUpEndTime()), config.RestaurantSpeedUpTime, 2);
    EXPECT_TRUE(shop.IsSpecialRecruitState);
    EXPECT_EQ(shop.ActiveCrystalJarState, 2);
    EXPECT_EQ(shop.GetRemainPackageCount(package), 1);
    game.world->Step(120.1);
    EXPECT_EQ(Get(CurrencyType::Energy), 11);
  }
}

TEST_F(TimersTest, WhatHasEndedStaysSoWhenTheClockIsSetBack) {
  game.zone = 9 * TimeManager::Hour;
  game.LoadComplete();
  for (const bool isClosed : {false, true}) {  // while it ends
    SpeedUpRestaurant();
    EXPECT_TRUE(Manager::UserRestaurantData.IsRestaurantSpeedUp());
    Manager::UserShopData.SetSpecialRecruitState(true);
    if (isClosed) game.Stop();
    game.now += TimeManager::Day;
    if (isClosed) game.Start(), game.LoadComplete();
    game.world->Step(1.1);
    game.now -= TimeManager::Day;
    game.world->Step(1.1);
    EXPECT_FALSE(Manager::UserRestaurantData.IsRestaurantSpeedUp()) << isClosed;
    EXPECT_FALSE(Manager::UserShopData.IsSpecialRecruitState) << isClosed;
  }
}

TEST_F(TimersTest, AnOfferIsAwaitedAsLongAsItLasts) {
  game.Fill<Table_Shop>(R"({"ShopPackageData": [{"ShopID": "Growth", "BuyCount": 1, "Period": 259200}]})");
  game.LoadComplete();
  const std::string awaited = std::string(queuedOfferPrefix) + "Growth";
  const int end = Now() + 3 * TimeManager::Day;
  Manager::SetShopRefillTime(awaited, end);
  game.world->Step(2.1);
  EXPECT_EQ(Manager::GetShopRefillTime(awaited), end);
}

// The clock went back while a package had to wait, so new days count; and by the next start the shop may allow less.
TEST_F(TimersTest, CountedDaysEndWhateverTheShopAllowsByThen) {
  const auto sell = [this](const std::string& rows) {
    game.Fill<Table_Shop>(R"({"ShopPackageData": [)" + rows + "]}");
  };
  const auto isIn = [this](int days) {  // at the player's midnight
    return (TimeManager::GetCurrentDay(false) + days) * TimeManager::Day - int(game.zone);
  };
  const std::string longer = R"({"ShopID": "Set", "BuyCount": 1, "Refill": true, "Cooltime": 2592000})",
                    odd = R"({"ShopID": "Set", "BuyCount": 1, "Refill": true, "Cooltime": 129600})";
  struct Case {
    std::string then, now;
    int left;  // until its count is full again
  };
  for (const Case& c : {Case{odd, odd, isIn(2)}, {longer, odd, isIn(2)}, {longer, "", Now() + TimeManager::Day}}) {
    sell(c.then);
    game.LoadComplete();
    game.now += 40 * TimeManager::Day;
    game.world->Step(1.1);
    Manager::StartShopCooldown("Set", Table_Shop::Instance()->GetTableShopPackageData("Set")->Cooltime);
    game.now -= 40 * TimeManager::Day;
    game.world->Step(1.1);
    game.Stop();
    sell(c.now);
    game.Start();
    game.LoadComplete();
    EXPECT_NEAR(Manager::GetShopRefillTime("Set"), c.left, 60) << c.now;
    Manager::SetShopRefillTime("Set", Now() + 3);
    game.world->Step(4);
    EXPECT_EQ(Manager::GetShopRefillTime("Set"), 0);
  }
}
