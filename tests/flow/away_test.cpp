// What a player has earned while he was away reaches him, however he went.
#include "foundation/runtime/travel.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/shop_data.h"
#include "program.h"
#include "restaurant/out_game_stage.h"
#include "tables/game_config_manager.h"
#include "tables/progress.h"
#include "ui/screens/goals/quest_list.h"

namespace {
constexpr int day = TimeManager::Day, hour = TimeManager::Hour;
using enum CurrencyType;

struct TimeAway : Program {
  // One fire burns, and there is more than enough to cook.
  TimeAway() {
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
    UserRestaurantData& diner = UserDataManager::UserRestaurantData;
    diner.OpenFacilityDictionary.clear();
    diner.AddOpenFacilityList(FacilityType::FirePit, 1, 1);
    diner.AddOpenFacilityList(FacilityType::Table, 1, 1);
    for (const auto& [type, amount] : {std::pair(Food_1001, 1), {Ingd_1001, 1000000}, {EnergyMax, 5000}})
      Owned().AddCurrency(type, amount);
    GameConfigManager::Instance()->EnergyRefillTime = 120;
    Close();
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
  }
  void Kill() {
    now += world->time.real;
    world = nullptr;
    Store::Get().Close();
  }
  // Makes it this time of the next day.
  void SetClock(int secondOfDay) {
    const double today = now + world->time.real;
    Leave(std::floor(today / day) * day + day + secondOfDay - today);
    EXPECT_TRUE(Arrive(GameStep::OutGame));
  }
  static int Amount(CurrencyType type) { return Owned().GetCurrency(type).ToInt(); }
  static int SoldToday() {
    for (const TableDailyQuestData& row : Table_Quest::Instance()->DailyQuest)
      if (row.QuestType == UserEventType::SellDish)
        return UserDataManager::UserDailyQuestData.GetDailyQuestProgress(row.QuestID).ToInt();
    return -1;
  }
};

TEST_F(TimeAway, PaysTheSameHoweverThePlayerLeft) {
  const std::pair<const char*, std::function<void(double)>> ways[] = {
      {"closed", [&](double seconds) { Close(), now += seconds, Start(); }},
      {"killed", [&](double seconds) { Kill(), now += seconds, Start(); }},
      {"minimised", [&](double seconds) { Leave(seconds); }},
      {"minimised and killed", [&](double seconds) { world->Pause(true), Kill(), now += seconds, Start(); }},
      {"asleep", [&](double seconds) { now += seconds; }},
      {"asleep and closed", [&](double seconds) { now += seconds, Close(), Start(); }},
  };
  for (const double seconds : {8. * hour, 540.})
    for (const bool inBattle : {false, true})
      for (const auto& [name, leave] : ways) {
        SCOPED_TRACE(fmt::format("{} {} for {} s", name, inBattle ? "in a battle" : "in the diner", seconds));
        SetClock(day - 200);  // the night's sales belong to the new day
        if (inBattle) Travel::Get().ToBattle({StageType::Normal, 1, 1});
        EXPECT_TRUE(Arrive(inBattle ? GameStep::InGame : GameStep::OutGame));
        UserShopData& shop = UserDataManager::UserShopData;
        shop.SetSpecialRecruitState(true);
        UserDataManager::SetSpecialRecruitTime(TimeManager::GetCurrentTime(true) + 500);
        UserDataManager::SetEnergyRefillTime(TimeManager::GetCurrentTime(true));
        for (const CurrencyType type : {Energy, DungeonTicket_Gold}) Owned().ResetCurrency(type);
        UserAttendanceData& attendance = UserDataManager::UserAttendanceData;
        attendance.AttendanceDay = 1;
        attendance.Save(false);
        const int stock = Amount(Ingd_1001), mails = int(UserDataManager::UserMailData.LocalRewardInfoList.size());
        world->Step(12);  // until all is saved
        leave(seconds);
        world->Step(0.1);
        if (Session::Current().GameStep == GameStep::InGame) Travel::Get().ToRestaurant();
        EXPECT_TRUE(Arrive(GameStep::OutGame));
        world->Step(1.1);

        const int sold = stock - Amount(Ingd_1001);
        EXPECT_NEAR(sold, seconds / GameConfigManager::Instance()->OfflineSecondsPerDish, 3);
        EXPECT_GE(OutGameStage::Instance()->OfflineSales, sold - 3);  // a cook tells him
        EXPECT_GE(SoldToday(), std::min(sold, 50) - 3);
        EXPECT_NEAR(Amount(Energy), seconds / 120, 1);
        EXPECT_EQ(Amount(DungeonTicket_Gold), GameConfigManager::Instance()->DungeonTicketRefillMaxCount);
        EXPECT_EQ(attendance.AttendanceDay, 2);
        EXPECT_EQ(UserDataManager::UserMailData.LocalRewardInfoList.size(), mails);
        EXPECT_FALSE(shop.IsSpecialRecruitState);
      }
}

TEST_F(TimeAway, AJourneyChangesNoSales) {
  const double away = 8 * hour;
  for (const double flight : {-9. * hour, 9. * hour}) {
    const int stock = Amount(Ingd_1001);
    Close(), now += away, zone += flight, Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
    EXPECT_NEAR(stock - Amount(Ingd_1001), away / GameConfigManager::Instance()->OfflineSecondsPerDish, 3) << flight;
  }
}

TEST_F(TimeAway, AJourneyBringsNothingButAnotherMidnight) {
  UserShopData& shop = UserDataManager::UserShopData;
  SetClock(12 * hour);
  shop.SetSpecialRecruitState(true);
  Owned().RemoveCurrency(Energy, Amount(Energy));
  const int energy = Amount(Energy), end = UserDataManager::SpecialRecruitTime();
  struct Flight {
    int hours;
    const char* left;  // of the day
  };
  for (const auto& [hours, left] : {Flight{9, "02:59"}, {-18, "20:59"}, {14, "06:59"}}) {
    SCOPED_TRACE(hours);
    Close(), zone += hours * hour, Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
    world->Step(1.1);
    EXPECT_LE(Amount(Energy), energy + 1);
    EXPECT_TRUE(shop.IsSpecialRecruitState);
    EXPECT_EQ(UserDataManager::SpecialRecruitTime(), end);
    UIPopup_QuestList& quests = *UIPopup_QuestList::Open();
    world->Step(0.5);
    EXPECT_THAT(quests.Owner().Find("txt_ResetTime")->All<Label>().front()->text, testing::StartsWith(left));
    quests.Close();
  }
  Close(), now += 1200, Start();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_NEAR(Amount(Energy), energy + 10, 1);
}

TEST_F(TimeAway, AWrongClockCostsNoDay) {
  using Data = UserDataManager;
  for (const double trip : {5. * hour, 60. * day, 365. * day}) {
    SCOPED_TRACE(trip);
    SetClock(12 * hour);
    for (const double seconds : {trip, -trip}) {
      Close(), now += seconds, Start();
      EXPECT_TRUE(Arrive(GameStep::OutGame));
      world->Step(1);
    }
    UIPopup_QuestList& quests = *UIPopup_QuestList::Open();
    world->Step(0.5);
    EXPECT_THAT(quests.Owner().Find("txt_ResetTime")->All<Label>().front()->text, testing::StartsWith("11:59"));
    quests.Close();

    Owned().ResetCurrency(DungeonTicket_Gold);
    Data::UserAttendanceData.AttendanceDay = 1;
    Data::UserAttendanceData.Save(false);
    EXPECT_TRUE(Data::UserShopData.SoldOutDailyShopItem(1));
    SetClock(12 * hour);
    EXPECT_EQ(Amount(DungeonTicket_Gold), GameConfigManager::Instance()->DungeonTicketRefillMaxCount);
    EXPECT_EQ(Data::UserAttendanceData.AttendanceDay, 2);
    EXPECT_FALSE(Data::UserShopData.GetDailyShopInfo(1)->SoldOut);
    EXPECT_EQ(Data::UserDailyQuestData.Day, TimeManager::GetCurrentDay(false));
  }
}
}  // namespace
