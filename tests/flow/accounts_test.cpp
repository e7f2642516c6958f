// Copies of the save and accounts, through the screens of the whole program.
#include <filesystem>

#include "engine/view/clip.h"
#include "engine/view/widgets/text_field.h"
#include "foundation/runtime/popups.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "platform/account.h"
#include "playerdata/owned/dungeon_data.h"
#include "program.h"
#include "tables/language.h"
#include "tests/net/servers_in_memory.h"

using testing::IsEmpty;

namespace {
struct Accounts : Program {
  bool Ask(const char* widget) {  // plays on until the player can tap it
    for (int i = 0; i < 100 && !IsShown(widget); ++i) world->Step(0.1);
    world->Step(0.6);
    return IsShown(widget);
  }
  void Answer(const char* widget) {
    ASSERT_TRUE(Ask(widget)) << widget;
    Tap(widget);
  }
  void BecomeNew() {  // as on another device that has the same settings
    for (const char* file : {"store", "store.previous", "store.key", "store.key.copy"})
      std::filesystem::remove(DataFolder(file));
  }
  void Delete() {
    OpenPopup("UIPopup_GameAccount");
    Answer("Delete");
    Answer("Continue");
    ASSERT_TRUE(Ask("m_txt_Input"));
    Tap("UIPopup_GameAccountDeleteConfirm/OK");  // no number yet
    world->Step(0.1);
    EXPECT_FALSE(IsPopupOpen("UIPopup_GeneralConfirm"));
    EXPECT_TRUE(world->Root().Find("m_txt_Number")->Get<ClipPlayer>()->IsPlaying());  // shakes its head
    world->Root().Find<TextField>("m_txt_Input")->SetText(world->Root().Find<Label>("m_txt_Number")->text);
    Answer("UIPopup_GameAccountDeleteConfirm/OK");
    Answer("UIPopup_GeneralConfirm/Yes");
    world->Step(2);
  }
  static void SetGold(int gold) { Owned().CurrencyDictionary[CurrencyType::Gold] = BigInteger(gold); }
};

TEST_F(Accounts, WithoutServersACopyComesBackAndADinerEnds) {
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));  // nobody had to sign in
  SetGold(50);
  OpenPopup("UIPopup_GameData");
  EXPECT_FALSE(IsShown("stateLogout"));
  Answer("buttonSave");
  EXPECT_TRUE(Ask("buttonSaveWait"));
  EXPECT_EQ(world->Root().Find<Label>("text_SaveTimeRemain")->text, "59");
  SetGold(7);
  Answer("Load");
  Answer("Keep");
  EXPECT_FALSE(Ask("UIPopup_GeneralConfirm"));  // the copy stays, so there is nothing to ask
  Answer("Load");
  Answer("Take");
  Answer("UIPopup_GeneralConfirm/Yes");
  world->Step(0.5);
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_EQ(Gold(), 50);

  const std::string player = NorvaneService::GetUserIndex();
  Delete();
  EXPECT_TRUE(Arrive(GameStep::InGame));  // his first battle
  EXPECT_EQ(Gold(), 0);
  EXPECT_NE(NorvaneService::GetUserIndex(), player);
  EXPECT_FALSE(std::filesystem::exists(DataFolder("kelvaro_save")));
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(Accounts, BothWaysLeadWhereTheySay) {
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  UserDataServer here = UserDataServer::OfThisDevice(), there = here;
  here.name = "Here", there.name = "There";
  for (const auto& [widget, chosen, key] : {std::tuple("Keep", 0, "Desc_KeepThis"), {"Take", 1, "Desc_TakeThis"}}) {
    int answer = -1;
    OpenPopup("UIPopup_GameDataSelect", SaveChoice{here, there, false, [&answer](int code) { answer = code; }});
    ASSERT_TRUE(Ask(widget));
    EXPECT_EQ(world->Root().Find<Label>(widget)->text, Translate(key));
    Tap(widget);
    Answer("UIPopup_GeneralConfirm/Yes");
    world->Step(0.5);
    EXPECT_EQ(answer, chosen) << widget;
    ClosePopup("UIPopup_GameDataSelect");
    world->Step(0.5);
  }
}

