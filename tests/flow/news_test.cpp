// Who comes, or comes back, hears what servers have for him and what he has played elsewhere, however slow they are.
#include "foundation/runtime/popups.h"
#include "foundation/runtime/travel.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "platform/save_cloud.h"
#include "program.h"
#include "tests/net/servers_in_memory.h"

namespace {
struct News : Program {
  News() {
    servers.server.clock = [this] { return now + (world ? world->time.real : 0); };
    Enter();
  }
  ~News() override { world = nullptr; }  // before the servers

  void Enter() {
    Start();
    Store::Get().SetText("AccountLinkType", "guest");  // else he is welcomed first
    ASSERT_TRUE(Arrive(GameStep::OutGame, 20));
  }
  void Play(double seconds) {  // the disk keeps up, and he wants no offers
    for (; seconds > 0; seconds -= 0.1) {
      ClosePopup("UIPopup_PackageRecommend");
      world->Step(0.1);
      Store::Get().FlushAndWait();
    }
  }
  void Send(const char* items, bool isGift) {
    servers.server.database.Query("INSERT INTO mails (title, items, gift, until) VALUES ('Hi', ?, ?, ?)", items, isGift,
                                  int64_t(now + TimeManager::Hour));
  }
  // What he has sent was played on another device.
  void PlayElsewhere() {
    UserDataSaveCloud::Instance()->SaveToServer(0);
    Play(1);
    Store::Get().Remove("UserDataServerMarks");
    servers.server.database.Run("UPDATE players SET device = 'another'");
  }
  static BigInteger Gems() { return Owned().GetRealCurrency(CurrencyType::Gem); }
  bool HasMail() const { return IsShown("Mail/go_Noti"); }
  int CountOf(const char* rows) {
    return std::stoi(servers.server.database.Run("SELECT COUNT(*) FROM " + std::string(rows))[0][0]);
  }

