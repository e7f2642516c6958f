/*
 * Checks the timers of the player data and the daily reset, above all when the clock jumps, is set
 * back or the time zone changes. The tests move time in two ways: adding to game.now makes the
 * clock jump, and PlayFor lets the game run so that the timers tick and react to the jump. A jump
 * is therefore followed by a short play or a new start before the results are compared. Timestamps
 * are in UTC seconds, while days begin at local midnight.
 */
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
    // Read only after the game has started, as the time from which the tests calculate their
    // timestamps.
    start = Now();
  }

  // Adds the difference to the current amount, which is negative if the amount has to fall: from
  // 100 to 10 it adds -90.
  void Set(CurrencyType type, int amount) {
    Manager::UserResourceData.AddCurrency(type, amount - Manager::UserResourceData.GetCurrency(type));
  }
  int Get(CurrencyType type) { return Manager::UserResourceData.GetCurrency(type).ToInt(); }
  static int Now() { return TimeManager::GetCurrentTime(true); }

  GameFixture game;
  int start;
};
}  // namespace

TEST_F(TimersTest, EnergyIsRefilledInWholePeriods) {
  struct Case {
    int energy, elapsed;
    int after, secondsOfNextPoint;  // seconds that already count for the next point
    bool isRunning;
  };
  // A point takes 120 seconds. After 250 seconds, two points are added and 10 seconds count for
  // the next one. At 99 of 100, only one point fits, so just 120 of the 9999 seconds are used up,
  // which leaves 9879. A refill time in the future, as with -5000, is moved to the current time
  // and gives nothing.
  for (const Case& c : {Case{95, 600, 100, 0, false}, Case{10, 250, 12, 10, true}, Case{99, 9999, 100, 9879, false},
                        Case{10, 119, 10, 119, true}, Case{10, -5000, 10, 0, true}}) {
    Set(CurrencyType::EnergyMax, 100);
    Set(CurrencyType::Energy, c.energy);
    Manager::SetEnergyRefillTime(start - c.elapsed);
    Timers::ActiveEnergyRefillTimer();
    EXPECT_EQ(Get(CurrencyType::Energy), c.after);
    EXPECT_EQ(start - Manager::EnergyRefillTime(), c.secondsOfNextPoint);
    EXPECT_EQ(Timers::IsActiveRoutine(EnergyRefill), c.isRunning);
  }
}

TEST_F(TimersTest, TimersTickOnceAGameSecondUntilTheirEnd) {
  std::vector<int> ticks;
  std::vector<bool> states;
  int ends = 0;
  Subscription subscriptions[] = {
      Timers::Get(SpecialRecruit).TimerInt.Listen([&](int remaining) { ticks.push_back(remaining); }),
      Timers::Get(SpecialRecruit).TimerActivator.Listen([&](bool on) { states.push_back(on); }),
      Timers::Get(SpecialRecruit).TimerEnd.Listen([&] { ++ends; })};
  Manager::UserShopData.IsSpecialRecruitState = true;
  Manager::SetSpecialRecruitTime(start + 7);
  Timers::ActiveSpecialRecruit();
  // A time scale of 0 stops the ticks, but the clock goes on. After the first tick with 7, the
  // next one therefore has 7 - 5 - 1 = 1 seconds left. The timer ends only after the tick with -1,
  // so the rest of the 5.1 seconds adds no ticks.
  game.world->time.scale = 0;
  game.world->PlayFor(5);
  EXPECT_THAT(ticks, ElementsAre(7));
  game.world->time.scale = 1;
  game.world->PlayFor(5.1);
  EXPECT_THAT(ticks, ElementsAre(7, 1, 0, -1));
  EXPECT_THAT(states, ElementsAre(false, true, false));
  EXPECT_EQ(ends, 1);

  // A listener stops the timer at its first tick, and the timer doesn't start again.
  Subscription stopper = Timers::Get(ShopRefill).TimerAdsRefill.Listen([&](const std::string& id, int) {
    Manager::RemoveShopRefillTime(id);
    Timers::ActiveShopRefillTimer();
  });
  Manager::SetShopRefillTime("Shop_Free", start + 100);
  EXPECT_FALSE(Timers::IsActiveRoutine(ShopRefill));
}

