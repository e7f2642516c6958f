// What a player who leaves will be told, and when.
#include <algorithm>

#include "foundation/runtime/travel.h"
#include "platform/measuring.h"
#include "platform/notification_manager.h"
#include "program.h"
#include "tables/game_config_manager.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::Pair;
using Notices = std::vector<std::pair<std::string, int>>;

namespace {
constexpr int minute = 60, hour = 60 * minute, day = 24 * hour;

struct Away : Program {
  Away() {
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
  }
  ~Away() override { DeviceNotifications::Get() = {}; }

  void SetClock(int secondOfDay) {
    const double today = now + world->time.real;
    now += std::floor(today / day) * day + day + secondOfDay - today;
  }
  // Each with the seconds until it comes. Nothing is left of them when the player is back.
  Notices Planned() {
    world->Pause(true);
    Notices notices;
    for (const ScheduledNotification& notice : Manager().Planned())
      notices.emplace_back(notice.name,
                           int(std::lround(double(notice.time.milliseconds) / 1000 - now - world->time.real)));
    EXPECT_TRUE(std::ranges::is_sorted(notices, {}, &Notices::value_type::second));
    world->Pause(false);
    EXPECT_THAT(Manager().Planned(), IsEmpty());
    return notices;
  }
  static NotificationManager& Manager() { return *NotificationManager::Instance(); }
};

TEST_F(Away, IsToldWhenItIsWorthComingBack) {
  using enum CurrencyType;
  const auto time = [] { return TimeManager::GetCurrentTime(true); };
  SetClock(8 * hour);
  GameConfigManager::Instance()->EnergyRefillTime = 300;
  UserDataManager::SetEnergyRefillTime(time() - 100);
  Owned().ResetCurrency(Energy);
  Owned().AddCurrency(Energy, Owned().GetRealCurrency(EnergyMax) - 3);
  EXPECT_THAT(Planned(), Contains(Pair("EnergyRefill_0", 800)));
  Owned().AddCurrency(Energy, 3);
  EXPECT_THAT(Planned(), Not(Contains(Pair("EnergyRefill_0", testing::_))));

  // Stones, if their switches are on and it isn't their turn.
  for (int chapter = 1; chapter <= 3; ++chapter)
    for (int stage = 1; stage <= 10; ++stage) UserDataManager::AddClearStage(chapter, stage);
  UserDataManager::SetLevel(30);
  Owned().CurrentStoneType = HeroStone_Water;
  UserDataManager::SetHeroStoneChangeTime(time() + 10 * minute);
  for (const AttributeType type : {AttributeType::Normal, AttributeType::Water})
    UserDataManager::UserOptionData.SetAttributeNoti(type, true);
  Notices stones = Planned();
  std::erase_if(stones, [](const auto& notice) { return !notice.first.starts_with("DungeonStoneChange"); });
  EXPECT_THAT(stones, ElementsAre(Pair("DungeonStoneChange_30", 10 * minute + 2 * hour)));

  // Free energy at noon, for three days; the guests miss him later.
  for (const auto& [left, first] :
       {std::pair(11 * hour + 40 * minute, 20 * minute), {11 * hour + 55 * minute, day + 5 * minute}}) {
    SetClock(left);
    Notices mails = Planned();
    std::erase_if(mails, [](const auto& notice) { return notice.first != "EnergyMail_0"; });
    EXPECT_THAT(mails, ElementsAre(Pair("EnergyMail_0", first), Pair("EnergyMail_0", first + day),
                                   Pair("EnergyMail_0", first + 2 * day)));
  }
  SetClock(18 * hour);
  EXPECT_THAT(Planned(), Contains(Pair("None_1", 2 * day + 30 * minute)));
}

TEST_F(Away, IsToldNothingAgainstHisWill) {
  UserOptionData& options = UserDataManager::UserOptionData;
  EXPECT_THAT(Planned(), Not(IsEmpty()));
  world->Pause(true);
  options.SetNoti(false);
  EXPECT_THAT(Manager().Planned(), IsEmpty());
  world->Pause(false);
  EXPECT_THAT(Planned(), IsEmpty());
  options.SetNoti(true);

  DeviceNotifications::Get().isAllowed = [] { return false; };  // he forbids them in the device's settings
  Leave(1);
  EXPECT_FALSE(options.NotiPermission);
  EXPECT_THAT(Planned(), IsEmpty());
  options.Save(false);
  Close();
  DeviceNotifications::Get().isAllowed = {};  // and allows them again before the next start
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_THAT(Planned(), Not(IsEmpty()));

  Travel::Get().Reload();
  world->Step(0.5);
  EXPECT_THAT(Planned(), IsEmpty());  // his data isn't there yet
}

TEST_F(Away, ComesBackByANotice) {
  Close();
  std::vector<std::string> heard;
  AnalyticsService::events.send = [&](const AnalyticsEvent& event) { heard.push_back(event.Text()); };
  DeviceNotifications::Get().openedBy = "EnergyRefill_0";
  Start();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  AnalyticsService::events = {};
  EXPECT_THAT(heard, Contains("design AppOpenNoti:EnergyRefill_0"));
}
}  // namespace
