// Mails, rewards and newer saves of the servers reach the player at the start and after an absence, however slowly the
// servers respond.
#include "engine/files/cipher.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/scene_changer.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "platform/login_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "program.h"
#include "tests/net/servers_in_memory.h"

namespace {
struct ServerUpdates : ProgramTest {
  ServerUpdates() { StartGame(); }
  ~ServerUpdates() override { world = nullptr; }  // before `servers`, because the world still uses them

  void StartGame() {
    Start();
    KeyValueStore::Get().SetText("AccountLinkType", "guest");  // otherwise the login popup opens
    ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame, 20));
  }
  void RunFor(double seconds) {  // writes the save after each frame, and closes offers
    for (; seconds > 0; seconds -= 0.1) {
      ClosePopup("UIPopup_PackageRecommend");
      world->PlayFor(0.1);
      KeyValueStore::Get().FlushAndWait();
    }
  }
  void SendMail(const char* items, bool isReward) {
    servers.server.database.Query("INSERT INTO mails (title, items, gift, until) VALUES ('Hi', ?, ?, ?)", items,
                                  isReward, int64_t(clockOffset + TimeManager::Hour));
  }
  // Uploads the save, and pretends that another device has done it.
  void PretendOtherDeviceHasPlayed() {
    UserDataSaveCloud::Instance()->SaveToServer(UploadPurpose::OtherDevices);
    RunFor(1);
    KeyValueStore::Get().Remove("UserDataServerMarks");
    servers.server.database.Run("UPDATE players SET device = 'another'");
  }
  void TouchAfter(double seconds) {
    world->PlayFor(seconds);
    Input::Get().Tap({1, 1});
    RunFor(2);
  }
  static BigInteger GetGems() { return ResourceData().GetRealCurrency(CurrencyType::Gem); }
  bool HasMail() const { return IsShown("Mail/go_Noti"); }
  int CountRows(const char* table) {
    return std::stoi(servers.server.database.Run("SELECT COUNT(*) FROM " + std::string(table))[0][0]);
  }

  ServersInMemory servers;
};

TEST_F(ServerUpdates, AreAppliedEvenIfTheResponsesAreSlow) {
  ResourceData().AddCurrency(CurrencyType::Gem, 1000);
  OpenPopup("UIPopup_Mailbox");
  RunFor(0.5);
  Tap("go_ClaimAll");  // claims the first mail, which the game itself creates
  RunFor(2);
  servers.server.database.Run("INSERT INTO switches VALUES ('BigQLog', 100)");
  int loginLogs = 0;
  for (const float seconds : {5.f, 8.f}) {
    SCOPED_TRACE(seconds);
    const BigInteger previousGems = GetGems();
    SendMail("1 2 30", true), SendMail("1 2 7100", false);
    servers.server.database.Query("INSERT INTO orders (player, itemNo, amount) VALUES (?, 2, 7)",
                                  NorvaneService::GetUserIndex());
    CloseProgram();
    servers.responseSeconds = seconds;
    StartGame();
    RunFor(8 * seconds);
    EXPECT_EQ(GetGems() - previousGems, 30 - 7);
    EXPECT_TRUE(HasMail());
    EXPECT_EQ(CountRows("orders WHERE done = ''"), 0);
    EXPECT_EQ(CountRows("Log_LoginInfo"), ++loginLogs);
  }
  clockOffset += TimeManager::Hour;
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame, 20));
  EXPECT_FALSE(HasMail());  // the mail has expired
}

TEST_F(ServerUpdates, OfAnotherDeviceAreOfferedWhenTheServerRespondsAgain) {
  const auto isSaveOffered = [this] { return IsPopupOpen("UIPopup_DeviceChange"); };
  PretendOtherDeviceHasPlayed();
  servers.getFault = [](const std::string&) { return ServersInMemory::ServerError; };
  clockOffset += TimeManager::Hour;  // the computer sleeps
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame, 20));
  SceneChanger::Get().ChangeToBattle({StageType::Normal, 1, 1});
  ASSERT_TRUE(RunUntilLoaded(GameStep::InGame));
  servers.getFault = {};
  RunFor(20);
  EXPECT_FALSE(isSaveOffered());
  SceneChanger::Get().ChangeToRestaurant();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  const int playedHere = TimeManager::GetCurrentTime(false) - TimeManager::Hour;
  RunFor(3);
  EXPECT_TRUE(isSaveOffered());
  // The popup must not say that this device was played last.
  EXPECT_NEAR(Session::Current().AbsenceStartTime, playedHere, 60);
}

