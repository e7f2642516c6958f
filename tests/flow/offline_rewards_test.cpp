// Rewards for the time in which the player is away, however he has left the game.
#include <algorithm>

#include "foundation/runtime/scene_changer.h"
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

struct OfflineRewards : ProgramTest {
  // The restaurant has one fire pit, and enough ingredients.
  OfflineRewards() {
    Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
    UserRestaurantData& restaurantData = UserDataManager::UserRestaurantData;
    restaurantData.OpenFacilityDictionary.clear();
    restaurantData.AddOpenFacilityList(FacilityType::FirePit, 1, 1);
    restaurantData.AddOpenFacilityList(FacilityType::Table, 1, 1);
    for (const auto& [type, amount] : {std::pair(Food_1001, 1), {Ingd_1001, 1000000}, {EnergyMax, 5000}})
      ResourceData().AddCurrency(type, amount);
    CloseProgram();
    Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  }
  void KillProgram() {
    clockOffset += world->time.real;
    world = nullptr;
    KeyValueStore::Get().Close();
  }
  // Minimizes the game until the given time of the next day.
  void LeaveUntil(int secondOfDay) {
    const double today = clockOffset + world->time.real;
    MinimizeFor(std::floor(today / day) * day + day + secondOfDay - today);
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  }
  static int GetAmount(CurrencyType type) { return ResourceData().GetCurrency(type).ToInt(); }
  static const TableDailyQuestData& GetQuestToSellDishes() {
    return *std::ranges::find(Table_Quest::Instance()->DailyQuest, UserEventType::SellDish,
                              &TableDailyQuestData::QuestType);
  }
};

TEST_F(OfflineRewards, AreTheSameHoweverThePlayerHasLeft) {
  const std::pair<const char*, std::function<void(double)>> absences[] = {
      {"closed", [&](double seconds) { CloseProgram(), clockOffset += seconds, Start(); }},
      {"killed", [&](double seconds) { KillProgram(), clockOffset += seconds, Start(); }},
      {"minimized", [&](double seconds) { MinimizeFor(seconds); }},
      {"minimized and killed",
       [&](double seconds) { world->NotifyPaused(true), KillProgram(), clockOffset += seconds, Start(); }},
      {"asleep", [&](double seconds) { clockOffset += seconds; }},
      {"asleep and closed", [&](double seconds) { clockOffset += seconds, CloseProgram(), Start(); }},
  };
  for (const double seconds : {8. * hour, 540.})
    for (const bool isInBattle : {false, true})
      for (const auto& [name, leave] : absences) {
        SCOPED_TRACE(fmt::format("{} {} for {} s", name, isInBattle ? "in a battle" : "in the restaurant", seconds));
        LeaveUntil(day - 200);  // the sales of the night count for the quests of the new day
        if (isInBattle) SceneChanger::Get().ChangeToBattle({StageType::Normal, 1, 1});
        EXPECT_TRUE(RunUntilLoaded(isInBattle ? GameStep::InGame : GameStep::OutGame));
        UserShopData& shop = UserDataManager::UserShopData;
        shop.SetSpecialRecruitState(true);
        UserDataManager::SetSpecialRecruitTime(TimeManager::GetCurrentTime(true) + 500);
        UserDataManager::SetEnergyRefillTime(TimeManager::GetCurrentTime(true));
        for (const CurrencyType type : {Energy, DungeonTicket_Gold}) ResourceData().ResetCurrency(type);
        UserAttendanceData& attendance = UserDataManager::UserAttendanceData;
        attendance.AttendanceDay = 1;
        attendance.Save(false);
        const int previousIngredients = GetAmount(Ingd_1001),
                  previousMails = int(UserDataManager::UserMailData.LocalRewardInfoList.size());
        world->PlayFor(12);  // until everything is saved
        leave(seconds);
        world->PlayFor(0.1);
        if (Session::Current().GameStep == GameStep::InGame) SceneChanger::Get().ChangeToRestaurant();
        EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
        world->PlayFor(1.1);

        const int soldDishes = previousIngredients - GetAmount(Ingd_1001);
        EXPECT_NEAR(soldDishes, seconds / GameConfigManager::Instance()->OfflineSecondsPerDish, 3);
        EXPECT_GE(OutGameStage::Instance()->OfflineSales, soldDishes - 3);  // a cook tells the player this number
        const TableDailyQuestData& quest = GetQuestToSellDishes();
        EXPECT_GE(UserDataManager::UserDailyQuestData.GetDailyQuestProgress(quest.QuestID),
                  std::min(soldDishes, quest.Goal.ToInt()) - 3);
        EXPECT_NEAR(GetAmount(Energy), seconds / GameConfigManager::Instance()->EnergyRefillTime, 1);
        EXPECT_EQ(GetAmount(DungeonTicket_Gold), GameConfigManager::Instance()->DungeonTicketRefillMaxCount);
        EXPECT_EQ(attendance.AttendanceDay, 2);
        EXPECT_EQ(UserDataManager::UserMailData.LocalRewardInfoList.size(), previousMails);
        EXPECT_FALSE(shop.IsSpecialRecruitState);
      }
}