TEST_F(Accounts, ASecondDeviceFindsTheDinerAndItsMails) {
  ServersInMemory servers;
  const auto sendMail = [&servers](const char* items) {
    servers.server.database.Query("INSERT INTO mails (player, items) VALUES (?, ?)", NorvaneService::GetUserIndex(),
                                  items);
  };
  Start();
  Answer("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  SetGold(50);
  sendMail("1 2 100");
  Close();
  BecomeNew();
  Start();
  ASSERT_TRUE(Ask("buttonLoginGPG"));
  sendMail("1 2 999");  // to the player who is given up
  Tap("buttonLoginGPG");
  Answer("Take");  // nothing would be lost, so nobody asks twice
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_EQ(Gold(), 50);
  const std::vector<MailRewardInfoData> mails = NorvaneServiceInfo::UnclaimedMails();
  ASSERT_EQ(mails.size(), 1);
  EXPECT_EQ(mails[0].RewardList[0].RewardAmount, 100);
  EXPECT_THAT(errors, IsEmpty());

  for (const auto& [fault, told] :
       {std::pair(ServersInMemory::Trouble, "Desc_ErrorEnternet"), {ServersInMemory::None, "Desc_NotData"}}) {
    SCOPED_TRACE(told);
    servers.server.database.Run("UPDATE players SET save = ''");
    servers.fault = [fault](const std::string& question) {
      return question == "loadUserData" ? fault : ServersInMemory::None;
    };
    OpenPopup("UIPopup_GameData");
    Answer("Load");
    ASSERT_TRUE(Ask("text_Notify"));
    EXPECT_EQ(world->Root().Find<Label>("text_Notify")->text, Translate(told));
    ClosePopup("UIPopup_GameData"), ClosePopup("UIPopup_GeneralNotify");
    world->Step(1);
  }

  servers.server.database.Run("INSERT INTO switches VALUES ('BigQLog', 100)");
  NorvaneServiceInfo::Instance()->UseBigQueryLog = 100;
  servers.fault = [](const std::string& question) {
    return question == "deletePlatformUserID" ? ServersInMemory::NotHeard : ServersInMemory::None;
  };
  Delete();
  world->Step(15);
  EXPECT_EQ(Gold(), 50);
  EXPECT_EQ(servers.server.database.Run("SELECT EventName || Param01 FROM Log_GameEvent")[0][0],
            "DeleteAccountFail_01");
  servers.fault = {};
  for (int i = 0; i < 4; ++i) Back();
  Delete();
  EXPECT_TRUE(Ask("buttonLoginGPG"));  // he is new, and the account is free
  EXPECT_THAT(servers.server.database.Run("SELECT * FROM accounts"), IsEmpty());
  world = nullptr;  // before the servers
}

TEST_F(Accounts, TheLaterOfTwoCopiesIsOffered) {
  ServersInMemory servers;
  Start();
  Answer("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  const auto save = [this](int gems, bool isSent) {  // else it stays in the file
    Owned().CurrencyDictionary[CurrencyType::Gem] = BigInteger(gems);
    UserDataManager::SetLastTouchTime(TimeManager::GetCurrentTime(true));
    NorvaneServiceInfo::Instance()->GameDataSaveServer = false;
    if (isSent)
      UserDataSaveCloud::Instance()->SaveToServer(0);
    else
      UserDataSaveCloud::Instance()->SaveData([](Outcome) {});
    world->Step(1);
  };
  for (const bool isLaterSent : {true, false}) {
    save(50, !isLaterSent);
    save(70, isLaterSent);
    OpenPopup("UIPopup_GameData");
    Answer("Load");
    ASSERT_TRUE(Ask("Take"));
    EXPECT_EQ(world->Root().Find<Label>("serverDataInfo/text_Jewel")->text, "70") << isLaterSent;
    for (const char* popup : {"UIPopup_GameDataLoad", "UIPopup_GameData"}) ClosePopup(popup);
  }
  world = nullptr;  // before the servers
}

TEST_F(Accounts, WhoeverWasDeletedElsewhereGoesOnAsAGuest) {
  ServersInMemory servers;
  Start();
  Answer("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  SetGold(50), Owned().Save(true);
  const std::string player = NorvaneService::GetUserIndex(), other = CacheFolder("other");
  Close();
  std::filesystem::copy(DataFolder(), other, std::filesystem::copy_options::recursive);
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  Delete();
  EXPECT_TRUE(Ask("buttonLoginGPG"));
  Close();

  std::filesystem::remove_all(DataFolder());
  std::filesystem::copy(other, DataFolder(), std::filesystem::copy_options::recursive);
  for (const bool isTold : {true, false}) {
    Start();
    ASSERT_TRUE(Arrive(GameStep::OutGame));
    EXPECT_EQ(IsShown("text_Notify"), isTold);
    EXPECT_EQ(Gold(), 50);
    EXPECT_NE(NorvaneService::GetUserIndex(), player);
    Close();
    EXPECT_THAT(servers.server.database.Run("SELECT * FROM accounts"), IsEmpty());
    EXPECT_THAT(servers.server.database.Query("SELECT * FROM players WHERE key = ?", player), IsEmpty());
  }
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(Accounts, ADeletionIsCompletedAlthoughTheWindowCloses) {
  ServersInMemory servers;
  for (const bool isTold : {true, false}) {
    SCOPED_TRACE(isTold);
    BecomeNew();
    Start();
    Answer("buttonLoginGPG");
    ASSERT_TRUE(Arrive(GameStep::OutGame));
    SetGold(50), Owned().Save(true);
    servers.fault = [](const std::string& question) {
      return question == "deletePlatformUserID" ? ServersInMemory::AnswerLost : ServersInMemory::None;
    };
    Delete();
    if (isTold) world->Step(15);  // that nobody answers; so he plays on
    Close();
    servers.fault = {};
    Start();
    EXPECT_NE(Ask("buttonLoginGPG"), isTold);
    EXPECT_EQ(Gold(), isTold ? 50 : 0);
    Close();
  }
}

TEST_F(Accounts, AServerInTroubleHoldsNobodyUpForLong) {
  ServersInMemory servers;
  Start();
  Answer("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  Close();
  for (const char* last : {"initGameCheck", "connectPlatformUser", "getGameEnv", "loadUserData"}) {
    SCOPED_TRACE(last);
    servers.server.database.Run("UPDATE players SET device = 'another'");
    servers.fault = [last, isSilent = false](const std::string& question) mutable {
      isSilent |= question == last;
      return isSilent ? ServersInMemory::NotHeard : ServersInMemory::None;
    };
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame, 7));
    for (const double seconds : {10.1, 1.1}) {  // a battle's end, and the next one's
      int told = 0;
      RankDataManager::Instance()->SendTowerFloors([&](const RankScore&) { ++told; });
      world->Step(seconds);
      EXPECT_EQ(told, 1);
    }
    Close();
  }

  servers.server.database.Run("UPDATE players SET device = 'another'");
  servers.fault = [](const std::string& question) {
    return question == "loadUserData" ? ServersInMemory::Trouble : ServersInMemory::None;
  };
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_TRUE(IsShown("text_Notify"));  // he may have played on there
  Close();

  BecomeNew();
  servers.fault = [](const std::string& question) {
    return question == "connectPlatformUser" ? ServersInMemory::Trouble : ServersInMemory::None;
  };
  Start();
  Answer("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_TRUE(IsShown("text_Notify"));  // why his diner isn't here
  Close();
  Start();
  Answer("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  servers.fault = {};
  EXPECT_TRUE(Ask("Take"));  // he has said already who he is
  world = nullptr;
}

TEST_F(Accounts, WhoeverWaitsForASilentServerIsToldSo) {
  using enum ServersInMemory::Fault;
  ServersInMemory servers;
  Start();
  Answer("buttonLoginGuest");
  Answer("UIPopup_GeneralConfirm/Yes");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  RankDataManager::Instance()->RequestRiftGetWeekState(0);
  world->Step(1);
  struct Case {
    const char* popup;
    std::vector<const char*> taps;
    ServersInMemory::Fault fault;
    const char* text;
  };
  for (const auto& [popup, taps, fault, text] :
       {Case{"UIPopup_GameAccount", {"buttonLogin", "buttonLoginGPG"}, NotHeard, "Desc_ErrorEnternet"},
        {"UIPopup_GameAccount", {"buttonLogin", "buttonLoginGPG"}, Cut, "Desc_ErrorEnternet"},
        {"UIPopup_GameData", {"buttonSave"}, NotHeard, "Desc_ErrorEnternet"},
        {"UIPopup_InfinityTowerWorldRank", {}, NotHeard, "Desc_ErrorEnternet"},
        {"UIPopup_RiftWorldRank", {}, NotHeard, "Desc_ErrorEnternet"},
        {"UIPopup_SpicyRift", {}, NotHeard, "Desc_ErrorEnternet"}}) {
    SCOPED_TRACE(popup);
    servers.fault = [fault](const std::string&) { return fault; };
    OpenPopup(popup);
    for (const char* button : taps) Answer(button);
    for (int i = 0; i < 160 && !IsShown("text_Notify"); ++i) world->Step(0.1);
    ASSERT_TRUE(IsShown("text_Notify"));
    EXPECT_EQ(world->Root().Find<Label>("text_Notify")->text, Translate(text));
    EXPECT_FALSE(IsPopupOpen("UIPopup_NormalLoading"));
    servers.fault = {};
    if (popup == std::string("UIPopup_SpicyRift")) {
      EXPECT_FALSE(IsShown("m_Ranker"));
      world->Step(62);  // somebody may answer by now
      EXPECT_TRUE(IsShown("m_Ranker"));
    }
    ClosePopup(popup);
    world->Step(6);
  }
  world = nullptr;
}

// He was cut off, and his last copy doesn't know whether his points were sent.
TEST_F(Accounts, PointsOfACopyCountOnce) {
  ServersInMemory servers;
  const auto play = [this] {
    for (int i = 0; i < 30; ++i) {
      world->Frame(0.05);
      Store::Get().FlushAndWait();
    }
  };
  const auto total = [&servers] { return servers.server.database.Run("SELECT SUM(score) FROM scores")[0][0]; };
  const auto ask = [&play] { RankDataManager::Instance()->RequestRiftGetWeekState(0), play(); };
  Start();
  Answer("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  ask();
  for (const int points : {40, 100}) {
    now += 1000;
    UserDataManager::UserRiftData.AddUnsentPoint(points);
    UserDataSaveCloud::Instance()->SaveToServer(0);
    play();
    if (points == 40) ask();
  }
  const std::string copy = servers.server.database.Run("SELECT save FROM players")[0][0];
  ask();
  EXPECT_EQ(total(), "140");
  Close();
  for (const int heard : {140, 40}) {  // the last points, too, or not
    servers.server.database.Query("UPDATE players SET save = ?", copy);
    servers.server.database.Query("UPDATE scores SET score = ?", int64_t(heard));
    servers.server.database.Query("DELETE FROM gains WHERE points > ?", int64_t(heard - 40));
    BecomeNew();
    Start();
    Answer("buttonLoginGPG");
    Answer("Take");
    ASSERT_TRUE(Arrive(GameStep::OutGame));
    now += 1000;
    ask();
    EXPECT_EQ(total(), "140") << heard;
    Close();
  }
}
}  // namespace