// The first reset raises the stone tickets from 1 to 3 and leaves the 5 gold tickets alone. The
// tower pass adds 5 tickets to the 4, and the used rift advert is available again.
TEST_F(TimersTest, EachDayBeginsOnlyOnce) {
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

  // Setting the clock back gives nothing: not by an hour after midnight, when summer time ends; not if the clock was
  // unset and is set again; and not by some days.
  game.world->PlayFor(2.1);
  for (const int hours : {-1, 1, -100000, 100000, -72}) {
    game.now += double(hours) * TimeManager::Hour;
    game.world->PlayFor(2.1);
    EXPECT_THAT(tickets(), ElementsAre(5, 3, 9, 2)) << hours;
  }
  // Each day gives its rewards once, however often the clock is set forward and back.
  struct Move {
    int days, towerTickets;
  };
  // The loop above left the clock three days before the first day, here called D. The moves lead
  // to D-2 (14 tickets), D (already rewarded), D+3 (19) and back to D+1, which was skipped before
  // (24). D+3, D and D+1 then give nothing more. D+4, D+6 and the skipped D+5 add 5 each, up to
  // 39, and D+6 gives nothing the second time. A jump over several days counts as one day.
  for (const auto& [days, towerTickets] :
       {Move{1, 14}, {2, 14}, {3, 19}, {-2, 24}, {2, 24}, {-3, 24}, {1, 24}, {3, 29}, {2, 34}, {-1, 39}, {1, 39}}) {
    game.now += double(days) * TimeManager::Day;
    game.world->PlayFor(2.1);
    EXPECT_THAT(tickets(), ElementsAre(5, 3, towerTickets, 2)) << days;
  }
}

// The player lives west of Greenwich, where the new day begins later than in UTC.
TEST_F(TimersTest, DailyResetRunsAtLocalMidnight) {
  UserShopData& shop = Manager::UserShopData;
  constexpr StageType dungeon = StageType::Dungeon_Gold;
  game.LoadComplete();
  // The popup flag is inverted, so that, like the other values, it is higher before use than after
  // it.
  const auto remaining = [&] {
    return std::array{Get(CurrencyType::DungeonTicket_Gold), Manager::GetDungeonAdsCount(dungeon), shop.ResetCount_Ads,
                      shop.ResetCount_Currency, int(!shop.IsOpenDungeonPackagePopup(dungeon))};
  };
  const auto fullAmounts = remaining();
  for (int day = 1; day <= 2; ++day) {
    Manager::UserResourceData.UseCurrency(CurrencyType::DungeonTicket_Gold, 1, "");
    Manager::UseDungeonAdsCount(dungeon);
    // The two kinds of resets, by advert and by currency, have separate counts, and both are used
    // once.
    for (const bool isAdvert : {true, false}) shop.UseResetCount(isAdvert);
    shop.SetOpenDungeonPackagePopup(dungeon);
    const auto usedAmounts = remaining();
    // Jumps to five seconds before local midnight. After two seconds of play nothing may have
    // changed yet, and after five more the new day is two seconds old.
    game.now += TimeManager::GetTimeUntilNextDay(false) - 5;
    game.world->PlayFor(2);
    EXPECT_EQ(remaining(), usedAmounts) << day;
    game.world->PlayFor(5);
    EXPECT_EQ(remaining(), fullAmounts) << day;
  }
}

// When the clock is right again, each following day gives its rewards.
TEST_F(TimersTest, NoDayIsLostAfterTheClockWasFarOff) {
  Set(CurrencyType::InfinityTowerPass01, 1);
  game.LoadComplete();
  // Empties the tower tickets, moves the clock by whole days and plays for one tick. Any tickets
  // afterwards can only come from a new day, which needs the pass that is set above.
  const auto givesTickets = [&](int days) {
    Set(CurrencyType::DungeonTicket_InfinityTower, 0);
    game.now += double(days) * TimeManager::Day;
    game.world->PlayFor(1.1);
    return Get(CurrencyType::DungeonTicket_InfinityTower) > 0;
  };
  struct ClockChange {
    int days, daysPlayed;  // how far the clock is set ahead, and for how many days the player plays then
  };
  // With 60 and 3, the player sees the days 60 to 63 and returns to day 3. Another jump to day 63
  // and back gives nothing. Then the days 4 to 103 follow, and each has to give its reward, even
  // the days 60 to 63, which gave one before.
  for (const auto& [days, daysPlayed] :
       {ClockChange{60, 0}, {60, 3}, {60, 90}, {9, 20}, {365, 1}, {-60, 0}, {-60, 2}}) {
    SCOPED_TRACE(testing::Message() << days << " days for " << daysPlayed);
    EXPECT_EQ(givesTickets(days), days > 0);
    for (int day = 0; day < daysPlayed; ++day) EXPECT_TRUE(givesTickets(1));
    // The result isn't checked here, because the return can lead to a new day or to an old one,
    // depending on the case.
    givesTickets(-days);
    for (int i = 0; i < 2; ++i) {  // sets the clock ahead and back again
      EXPECT_FALSE(givesTickets(days));
      EXPECT_FALSE(givesTickets(-days));
    }
    for (int day = 1; day <= 100; ++day) EXPECT_TRUE(givesTickets(1)) << day;
  }
}