// The player starts a battle before the server's response arrives.
TEST_F(ServerUpdates, OfAnotherDeviceAreOfferedAfterTheBattle) {
  const auto isSaveOffered = [] { return IsPopupOpen("UIPopup_DeviceChange"); };
  PretendOtherDeviceHasPlayed();
  servers.getFault = [](const std::string& endpoint) {
    return endpoint == "loadUserData" ? ServersInMemory::RequestDelayed : ServersInMemory::None;
  };
  TouchAfter(61);
  SceneChanger::Get().ChangeToBattle({StageType::Normal, 1, 1});
  ASSERT_TRUE(RunUntilLoaded(GameStep::InGame));
  servers.getFault = {};
  ASSERT_EQ(servers.delayedCalls.size(), 1);
  servers.delayedCalls[0]();
  RunFor(5);
  EXPECT_FALSE(isSaveOffered());
  SceneChanger::Get().ChangeToRestaurant();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  RunFor(1);
  EXPECT_TRUE(isSaveOffered());
}

// Until the saves are compared, this save may still be replaced, and a reward that it gets would be lost.
TEST_F(ServerUpdates, GrantNoRewardsBeforeTheSavesAreCompared) {
  for (const ServersInMemory::Fault fault : {ServersInMemory::RequestDelayed, ServersInMemory::ServerError}) {
    SCOPED_TRACE(fault);
    const BigInteger previousGems = GetGems();
    PretendOtherDeviceHasPlayed();
    SendMail("1 2 30", true);
    CloseProgram();
    servers.getFault = [fault](const std::string& endpoint) {
      return endpoint == "loadUserData" ? fault : ServersInMemory::None;
    };
    StartGame();
    RunFor(5);
    EXPECT_EQ(GetGems(), previousGems);
    servers.getFault = {};
    for (const auto& sendLateRequest : std::exchange(servers.delayedCalls, {})) sendLateRequest();
    world->PlayFor(61);
    Input::Get().Tap({1, 1});  // the first touch after a minute repeats the requests
    RunFor(3);
    ASSERT_TRUE(IsPopupOpen("UIPopup_DeviceChange"));
    EXPECT_EQ(GetGems(), previousGems);
    Tap("UIPopup_DeviceChange/keepLocalButton");
    RunFor(1);
    Tap("UIPopup_GeneralConfirm/Yes");
    RunFor(10);
    EXPECT_EQ(GetGems() - previousGems, 30);
  }
}

// The account may be linked to another player, or the support may have switched the player to another one. Until the
// server responds, this save may still be replaced.
TEST_F(ServerUpdates, GrantNoRewardsBeforeTheAccountIsChecked) {
  UserDataSaveCloud::Instance()->SaveToServer(UploadPurpose::OtherDevices);
  RunFor(1);
  const BigInteger previousGems = GetGems();
  const std::string player = NorvaneService::GetUserIndex(), otherPlayer = NorvaneService::GenUserKey();
  servers.server.database.Query(
      "INSERT INTO players (key, save, came) SELECT ?, save, came FROM players WHERE save <> ''", otherPlayer);
  for (const char* failingEndpoint : {"loadUserData", "connectPlatformUser"}) {
    SCOPED_TRACE(failingEndpoint);
    const bool isSwitchCommand = failingEndpoint == std::string("loadUserData");
    servers.server.database.Query("UPDATE players SET switchTo = ? WHERE key = ?", isSwitchCommand ? otherPlayer : "",
                                  player);
    KeyValueStore::Get().SetInt("AccountLink", !isSwitchCommand);
    KeyValueStore::Get().SetText("AccountLinkType", isSwitchCommand ? "guest" : "googleplayg");
    KeyValueStore::Get().Remove("UserDataServerMarks");
    if (!isSwitchCommand)
      servers.server.database.Query(
          "INSERT OR REPLACE INTO accounts (type, id, player) VALUES ('googleplayg', ?, ?)",
          *NorvaneService::GetEncryptedAccountId(GetSha256Hex(SignInService::Get(LoginType::platform).account.id)),
          otherPlayer);
    SendMail("1 2 30", true);
    CloseProgram();
    servers.getFault = [failingEndpoint, hasFailed = false](const std::string& endpoint) mutable {
      return endpoint == failingEndpoint && !std::exchange(hasFailed, true) ? ServersInMemory::ServerError
                                                                            : ServersInMemory::None;
    };
    Start();
    ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame, 20));
    RunFor(20);
    EXPECT_TRUE(IsPopupOpen("UIPopup_GameDataSelect"));
    EXPECT_EQ(GetGems(), previousGems);
  }
}