  ServersInMemory servers;
};

TEST_F(News, AreHeededHoweverLateTheyCome) {
  Owned().AddCurrency(CurrencyType::Gem, 1000);
  OpenPopup("UIPopup_Mailbox");
  Play(0.5);
  Tap("go_ClaimAll");  // the game's own first mail
  Play(2);
  for (const float seconds : {5.f, 8.f}) {
    SCOPED_TRACE(seconds);
    const BigInteger before = Gems();
    Send("1 2 30", true), Send("1 2 7100", false);
    servers.server.database.Query("INSERT INTO orders (player, itemNo, amount) VALUES (?, 2, 7)",
                                  NorvaneService::GetUserIndex());
    Close();
    servers.seconds = seconds;
    Enter();
    Play(4 * seconds);
    EXPECT_EQ(Gems() - before, 30 - 7);
    EXPECT_TRUE(HasMail());
    EXPECT_EQ(CountOf("orders WHERE done = ''"), 0);
  }
  now += TimeManager::Hour;
  ASSERT_TRUE(Arrive(GameStep::OutGame, 20));
  EXPECT_FALSE(HasMail());  // it has run out
}

TEST_F(News, OfAnotherDeviceAreHeardAsSoonAsTheNetworkIsThere) {
  const auto isAsked = [this] { return IsPopupOpen("UIPopup_DeviceChange"); };
  PlayElsewhere();
  servers.fault = [](const std::string&) { return ServersInMemory::Trouble; };
  now += TimeManager::Hour;  // the computer sleeps
  ASSERT_TRUE(Arrive(GameStep::OutGame, 20));
  Travel::Get().ToBattle({StageType::Normal, 1, 1});
  ASSERT_TRUE(Arrive(GameStep::InGame));
  servers.fault = {};
  Play(20);
  EXPECT_FALSE(isAsked());
  Travel::Get().ToRestaurant();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  const int playedHere = TimeManager::GetCurrentTime(false) - TimeManager::Hour;
  Play(3);
  EXPECT_TRUE(isAsked());
  EXPECT_NEAR(Session::Current().PlayedUntil, playedHere, 60);  // else it would say that he played here last
}

// Nobody knows yet whether his save gives way, and a gift for one that does would be lost.
TEST_F(News, BringNoGiftsBeforeSavesAreCompared) {
  for (const ServersInMemory::Fault fault : {ServersInMemory::HeardLate, ServersInMemory::Trouble}) {
    SCOPED_TRACE(fault);
    const BigInteger before = Gems();
    PlayElsewhere();
    Send("1 2 30", true);
    Close();
    servers.fault = [fault](const std::string& question) {
      return question == "loadUserData" ? fault : ServersInMemory::None;
    };
    Enter();
    Play(5);
    EXPECT_EQ(Gems(), before);
    servers.fault = {};
    for (const auto& hear : std::exchange(servers.late, {})) hear();
    world->Step(61);
    Input::Get().Tap({1, 1});  // whoever touches the diner after a pause is asked
    Play(3);
    ASSERT_TRUE(IsPopupOpen("UIPopup_DeviceChange"));
    EXPECT_EQ(Gems(), before);
    Tap("UIPopup_DeviceChange/Keep");
    Play(1);
    Tap("UIPopup_GeneralConfirm/Yes");
    Play(10);
    EXPECT_EQ(Gems() - before, 30);
  }
}

TEST_F(News, BringGiftsOnceASilentServerHasComparedSaves) {
  const BigInteger before = Gems();
  Send("1 2 30", true);
  Close();
  bool wasAsked = false;
  servers.fault = [&wasAsked](const std::string& question) {
    return question == "getGameEnv" && !std::exchange(wasAsked, true) ? ServersInMemory::NotHeard
                                                                      : ServersInMemory::None;
  };
  Enter();
  Play(60);
  EXPECT_EQ(Gems() - before, 30);
}

TEST_F(News, AreAskedForByTheFirstTouchAfterAPause) {
  const auto touchAfter = [this](double seconds) {
    world->Step(seconds);
    Input::Get().Tap({1, 1});
    Play(2);
  };
  Send("1 2 7100", false);
  touchAfter(50);
  EXPECT_FALSE(NorvaneServiceInfo::IsExistReceiveRewardMail());
  touchAfter(61);
  EXPECT_TRUE(NorvaneServiceInfo::IsExistReceiveRewardMail());
  PlayElsewhere();
  touchAfter(61);
  EXPECT_TRUE(IsPopupOpen("UIPopup_DeviceChange"));
}

// Pauses of a minute are many: whoever has put a question off, or knows that a server is silent, plays on in peace.
TEST_F(News, DisturbNobodyTwiceAfterPauses) {
  const auto isToldAfterPause = [this](const char* popup) {
    world->Step(61);
    Input::Get().Tap({1, 1});
    Play(3);
    const bool isTold = IsPopupOpen(popup);
    ClosePopup(popup);
    Play(1);
    return isTold;
  };
  UserDataSaveCloud::Instance()->SaveToServer(0);
  Play(1);
  servers.server.database.Run(
      "INSERT INTO players (key, save, came) SELECT 'other', save, came FROM players WHERE save <> ''");
  servers.server.database.Run("UPDATE players SET switchTo = 'other' WHERE key <> 'other'");
  EXPECT_TRUE(isToldAfterPause("UIPopup_GameDataSelect"));
  EXPECT_FALSE(isToldAfterPause("UIPopup_GameDataSelect"));
  servers.server.database.Run("UPDATE players SET switchTo = ''");

  PlayElsewhere();
  servers.fault = [](const std::string& question) {
    return question == "loadUserData" ? ServersInMemory::Trouble : ServersInMemory::None;
  };
  EXPECT_TRUE(isToldAfterPause("UIPopup_GeneralNotify"));
  EXPECT_FALSE(isToldAfterPause("UIPopup_GeneralNotify"));
  servers.fault = {};
  EXPECT_TRUE(isToldAfterPause("UIPopup_DeviceChange"));
}

TEST_F(News, OfTheRiftsWeekComeAMinuteLater) {
  RankDataManager& ranks = *RankDataManager::Instance();
  for (const bool isKnown : {false, true}) {
    servers.fault = [](const std::string&) { return ServersInMemory::Trouble; };
    ranks.RequestRiftGetWeekState(0);
    Play(1);
    EXPECT_EQ(ranks.currentState.IsOpen(), isKnown);
    servers.fault = {};
    world->Step(TimeManager::Minute + 2);
    EXPECT_TRUE(ranks.currentState.IsOpen());
  }
}
}  // namespace