// Older builds saved these timestamps in the local time of the time zone in which the game was last played.
TEST_F(TimersTest, OldLocalTimestampsAreConvertedToUtc) {
  for (const int zone : {-8 * TimeManager::Hour, 0, 9 * TimeManager::Hour})
    for (const int zoneChange : {0, 5 * TimeManager::Hour}) {
      SCOPED_TRACE(testing::Message() << zone << " " << zoneChange);
      game.Stop();
      // A timestamp in the old format is too high by the zone's offset. For a zone of 9 hours it
      // is now + 32400 + 1000, and the conversion has to bring it back to now + 1000.
      const int now = int(game.now), remaining = 1000, local = now + zone + remaining;
      GameFixture::WriteSavedPart(
          "UserRestaurantData",
          fmt::format(R"({{"LastManageTime": {{"Value": {}}}, "LastManageZone": {}}})", local, zone));
      GameFixture::WriteSavedPart(
          "UserTimeData", fmt::format(R"({{"CurrentDay": 100, "EnergyRefillTime": {0}, "RestaurantSpeedUpEndTime": {0},
                      "SpecialRecruitTime": {0}, "HeroStoneChangeTime": {0}, "CrystalJarTime": {0},
                      "ShopRefillTime": {{"Bells": {0}}}}})",
                                      local));
      // The game may start in another zone than the one it was saved in. The conversion has to use
      // the saved LastManageZone, or the result would be wrong by five hours.
      game.zone = zone + zoneChange;
      // The second start loads what the first one saved. The timestamps are in UTC by then and
      // must not be converted again.
      for (const bool isSecondStart : {false, true}) {
        game.Start();
        // The extra parentheses keep the macro from splitting the array at its commas.
        EXPECT_THAT((std::array{Manager::EnergyRefillTime(), Manager::RestaurantSpeedUpEndTime(),
                                Manager::SpecialRecruitTime(), Manager::HeroStoneChangeTime(),
                                Manager::CrystalJarTime(), Manager::GetShopRefillTime("Bells")}),
                    testing::Each(now + remaining))
            << isSecondStart;
        if (!isSecondStart) game.world->PlayFor(0.1), game.Stop();
      }
    }
}

// The clock is set back by an hour, or by years if it was wrong before. Running timers then start again with their full
// time.
TEST_F(TimersTest, TimersContinueWhenTheClockIsSetBack) {
  const std::string package = "Growth";
  game.FillTable<Table_Shop>(R"({"ShopPackageData": [{"ShopID": "Growth", "BuyCount": 1, "Period": 172800}]})");
  const GameConfigManager& config = *GameConfigManager::Instance();
  UserShopData& shop = Manager::UserShopData;
  Manager::SetLevel(config.CrystalJarOpenLevel);
  Set(CurrencyType::EnergyMax, 100);
  game.LoadComplete();
  for (const int setBackSeconds : {TimeManager::Hour, 5 * 365 * TimeManager::Day}) {
    SCOPED_TRACE(setBackSeconds);
    // The timers are started while the clock is ahead. Once it is set back, their end times are
    // too far away by setBackSeconds, unless they are corrected.
    game.now += setBackSeconds;
    Set(CurrencyType::Energy, 10);
    Manager::SetEnergyRefillTime(Now());
    Manager::SetHeroStoneChangeTime(Now() + config.StoneChangeTime);
    shop.SetSpecialRecruitState(true);
    // The second round finds the jar on sale from the first, so it is set back to the same
    // starting state.
    shop.ActiveCrystalJarState = UserShopData::jarIsFilling;
    shop.SetTimeLimitCrystalJar();
    shop.RefillPackageCount(package);
    Manager::SetShopRefillTime(package, Now() + 2 * TimeManager::Day);
    SpeedUpRestaurant();
    EXPECT_TRUE(Timers::IsActiveRoutine(RestaurantSpeedUp));
    game.now -= setBackSeconds;
    game.world->PlayFor(2.1);
    const auto remaining = [](int timestamp) { return double(timestamp - Now()); };
    EXPECT_NEAR(remaining(Manager::HeroStoneChangeTime()), config.StoneChangeTime, 2);
    EXPECT_NEAR(remaining(Manager::SpecialRecruitTime()), config.SpecialRecruit_Time, 2);
    EXPECT_NEAR(remaining(Manager::CrystalJarTime()), config.CrystalJarActiveTime, 2);
    EXPECT_NEAR(remaining(Manager::GetShopRefillTime(package)), 2 * TimeManager::Day, 2);
    EXPECT_NEAR(remaining(Manager::RestaurantSpeedUpEndTime()), config.RestaurantSpeedUpTime, 2);
    EXPECT_TRUE(shop.IsSpecialRecruitState);
    EXPECT_EQ(shop.ActiveCrystalJarState, UserShopData::jarIsOnSale);
    EXPECT_EQ(shop.GetRemainPackageCount(package), 1);
    // Together with the 2.1 seconds before, 122.2 seconds have passed, which is one refill period
    // of 120 seconds and so one point.
    game.world->PlayFor(120.1);
    EXPECT_EQ(Get(CurrencyType::Energy), 11);
  }
}