// The support can correct or delete mails.
TEST_F(ServerUpdates, ReplaceTheMailsAfterTheSavesAreCompared) {
  const auto getMailAmounts = [] {
    std::vector<int> amounts;
    for (const MailRewardInfoData& mail : NorvaneServiceInfo::GetUnclaimedMails())
      amounts.push_back(mail.RewardList[0].RewardAmount);
    return amounts;
  };
  SendMail("1 2 7100", false), SendMail("1 2 10", false);
  TouchAfter(61);
  EXPECT_THAT(getMailAmounts(), testing::ElementsAre(7100, 10));
  servers.server.database.Run(
      "UPDATE mails SET items = '1 2 71' WHERE items = '1 2 7100'; DELETE FROM mails WHERE items = '1 2 10'");
  SendMail("1 2 20", false);
  servers.getFault = [](const std::string& endpoint) {
    return endpoint == "getGameEnv" ? ServersInMemory::ServerError : ServersInMemory::None;
  };
  TouchAfter(61);
  EXPECT_THAT(getMailAmounts(), testing::ElementsAre(7100, 10));
  servers.getFault = {};
  TouchAfter(61);
  EXPECT_THAT(getMailAmounts(), testing::ElementsAre(71, 20));
}

// Other popups wait behind the popup that locks the game. But the mail that lifts the lock must still arrive.
TEST_F(ServerUpdates, LockThePlayerUntilTheyLiftTheLock) {
  const auto isLocked = [] { return IsPopupOpen("UIPopup_CheaterLock"); };
  const auto fight = [this] {
    SceneChanger::Get().ChangeToBattle({StageType::Normal, 1, 1});
    ASSERT_TRUE(RunUntilLoaded(GameStep::InGame));
    TouchAfter(61);
    SceneChanger::Get().ChangeToRestaurant();
    ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
    RunFor(3);
    ClosePopup("UIPopup_LevelUp");
  };
  const auto restartTwice =
      [this] {  // the second time without servers, so that the game knows the lock only from its save
        for (const bool isOnline : {true, false}) {
          CloseProgram();
          if (!isOnline) servers.getFault = [](const std::string&) { return ServersInMemory::RequestLost; };
          StartGame();
          RunFor(2);
          UserDataManager::SetExp(1000);  // after the second start, the level-up popup waits behind the lock
        }
        servers.getFault = {};
        RunFor(120);
      };
  for (const std::function<void()>& play :
       {std::function<void()>([this] { TouchAfter(61); }), {fight}, {restartTwice}}) {
    SendMail("4 -1 1", true);
    play();
    RunFor(3);
    ASSERT_TRUE(isLocked());
    PressBackKey();
    Input::Get().Tap({1, 1});
    RunFor(1);
    EXPECT_TRUE(isLocked());
    EXPECT_FALSE(IsShown("UIPopup_CheaterLock/Close"));
    SendMail("4 -1 0", true);
    TouchAfter(61);
    EXPECT_FALSE(isLocked());
  }
}

