// Who comes, or comes back, hears what servers have for him and what he has played elsewhere, however slow they are.
#include "engine/files/cipher.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/travel.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "platform/account.h"
#include "playerdata/owned/dungeon_data.h"
#include "program.h"
#include "tests/net/servers_in_memory.h"

namespace {
struct News : Program {
  News() { Enter(); }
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
  void TouchAfter(double seconds) {
    world->Step(seconds);
    Input::Get().Tap({1, 1});
    Play(2);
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
  servers.server.database.Run("INSERT INTO switches VALUES ('BigQLog', 100)");
  int starts = 0;
  for (const float seconds : {5.f, 8.f}) {
    SCOPED_TRACE(seconds);
    const BigInteger before = Gems();
    Send("1 2 30", true), Send("1 2 7100", false);
    servers.server.database.Query("INSERT INTO orders (player, itemNo, amount) VALUES (?, 2, 7)",
                                  NorvaneService::GetUserIndex());
    Close();
    servers.seconds = seconds;
    Enter();
    Play(8 * seconds);
    EXPECT_EQ(Gems() - before, 30 - 7);
    EXPECT_TRUE(HasMail());
    EXPECT_EQ(CountOf("orders WHERE done = ''"), 0);
    EXPECT_EQ(CountOf("Log_LoginInfo"), ++starts);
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

// They were on their way when he left for a battle.
TEST_F(News, OfAnotherDeviceWaitForTheEndOfABattle) {
  const auto isAsked = [] { return IsPopupOpen("UIPopup_DeviceChange"); };
  PlayElsewhere();
  servers.fault = [](const std::string& question) {
    return question == "loadUserData" ? ServersInMemory::HeardLate : ServersInMemory::None;
  };
  TouchAfter(61);
  Travel::Get().ToBattle({StageType::Normal, 1, 1});
  ASSERT_TRUE(Arrive(GameStep::InGame));
  servers.fault = {};
  ASSERT_EQ(servers.late.size(), 1);
  servers.late[0]();
  Play(5);
  EXPECT_FALSE(isAsked());
  Travel::Get().ToRestaurant();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  Play(1);
  EXPECT_TRUE(isAsked());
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

// His account leads to another diner, or whoever helps him has sent him there. As long as nobody says so, he may have
// to give this one up.
TEST_F(News, BringNoGiftsBeforeItIsKnownWhoseDinerThisIs) {
  UserDataSaveCloud::Instance()->SaveToServer(0);
  Play(1);
  const BigInteger before = Gems();
  const std::string player = NorvaneService::GetUserIndex(), other = NorvaneService::GenUserKey();
  servers.server.database.Query(
      "INSERT INTO players (key, save, came) SELECT ?, save, came FROM players WHERE save <> ''", other);
  for (const char* question : {"loadUserData", "connectPlatformUser"}) {
    SCOPED_TRACE(question);
    const bool isOrder = question == std::string("loadUserData");
    servers.server.database.Query("UPDATE players SET switchTo = ? WHERE key = ?", isOrder ? other : "", player);
    Store::Get().SetInt("AccountLink", !isOrder);
    Store::Get().SetText("AccountLinkType", isOrder ? "guest" : "googleplayg");
    Store::Get().Remove("UserDataServerMarks");
    if (!isOrder)
      servers.server.database.Query(
          "INSERT OR REPLACE INTO accounts (type, id, player) VALUES ('googleplayg', ?, ?)",
          *NorvaneService::GetEncryptedAccountId(Sha256(SignIn::Of(LoginType::platform).person.id)), other);
    Send("1 2 30", true);
    Close();
    servers.fault = [question, wasAsked = false](const std::string& asked) mutable {
      return asked == question && !std::exchange(wasAsked, true) ? ServersInMemory::Trouble : ServersInMemory::None;
    };
    Start();
    ASSERT_TRUE(Arrive(GameStep::OutGame, 20));
    Play(20);
    EXPECT_TRUE(IsPopupOpen("UIPopup_GameDataSelect"));
    EXPECT_EQ(Gems(), before);
  }
}

// An operator may correct them, or take them back.
TEST_F(News, ReplaceTheMailsInTheBoxOnceSavesAreCompared) {
  const auto amounts = [] {
    std::vector<int> all;
    for (const MailRewardInfoData& mail : NorvaneServiceInfo::UnclaimedMails())
      all.push_back(mail.RewardList[0].RewardAmount);
    return all;
  };
  Send("1 2 7100", false), Send("1 2 10", false);
  TouchAfter(61);
  EXPECT_THAT(amounts(), testing::ElementsAre(7100, 10));
  servers.server.database.Run(
      "UPDATE mails SET items = '1 2 71' WHERE items = '1 2 7100'; DELETE FROM mails WHERE items = '1 2 10'");
  Send("1 2 20", false);
  servers.fault = [](const std::string& question) {
    return question == "getGameEnv" ? ServersInMemory::Trouble : ServersInMemory::None;
  };
  TouchAfter(61);
  EXPECT_THAT(amounts(), testing::ElementsAre(7100, 10));
  servers.fault = {};
  TouchAfter(61);
  EXPECT_THAT(amounts(), testing::ElementsAre(71, 20));
}

// The rift's boards may answer when another diner has come.
TEST_F(News, OfBoardsAreForWhoeverAsked) {
  RankDataManager& ranks = *RankDataManager::Instance();
  const auto delay = [this](const char* question) {
    servers.fault = [question](const std::string& asked) {
      return asked == question ? ServersInMemory::Late : ServersInMemory::None;
    };
  };
  const auto arrive = [this] {
    servers.fault = {};
    for (const auto& hear : std::exchange(servers.late, {})) hear();
  };
  UserRiftData& rift = UserDataManager::UserRiftData;
  ranks.RequestRiftGetWeekState(0);
  Play(1);
  rift.AddUnsentPoint(5000);
  delay("riftUpdateScore");
  ranks.SendRiftPoints([](const RankScore&) {});
  Play(1);
  ASSERT_EQ(servers.late.size(), 1u);
  NorvaneService::SetUserIndex(NorvaneService::GenUserKey());
  rift.RemoveUnsentPoint(5000);
  Travel::Get().Reload();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  arrive();
  Play(1);
  EXPECT_EQ(rift.RiftPoint, 0);

  // Nor does he choose one while a result is on its way to this one.
  PlayElsewhere();
  delay("riftCompleteRankReward");
  ranks.RequestRiftCompleteRankReward(1, [](Outcome) {});
  PlatformLoginManager::Instance()->CheckDevice([](SaveConflictResult) {});
  Play(1);
  EXPECT_FALSE(IsPopupOpen("UIPopup_DeviceChange"));
  arrive();
  Play(1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_DeviceChange"));
}

TEST_F(News, AskOnceWhichDeviceGoesOn) {
  for (const float seconds : {0.3f, 1.f}) {
    PlayElsewhere();
    OpenPopup("UIPopup_GameData");
    world->Step(61);
    servers.seconds = seconds;
    Tap("buttonSave");  // which is a touch after a pause as well
    int answers = 0;
    for (int i = 0; i < 100; ++i) {
      Play(0.2);
      if (IsPopupOpen("UIPopup_GeneralConfirm"))
        answers += Input::Get().Tap(*world, "UIPopup_GeneralConfirm/Yes");
      else if (IsPopupOpen("UIPopup_DeviceChange"))
        Input::Get().Tap(*world, "UIPopup_DeviceChange/Keep");
    }
    EXPECT_EQ(answers, 1) << seconds;
    servers.seconds = 0;
  }
}

TEST_F(News, BringGiftsOnceASilentServerHasComparedSaves) {
  const BigInteger before = Gems();
  Send("1 2 30", true);
  Close();
  servers.fault = [asked = 0](const std::string& question) mutable {
    return question == "getGameEnv" && ++asked < 4 ? ServersInMemory::Trouble : ServersInMemory::None;
  };
  Enter();
  Play(60);
  EXPECT_EQ(Gems() - before, 30);
}

// They stay on the server until a copy of his save has them, since he may go on with that one.
TEST_F(News, BringGiftsWhileOnlyTheServerOfSavesIsSilent) {
  const BigInteger before = Gems();
  Send("1 2 30", true), Send("1 2 7100", false);
  Close();
  servers.fault = [](const std::string& question) {
    return question.ends_with("UserData") ? ServersInMemory::NotHeard : ServersInMemory::None;
  };
  Enter();
  Play(60);
  EXPECT_EQ(Gems() - before, 30);
  EXPECT_TRUE(HasMail());
  EXPECT_EQ(CountOf("taken"), 0);
  for (const bool isSwitchedOn : {false, true}) {
    servers.server.database.Query("INSERT OR REPLACE INTO switches VALUES ('SaveDataAuto', ?)", isSwitchedOn);
    Play(120);  // the game has heard of it
    servers.fault = {};
    TouchAfter(90);
    Play(5);
    EXPECT_EQ(Gems() - before, 30);
    EXPECT_EQ(CountOf("taken"), isSwitchedOn);
  }
}

TEST_F(News, AreAskedForByTheFirstTouchAfterAPause) {
  Send("1 2 7100", false);
  TouchAfter(50);
  EXPECT_FALSE(NorvaneServiceInfo::IsExistReceiveRewardMail());
  TouchAfter(61);
  EXPECT_TRUE(NorvaneServiceInfo::IsExistReceiveRewardMail());
  PlayElsewhere();
  TouchAfter(61);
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
  EXPECT_FALSE(isToldAfterPause("UIPopup_DeviceChange"));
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
