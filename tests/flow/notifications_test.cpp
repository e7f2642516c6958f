// The notifications that are scheduled when the player leaves the game.
#include <algorithm>

#include "foundation/runtime/scene_changer.h"
#include "platform/analytics_service.h"
#include "platform/notification_manager.h"
#include "program.h"
#include "tables/game_config_manager.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::Pair;
using TimedNames = std::vector<std::pair<std::string, int>>;

namespace {
constexpr int minute = 60, hour = 60 * minute, day = 24 * hour;

struct Notifications : ProgramTest {
  Notifications() {
    Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  }
  ~Notifications() override { DeviceNotifications::Get() = {}; }

  void SetClock(int secondOfDay) {
    const double today = clockOffset + world->time.real;
    clockOffset += std::floor(today / day) * day + day + secondOfDay - today;
  }
  // Minimizes the game. Returns the names of the scheduled notifications, each with the seconds until it is shown.
  TimedNames GetScheduled() {
    world->NotifyPaused(true);
    TimedNames scheduled;
    for (const ScheduledNotification& notification : Manager().GetScheduled())
      scheduled.emplace_back(notification.name, int(std::lround(double(notification.time.milliseconds) / 1000 -
                                                                clockOffset - world->time.real)));
    EXPECT_TRUE(std::ranges::is_sorted(scheduled, {}, &TimedNames::value_type::second));
    world->NotifyPaused(false);
    EXPECT_THAT(Manager().GetScheduled(), IsEmpty());
    return scheduled;
  }
  static NotificationManager& Manager() { return *NotificationManager::Instance(); }
};

TEST_F(Notifications, AreScheduledForEnergyStonesAndMails) {
  using enum CurrencyType;
  const auto getTime = [] { return TimeManager::GetCurrentTime(true); };
  SetClock(8 * hour);
  GameConfigManager::Instance()->EnergyRefillTime = 300;
  UserDataManager::SetEnergyRefillTime(getTime() - 100);
  ResourceData().ResetCurrency(Energy);
  ResourceData().AddCurrency(Energy, ResourceData().GetRealCurrency(EnergyMax) - 3);
  EXPECT_THAT(GetScheduled(), Contains(Pair("EnergyRefill_0", 800)));
  ResourceData().AddCurrency(Energy, 3);
  EXPECT_THAT(GetScheduled(), Not(Contains(Pair("EnergyRefill_0", testing::_))));

  // Notifications about the stone dungeon are shown for the elements that the player has selected, except the current
  // one.
  for (int chapter = 1; chapter <= 3; ++chapter)
    for (int stage = 1; stage <= 10; ++stage) UserDataManager::AddClearStage(chapter, stage);
  UserDataManager::SetLevel(30);
  ResourceData().CurrentStoneType = HeroStone_Water;
  UserDataManager::SetHeroStoneChangeTime(getTime() + 10 * minute);
  for (const AttributeType type : {AttributeType::Normal, AttributeType::Water})
    UserDataManager::UserOptionData.SetAttributeNoti(type, true);
  TimedNames stones = GetScheduled();
  std::erase_if(stones, [](const auto& notification) { return !notification.first.starts_with("DungeonStoneChange"); });
  EXPECT_THAT(stones, ElementsAre(Pair("DungeonStoneChange_30",
                                       10 * minute + 2 * GameConfigManager::Instance()->StoneChangeTime)));

  // The first mail with energy arrives at noon. It is announced on three days. Two days later, the game reminds the
  // player to come back.
  GameConfigManager::Instance()->DailyEnergyMailRewards.front().Time = 12 * hour;
  for (const auto& [leaveTime, firstDelay] :
       {std::pair(11 * hour + 40 * minute, 20 * minute), {11 * hour + 55 * minute, day + 5 * minute}}) {
    SetClock(leaveTime);
    TimedNames mails = GetScheduled();
    std::erase_if(mails, [](const auto& notification) { return notification.first != "EnergyMail_0"; });
    EXPECT_THAT(mails, ElementsAre(Pair("EnergyMail_0", firstDelay), Pair("EnergyMail_0", firstDelay + day),
                                   Pair("EnergyMail_0", firstDelay + 2 * day)));
  }
  SetClock(18 * hour);
  EXPECT_THAT(GetScheduled(), Contains(Pair("None_1", 2 * day + 30 * minute)));
}

TEST_F(Notifications, AreNotScheduledWithoutPermission) {
  UserOptionData& options = UserDataManager::UserOptionData;
  EXPECT_THAT(GetScheduled(), Not(IsEmpty()));
  world->NotifyPaused(true);
  options.SetNoti(false);
  EXPECT_THAT(Manager().GetScheduled(), IsEmpty());
  world->NotifyPaused(false);
  EXPECT_THAT(GetScheduled(), IsEmpty());
  options.SetNoti(true);

  // The player forbids notifications in the device's settings.
  DeviceNotifications::Get().isAllowed = [] { return false; };
  MinimizeFor(1);
  EXPECT_FALSE(options.NotiPermission);
  EXPECT_THAT(GetScheduled(), IsEmpty());
  options.Save(false);
  CloseProgram();
  DeviceNotifications::Get().isAllowed = {};  // the player allows them again before the next start
  Start();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_THAT(GetScheduled(), Not(IsEmpty()));

  SceneChanger::Get().ReloadGame();
  world->PlayFor(0.5);
  EXPECT_THAT(GetScheduled(), IsEmpty());  // the player's data isn't loaded yet
}

TEST_F(Notifications, AreLoggedIfThePlayerOpensTheGameByOne) {
  CloseProgram();
  std::vector<std::string> sentEvents;
  AnalyticsService::gameEvents.send = [&](const AnalyticsEvent& event) { sentEvents.push_back(event.Text()); };
  DeviceNotifications::Get().openedBy = "EnergyRefill_0";
  Start();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  AnalyticsService::gameEvents = {};
  EXPECT_THAT(sentEvents, Contains("design AppOpenNoti:EnergyRefill_0"));
}
}  // namespace