// The servers' operator locks a cheater and removes him from the leaderboard. Then the player loads an older save.
TEST_F(ServerUpdates, LockACheaterAgainAfterHeHasLoadedAnOlderSave) {
  UserDataManager::SetDungeonLv(StageType::Dungeon_InfinityTower, 5);
  RankDataManager::Instance()->SendTowerFloors([](const RankScore&) {});
  UserDataManager::SetDungeonLv(StageType::Dungeon_Rift, 2);
  UserDataManager::UserRiftData.AddUnsentPoint(500);
  UserDataSaveCloud::Instance()->SaveData([](Outcome) {});
  RunFor(1);
  ASSERT_EQ(CountRows("scores"), 1);
  CloseProgram();
  servers.server.database.Run(
      "DELETE FROM scores; INSERT INTO mails (player, items, gift) SELECT key, '4 -1 1', 1 FROM players");
  StartGame();
  RunFor(3);
  EXPECT_TRUE(IsPopupOpen("UIPopup_CheaterLock"));
  EXPECT_EQ(CountRows("scores"), 0);
  ASSERT_EQ(CountRows("taken"), 1);
  ASSERT_TRUE(UserDataSaveCloud::ApplySave(UserDataSaveCloud::Instance()->LoadData()));
  SceneChanger::Get().ReloadGame();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  RunFor(3);
  EXPECT_TRUE(IsPopupOpen("UIPopup_CheaterLock"));
  EXPECT_EQ(CountRows("scores"), 0);
}

// Otherwise, the player could set his clock ahead without a network, to win more points than the other players.
TEST_F(ServerUpdates, RefillTheRiftTicketsOnlyOnTheServersDays) {
  constexpr CurrencyType ticket = CurrencyType::DungeonTicket_Rift;
  const auto countAndUseTickets = [this] {
    RunFor(3);
    const int count = ResourceData().GetCurrency(ticket).ToInt();
    ResourceData().UseCurrency(ticket, count, "");
    return count;
  };
  const auto restartAt = [this](double time, ServersInMemory::Fault fault) {
    CloseProgram();
    clockOffset = time;
    servers.getFault = [fault](const std::string&) { return fault; };
    StartGame();
  };
  UserDataManager::SetDungeonLv(StageType::Dungeon_Rift, 2);  // unlocks the rift
  double realTime = 1800000000 + 0.5 * TimeManager::Day;
  servers.server.clock = [&realTime] { return realTime; };
  restartAt(realTime, ServersInMemory::None);
  EXPECT_EQ(countAndUseTickets(), 3);
  for (const int daysAhead : {1, 20, 21}) {
    restartAt(realTime + daysAhead * TimeManager::Day, ServersInMemory::RequestLost);
    EXPECT_EQ(countAndUseTickets(), 0) << daysAhead;
    restartAt(realTime, ServersInMemory::None);
    EXPECT_EQ(countAndUseTickets(), 0) << daysAhead;
  }
  realTime += TimeManager::Day;
  clockOffset += TimeManager::Day;  // while the computer sleeps
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame, 20));
  EXPECT_EQ(countAndUseTickets(), 3);

  // The server's clock is three days ahead for some time. Then only the third day has already given its tickets.
  for (const auto& [days, tickets] : {std::pair{3, 3}, {-2, 3}, {1, 3}, {1, 0}, {1, 3}}) {
    realTime += days * TimeManager::Day;
    restartAt(realTime, ServersInMemory::None);
    EXPECT_EQ(countAndUseTickets(), tickets) << days;
  }
}

// The network fails around midnight. On the next day, the server has a reward of more tickets.
TEST_F(ServerUpdates, RefillTheRiftTicketsWithoutANewResponseAndBeforeRewards) {
  constexpr CurrencyType ticket = CurrencyType::DungeonTicket_Rift;
  const auto useTickets = [] { ResourceData().UseCurrency(ticket, ResourceData().GetCurrency(ticket), ""); };
  RunFor(1);
  useTickets();
  servers.getFault = [](const std::string&) { return ServersInMemory::RequestLost; };
  while (TimeManager::GetTimeUntilNextDay(inLocalTime) < TimeManager::Day - 60) world->PlayFrame(10);
  EXPECT_EQ(ResourceData().GetCurrency(ticket), 3);
  useTickets();
  CloseProgram();
  clockOffset += TimeManager::Day;
  servers.getFault = {};
  SendMail("1 65 5", true);
  StartGame();
  RunFor(3);
  EXPECT_EQ(ResourceData().GetCurrency(ticket), 3 + 5);
}