TEST_F(OfflineRewards, DontChangeWithTheTimeZone) {
  const double offlineSeconds = 8 * hour;
  for (const double zoneChange : {-9. * hour, 9. * hour}) {
    const int previousIngredients = GetAmount(Ingd_1001);
    CloseProgram(), clockOffset += offlineSeconds, zone += zoneChange, Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
    EXPECT_NEAR(previousIngredients - GetAmount(Ingd_1001),
                offlineSeconds / GameConfigManager::Instance()->OfflineSecondsPerDish, 3)
        << zoneChange;
  }
}

TEST_F(OfflineRewards, OfADayCantBeReceivedTwiceByAJourney) {
  UserShopData& shop = UserDataManager::UserShopData;
  LeaveUntil(12 * hour);
  shop.SetSpecialRecruitState(true);
  ResourceData().RemoveCurrency(Energy, GetAmount(Energy));
  const int previousEnergy = GetAmount(Energy), recruitTime = UserDataManager::SpecialRecruitTime();
  struct Flight {
    int hours;
    const char* remainingTime;  // until the end of the day
  };
  for (const auto& [hours, remainingTime] : {Flight{9, "02:59"}, {-18, "20:59"}, {14, "06:59"}}) {
    SCOPED_TRACE(hours);
    CloseProgram(), zone += hours * hour, Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
    world->PlayFor(1.1);
    EXPECT_LE(GetAmount(Energy), previousEnergy + 1);
    EXPECT_TRUE(shop.IsSpecialRecruitState);
    EXPECT_EQ(UserDataManager::SpecialRecruitTime(), recruitTime);
    UIPopup_QuestList& questList = *UIPopup_QuestList::Open();
    world->PlayFor(0.5);
    EXPECT_THAT(questList.Owner().Find("txt_ResetTime")->GetAllInTree<Label>().front()->text,
                testing::StartsWith(remainingTime));
    questList.Close();
  }
  const int refillTime = GameConfigManager::Instance()->EnergyRefillTime;
  CloseProgram(), clockOffset += 10 * refillTime, Start();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_NEAR(GetAmount(Energy), previousEnergy + 10, 1);
}

TEST_F(OfflineRewards, OfTheNextDayAreNotLostAfterAWrongClock) {
  using Data = UserDataManager;
  for (const double error : {5. * hour, 60. * day, 365. * day}) {
    SCOPED_TRACE(error);
    LeaveUntil(12 * hour);
    for (const double seconds : {error, -error}) {
      CloseProgram(), clockOffset += seconds, Start();
      EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
      world->PlayFor(1);
    }
    UIPopup_QuestList& questList = *UIPopup_QuestList::Open();
    world->PlayFor(0.5);
    EXPECT_THAT(questList.Owner().Find("txt_ResetTime")->GetAllInTree<Label>().front()->text,
                testing::StartsWith("11:59"));
    questList.Close();

    ResourceData().ResetCurrency(DungeonTicket_Gold);
    Data::UserAttendanceData.AttendanceDay = 1;
    Data::UserAttendanceData.Save(false);
    EXPECT_TRUE(Data::UserShopData.SoldOutDailyShopItem(1));
    LeaveUntil(12 * hour);
    EXPECT_EQ(GetAmount(DungeonTicket_Gold), GameConfigManager::Instance()->DungeonTicketRefillMaxCount);
    EXPECT_EQ(Data::UserAttendanceData.AttendanceDay, 2);
    EXPECT_FALSE(Data::UserShopData.GetDailyShopInfo(1)->SoldOut);
    EXPECT_EQ(Data::UserDailyQuestData.Day, TimeManager::GetCurrentDay(false));
  }
}
}  // namespace