TEST_F(TimersTest, EndedTimersStayEndedWhenTheClockIsSetBack) {
  game.zone = 9 * TimeManager::Hour;
  game.LoadComplete();
  // After the clock goes back by a day, the old end times would lie in the future again. Both
  // timers must stay off all the same, whether they ended during play or were found to be over at
  // the next start.
  for (const bool isClosed : {false, true}) {  // whether the game is closed while the timers end
    SpeedUpRestaurant();
    EXPECT_TRUE(Manager::UserRestaurantData.IsRestaurantSpeedUp());
    Manager::UserShopData.SetSpecialRecruitState(true);
    if (isClosed) game.Stop();
    game.now += TimeManager::Day;
    if (isClosed) game.Start(), game.LoadComplete();
    game.world->PlayFor(1.1);
    game.now -= TimeManager::Day;
    game.world->PlayFor(1.1);
    EXPECT_FALSE(Manager::UserRestaurantData.IsRestaurantSpeedUp()) << isClosed;
    EXPECT_FALSE(Manager::UserShopData.IsSpecialRecruitState) << isClosed;
  }
}

TEST_F(TimersTest, QueuedOffersAreKeptUntilTheirSaleEnds) {
  game.FillTable<Table_Shop>(R"({"ShopPackageData": [{"ShopID": "Growth", "BuyCount": 1, "Period": 259200}]})");
  game.LoadComplete();
  // The key with the prefix isn't a ShopID of the table, but its entry must still not be treated
  // like that of a package that was removed. The end is three days away, as long as the Period of
  // 259200 seconds.
  const std::string offerKey = std::string(queuedOfferKeyPrefix) + "Growth";
  const int end = Now() + 3 * TimeManager::Day;
  Manager::SetShopRefillTime(offerKey, end);
  game.world->PlayFor(2.1);
  EXPECT_EQ(Manager::GetShopRefillTime(offerKey), end);
}

// The clock was set back during a cooldown, so the package waits for new days. Before the next start, the table gets a
// shorter cooldown or loses the package.
TEST_F(TimersTest, CooldownsInDaysFollowAChangedTable) {
  const auto sell = [this](const std::string& rows) {
    game.FillTable<Table_Shop>(R"({"ShopPackageData": [)" + rows + "]}");
  };
  // The day number counts local days, so the zone's offset is subtracted to get the UTC time of
  // that midnight.
  const auto timeInDays = [this](int days) {  // at local midnight
    return (TimeManager::GetCurrentDay(false) + days) * TimeManager::Day - int(game.zone);
  };
  const std::string longCooldown = R"({"ShopID": "Set", "BuyCount": 1, "Refill": true, "Cooltime": 2592000})",
                    shortCooldown = R"({"ShopID": "Set", "BuyCount": 1, "Refill": true, "Cooltime": 129600})";
  struct Case {
    std::string oldRow, newRow;
    int remaining;  // the expected time until the package can be bought again
  };
  // The short cooldown of 129600 seconds is a day and a half, which ends at the second local
  // midnight from now. The long one of 30 days is cut to the same time when the table gets the
  // short one. Without a row, the wait is one day from now.
  for (const Case& c : {Case{shortCooldown, shortCooldown, timeInDays(2)},
                        {longCooldown, shortCooldown, timeInDays(2)},
                        {longCooldown, "", Now() + TimeManager::Day}}) {
    sell(c.oldRow);
    game.LoadComplete();
    // The cooldown starts while the clock is 40 days ahead, so its end is far too late once the
    // clock is right again.
    game.now += 40 * TimeManager::Day;
    game.world->PlayFor(1.1);
    Manager::StartShopCooldown("Set", Table_Shop::Instance()->GetTableShopPackageData("Set")->Cooltime);
    game.now -= 40 * TimeManager::Day;
    game.world->PlayFor(1.1);
    game.Stop();
    sell(c.newRow);
    game.Start();
    game.LoadComplete();
    // The expected times were calculated once before the loop, and each round plays for about six
    // seconds, so they need some tolerance.
    EXPECT_NEAR(Manager::GetShopRefillTime("Set"), c.remaining, 60) << c.newRow;
    // A cooldown that ends has to remove its entry, which then reads as 0, even for a package that
    // the table no longer has. This also clears the entry for the next case.
    Manager::SetShopRefillTime("Set", Now() + 3);
    game.world->PlayFor(4);
    EXPECT_EQ(Manager::GetShopRefillTime("Set"), 0);
  }
}