// The leaderboard may respond after another save was loaded.
TEST_F(ServerUpdates, OfLeaderboardsAreOnlyAppliedToThePlayerWhoRequestedThem) {
  RankDataManager& rankManager = *RankDataManager::Instance();
  const auto delayResponses = [this](const char* delayedEndpoint) {
    servers.getFault = [delayedEndpoint](const std::string& endpoint) {
      return endpoint == delayedEndpoint ? ServersInMemory::ResponseDelayed : ServersInMemory::None;
    };
  };
  const auto deliverResponses = [this] {
    servers.getFault = {};
    for (const auto& deliverResponse : std::exchange(servers.delayedCalls, {})) deliverResponse();
  };
  UserRiftData& rift = UserDataManager::UserRiftData;
  rankManager.RequestRiftGetWeekState(0);
  RunFor(1);
  rift.AddUnsentPoint(5000);
  delayResponses("riftUpdateScore");
  rankManager.SendRiftPoints([](const RankScore&) {});
  RunFor(1);
  ASSERT_EQ(servers.delayedCalls.size(), 1u);
  NorvaneService::SetUserIndex(NorvaneService::GenUserKey());
  rift.SubtractConfirmedPoints(5000);
  SceneChanger::Get().ReloadGame();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  deliverResponses();
  RunFor(1);
  EXPECT_EQ(rift.RiftPoint, 0);

  // The popup with the choice between saves also waits while a rift's reward is being claimed.
  PretendOtherDeviceHasPlayed();
  delayResponses("riftCompleteRankReward");
  rankManager.RequestRiftCompleteRankReward(1, [](Outcome) {});
  PlatformLoginManager::Instance()->CheckDevice([](SaveConflictResult) {});
  RunFor(1);
  EXPECT_FALSE(IsPopupOpen("UIPopup_DeviceChange"));
  deliverResponses();
  RunFor(1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_DeviceChange"));
}

TEST_F(ServerUpdates, OfferAnotherSaveOnlyOnce) {
  for (const float seconds : {0.3f, 1.f}) {
    PretendOtherDeviceHasPlayed();
    OpenPopup("UIPopup_GameData");
    world->PlayFor(61);
    servers.responseSeconds = seconds;
    Tap("buttonSave");  // this tap is also the first touch after a minute
    int confirmations = 0;
    for (int i = 0; i < 40; ++i) {
      RunFor(0.6);  // the buttons ignore earlier taps
      if (IsPopupOpen("UIPopup_GeneralConfirm"))
        confirmations += Input::Get().Tap(*world, "UIPopup_GeneralConfirm/Yes");
      else if (IsPopupOpen("UIPopup_DeviceChange"))
        Input::Get().Tap(*world, "UIPopup_DeviceChange/keepLocalButton");
    }
    EXPECT_EQ(confirmations, 1) << seconds;
    servers.responseSeconds = 0;
  }
}

TEST_F(ServerUpdates, GrantRewardsWhenTheServerRespondsAgain) {
  const BigInteger previousGems = GetGems();
  SendMail("1 2 30", true);
  CloseProgram();
  servers.getFault = [requestCount = 0](const std::string& endpoint) mutable {
    return endpoint == "getGameEnv" && ++requestCount < 4 ? ServersInMemory::ServerError : ServersInMemory::None;
  };
  StartGame();
  RunFor(60);
  EXPECT_EQ(GetGems() - previousGems, 30);
}

// The server keeps the mails as unclaimed until an uploaded save contains their rewards, because the player may
// continue with that save.
TEST_F(ServerUpdates, GrantRewardsIfOnlyTheSaveServerDoesntRespond) {
  const BigInteger previousGems = GetGems();
  SendMail("1 2 30", true), SendMail("1 2 7100", false);
  CloseProgram();
  servers.getFault = [](const std::string& endpoint) {
    return endpoint.ends_with("UserData") ? ServersInMemory::RequestLost : ServersInMemory::None;
  };
  StartGame();
  RunFor(60);
  EXPECT_EQ(GetGems() - previousGems, 30);
  EXPECT_TRUE(HasMail());
  EXPECT_EQ(CountRows("taken"), 0);
  for (const bool isUploadEnabled : {false, true}) {
    servers.server.database.Query("INSERT OR REPLACE INTO switches VALUES ('SaveDataAuto', ?)", isUploadEnabled);
    RunFor(120);  // until the game has received the feature flag
    servers.getFault = {};
    TouchAfter(90);
    RunFor(5);
    EXPECT_EQ(GetGems() - previousGems, 30);
    EXPECT_EQ(CountRows("taken"), isUploadEnabled);
  }
}

TEST_F(ServerUpdates, AreRequestedByTheFirstTouchAfterAMinute) {
  SendMail("1 2 7100", false);
  TouchAfter(50);
  EXPECT_FALSE(NorvaneServiceInfo::IsExistReceiveRewardMail());
  TouchAfter(61);
  EXPECT_TRUE(NorvaneServiceInfo::IsExistReceiveRewardMail());
  PretendOtherDeviceHasPlayed();
  TouchAfter(61);
  EXPECT_TRUE(IsPopupOpen("UIPopup_DeviceChange"));
}

// Pauses of a minute are frequent. So a popup that the player has closed isn't opened again after each of them.
TEST_F(ServerUpdates, OpenAPopupOnlyOnceAfterSeveralPauses) {
  const auto isPopupOpenedAfterPause = [this](const char* popup) {
    world->PlayFor(61);
    Input::Get().Tap({1, 1});
    RunFor(3);
    const bool wasOpen = IsPopupOpen(popup);
    ClosePopup(popup);
    RunFor(1);
    return wasOpen;
  };
  UserDataSaveCloud::Instance()->SaveToServer(UploadPurpose::OtherDevices);
  RunFor(1);
  servers.server.database.Run(
      "INSERT INTO players (key, save, came) SELECT 'other', save, came FROM players WHERE save <> ''");
  servers.server.database.Run("UPDATE players SET switchTo = 'other' WHERE key <> 'other'");
  EXPECT_TRUE(isPopupOpenedAfterPause("UIPopup_GameDataSelect"));
  EXPECT_FALSE(isPopupOpenedAfterPause("UIPopup_GameDataSelect"));
  servers.server.database.Run("UPDATE players SET switchTo = ''");

  PretendOtherDeviceHasPlayed();
  servers.getFault = [](const std::string& endpoint) {
    return endpoint == "loadUserData" ? ServersInMemory::ServerError : ServersInMemory::None;
  };
  EXPECT_TRUE(isPopupOpenedAfterPause("UIPopup_GeneralNotify"));
  EXPECT_FALSE(isPopupOpenedAfterPause("UIPopup_GeneralNotify"));
  servers.getFault = {};
  EXPECT_TRUE(isPopupOpenedAfterPause("UIPopup_DeviceChange"));
  EXPECT_FALSE(isPopupOpenedAfterPause("UIPopup_DeviceChange"));
}

TEST_F(ServerUpdates, OfTheRiftsWeekAreRequestedAgainAfterAMinute) {
  RankDataManager& rankManager = *RankDataManager::Instance();
  for (const bool isKnown : {false, true}) {
    servers.getFault = [](const std::string&) { return ServersInMemory::ServerError; };
    rankManager.RequestRiftGetWeekState(0);
    RunFor(1);
    EXPECT_EQ(rankManager.currentState.IsOpen(), isKnown);
    servers.getFault = {};
    world->PlayFor(TimeManager::Minute + 2);
    EXPECT_TRUE(rankManager.currentState.IsOpen());
  }
}
}  // namespace
