// Saves and accounts, with the screens of the whole program.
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
  bool WaitForWidget(const char* widget) {  // runs frames until the widget can be tapped
    for (int i = 0; i < 100 && !IsShown(widget); ++i) world->Step(0.1);
    world->Step(0.6);
    return IsShown(widget);
  }
  void WaitAndTap(const char* widget) {
    ASSERT_TRUE(WaitForWidget(widget)) << widget;
    Tap(widget);
  }
  void DeleteLocalSave() {  // as on another device with the same settings
    for (const char* file : {"store", "store.previous", "store.key", "store.key.copy"})
      std::filesystem::remove(DataFolder(file));
  }
  void DeleteAccount() {
    OpenPopup("UIPopup_GameAccount");
    WaitAndTap("Delete");
    WaitAndTap("Continue");
    ASSERT_TRUE(WaitForWidget("m_txt_Input"));
    Tap("UIPopup_GameAccountDeleteConfirm/OK");  // the confirmation number isn't entered yet
    world->Step(0.1);
    EXPECT_FALSE(IsPopupOpen("UIPopup_GeneralConfirm"));
    EXPECT_TRUE(world->Root().Find("m_txt_Number")->Get<ClipPlayer>()->IsPlaying());  // the number shakes as an error
    world->Root().Find<TextField>("m_txt_Input")->SetText(world->Root().Find<Label>("m_txt_Number")->text);
    WaitAndTap("UIPopup_GameAccountDeleteConfirm/OK");
    WaitAndTap("UIPopup_GeneralConfirm/Yes");
    world->Step(2);
  }
  static void SetGold(int gold) { Owned().CurrencyDictionary[CurrencyType::Gold] = BigInteger(gold); }
};

TEST_F(Accounts, WithoutServersASaveCanBeLoadedFromTheFileAndDeleted) {
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));  // no login is needed
  SetGold(50);
  OpenPopup("UIPopup_GameData");
  EXPECT_FALSE(IsShown("stateLogout"));
  WaitAndTap("buttonSave");
  EXPECT_TRUE(WaitForWidget("buttonSaveWait"));
  EXPECT_EQ(world->Root().Find<Label>("text_SaveTimeRemain")->text, "59");
  SetGold(7);
  WaitAndTap("Load");
  WaitAndTap("Keep");
  EXPECT_FALSE(WaitForWidget("UIPopup_GeneralConfirm"));  // the loaded save isn't changed, so no confirmation is needed
  WaitAndTap("Load");
  WaitAndTap("Take");
  WaitAndTap("UIPopup_GeneralConfirm/Yes");
  world->Step(0.5);
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_EQ(Gold(), 50);

  const std::string player = NorvaneService::GetUserIndex();
  DeleteAccount();
  EXPECT_TRUE(Arrive(GameStep::InGame));  // a new player starts with his first battle
  EXPECT_EQ(Gold(), 0);
  EXPECT_NE(NorvaneService::GetUserIndex(), player);
  EXPECT_FALSE(std::filesystem::exists(DataFolder("kelvaro_save")));
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(Accounts, EachChoiceBetweenTwoSavesHasItsResult) {
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  UserDataServer localSave = UserDataServer::OfThisDevice(), otherSave = localSave;
  localSave.name = "Here", otherSave.name = "There";
  for (const auto& [widget, expectedChoice, textKey] :
       {std::tuple("Keep", 0, "Desc_KeepThis"), {"Take", 1, "Desc_TakeThis"}}) {
    int choice = -1;
    OpenPopup("UIPopup_GameDataSelect",
              SaveChoice{localSave, otherSave, false, [&choice](int code) { choice = code; }});
    ASSERT_TRUE(WaitForWidget(widget));
    EXPECT_EQ(world->Root().Find<Label>(widget)->text, Translate(textKey));
    Tap(widget);
    WaitAndTap("UIPopup_GeneralConfirm/Yes");
    world->Step(0.5);
    EXPECT_EQ(choice, expectedChoice) << widget;
    ClosePopup("UIPopup_GameDataSelect");
    world->Step(0.5);
  }
}

TEST_F(Accounts, ASecondDeviceLoadsTheSaveAndItsMails) {
  ServersInMemory servers;
  const auto sendMail = [&servers](const char* items) {
    servers.server.database.Query("INSERT INTO mails (player, items) VALUES (?, ?)", NorvaneService::GetUserIndex(),
                                  items);
  };
  Start();
  WaitAndTap("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  SetGold(50);
  sendMail("1 2 100");
  Close();
  DeleteLocalSave();
  Start();
  ASSERT_TRUE(WaitForWidget("buttonLoginGPG"));
  sendMail("1 2 999");  // for the new player, whose save is rejected
  Tap("buttonLoginGPG");
  WaitAndTap("Take");  // this device has no progress yet, so no confirmation is needed
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_EQ(Gold(), 50);
  const std::vector<MailRewardInfoData> mails = NorvaneServiceInfo::UnclaimedMails();
  ASSERT_EQ(mails.size(), 1);
  EXPECT_EQ(mails[0].RewardList[0].RewardAmount, 100);
  EXPECT_THAT(errors, IsEmpty());

  for (const auto& [fault, textKey] :
       {std::pair(ServersInMemory::Trouble, "Desc_ErrorEnternet"), {ServersInMemory::None, "Desc_NotData"}}) {
    SCOPED_TRACE(textKey);
    servers.server.database.Run("UPDATE players SET save = ''");
    servers.fault = [fault](const std::string& endpoint) {
      return endpoint == "loadUserData" ? fault : ServersInMemory::None;
    };
    OpenPopup("UIPopup_GameData");
    WaitAndTap("Load");
    ASSERT_TRUE(WaitForWidget("text_Notify"));
    EXPECT_EQ(world->Root().Find<Label>("text_Notify")->text, Translate(textKey));
    ClosePopup("UIPopup_GameData"), ClosePopup("UIPopup_GeneralNotify");
    world->Step(1);
  }

  servers.server.database.Run("INSERT INTO switches VALUES ('BigQLog', 100)");
  NorvaneServiceInfo::Instance()->UseBigQueryLog = 100;
  servers.fault = [](const std::string& endpoint) {
    return endpoint == "deletePlatformUserID" ? ServersInMemory::NotHeard : ServersInMemory::None;
  };
  DeleteAccount();
  world->Step(15);
  EXPECT_EQ(Gold(), 50);
  EXPECT_EQ(servers.server.database.Run("SELECT EventName || Param01 FROM Log_GameEvent")[0][0],
            "DeleteAccountFail_01");
  servers.fault = {};
  for (int i = 0; i < 4; ++i) Back();
  DeleteAccount();
  EXPECT_TRUE(WaitForWidget("buttonLoginGPG"));  // the player is new, and his account isn't linked any more
  EXPECT_THAT(servers.server.database.Run("SELECT * FROM accounts"), IsEmpty());
  world = nullptr;  // before `servers`, because the world still uses them
}

TEST_F(Accounts, TheNewerOfTwoSavesIsOffered) {
  ServersInMemory servers;
  Start();
  WaitAndTap("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  const auto save = [this](int gems, bool isUploaded) {  // otherwise it is saved to the file
    Owned().CurrencyDictionary[CurrencyType::Gem] = BigInteger(gems);
    UserDataManager::SetLastTouchTime(TimeManager::GetCurrentTime(true));
    NorvaneServiceInfo::Instance()->GameDataSaveServer = false;
    if (isUploaded)
      UserDataSaveCloud::Instance()->SaveToServer(0);
    else
      UserDataSaveCloud::Instance()->SaveData([](Outcome) {});
    world->Step(1);
  };
  for (const bool isNewerUploaded : {true, false}) {
    save(50, !isNewerUploaded);
    save(70, isNewerUploaded);
    OpenPopup("UIPopup_GameData");
    WaitAndTap("Load");
    ASSERT_TRUE(WaitForWidget("Take"));
    EXPECT_EQ(world->Root().Find<Label>("serverDataInfo/text_Jewel")->text, "70") << isNewerUploaded;
    for (const char* popup : {"UIPopup_GameDataLoad", "UIPopup_GameData"}) ClosePopup(popup);
  }
  world = nullptr;  // before `servers`, because the world still uses them
}

TEST_F(Accounts, APlayerWhoWasDeletedOnAnotherDeviceContinuesAsAGuest) {
  ServersInMemory servers;
  Start();
  WaitAndTap("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  SetGold(50), Owned().Save(true);
  const std::string player = NorvaneService::GetUserIndex(), otherDevice = CacheFolder("other");
  Close();
  std::filesystem::copy(DataFolder(), otherDevice, std::filesystem::copy_options::recursive);
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  DeleteAccount();
  EXPECT_TRUE(WaitForWidget("buttonLoginGPG"));
  Close();

  std::filesystem::remove_all(DataFolder());
  std::filesystem::copy(otherDevice, DataFolder(), std::filesystem::copy_options::recursive);
  for (const bool isFirstStart : {true, false}) {
    Start();
    ASSERT_TRUE(Arrive(GameStep::OutGame));
    EXPECT_EQ(IsShown("text_Notify"), isFirstStart);
    EXPECT_EQ(Gold(), 50);
    EXPECT_NE(NorvaneService::GetUserIndex(), player);
    Close();
    EXPECT_THAT(servers.server.database.Run("SELECT * FROM accounts"), IsEmpty());
    EXPECT_THAT(servers.server.database.Query("SELECT * FROM players WHERE key = ?", player), IsEmpty());
  }
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(Accounts, ADeletionIsCompletedIfTheGameIsClosedBeforeTheResponse) {
  ServersInMemory servers;
  for (const bool hasTimedOut : {true, false}) {
    SCOPED_TRACE(hasTimedOut);
    DeleteLocalSave();
    Start();
    WaitAndTap("buttonLoginGPG");
    ASSERT_TRUE(Arrive(GameStep::OutGame));
    SetGold(50), Owned().Save(true);
    servers.fault = [](const std::string& endpoint) {
      return endpoint == "deletePlatformUserID" ? ServersInMemory::AnswerLost : ServersInMemory::None;
    };
    DeleteAccount();
    if (hasTimedOut) world->Step(15);  // the player sees an error, and continues to play
    Close();
    servers.fault = {};
    Start();
    EXPECT_NE(WaitForWidget("buttonLoginGPG"), hasTimedOut);
    EXPECT_EQ(Gold(), hasTimedOut ? 50 : 0);
    Close();
  }
}

TEST_F(Accounts, MissingResponsesDelayTheStartOnlyForSeconds) {
  ServersInMemory servers;
  Start();
  WaitAndTap("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  Close();
  for (const char* firstMissing : {"initGameCheck", "connectPlatformUser", "getGameEnv", "loadUserData"}) {
    SCOPED_TRACE(firstMissing);
    servers.server.database.Run("UPDATE players SET device = 'another'");
    servers.fault = [firstMissing, isServerDown = false](const std::string& endpoint) mutable {
      isServerDown |= endpoint == firstMissing;
      return isServerDown ? ServersInMemory::NotHeard : ServersInMemory::None;
    };
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame, 7));
    // The first request waits for its timeout, and the second one only a second.
    for (const double seconds : {10.1, 1.1}) {
      int resultCount = 0;
      RankDataManager::Instance()->SendTowerFloors([&](const RankScore&) { ++resultCount; });
      world->Step(seconds);
      EXPECT_EQ(resultCount, 1);
    }
    Close();
  }

  servers.server.database.Run("UPDATE players SET device = 'another'");
  servers.fault = [](const std::string& endpoint) {
    return endpoint == "loadUserData" ? ServersInMemory::Trouble : ServersInMemory::None;
  };
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_TRUE(IsShown("text_Notify"));  // tells the player that progress from the other device may be missing
  Close();

  DeleteLocalSave();
  servers.fault = [](const std::string& endpoint) {
    return endpoint == "connectPlatformUser" ? ServersInMemory::Trouble : ServersInMemory::None;
  };
  Start();
  WaitAndTap("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_TRUE(IsShown("text_Notify"));  // tells the player why his save isn't loaded
  Close();
  Start();
  WaitAndTap("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  servers.fault = {};
  EXPECT_TRUE(WaitForWidget("Take"));  // uses the account that the player has chosen before
  world = nullptr;
}

TEST_F(Accounts, AMissingResponseIsReportedToThePlayer) {
  using enum ServersInMemory::Fault;
  ServersInMemory servers;
  Start();
  WaitAndTap("buttonLoginGuest");
  WaitAndTap("UIPopup_GeneralConfirm/Yes");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  RankDataManager::Instance()->RequestRiftGetWeekState(0);
  world->Step(1);
  struct Case {
    const char* popup;
    std::vector<const char*> buttons;
    ServersInMemory::Fault fault;
    const char* text;
  };
  for (const auto& [popup, buttons, fault, text] :
       {Case{"UIPopup_GameAccount", {"buttonLogin", "buttonLoginGPG"}, NotHeard, "Desc_ErrorEnternet"},
        {"UIPopup_GameAccount", {"buttonLogin", "buttonLoginGPG"}, Cut, "Desc_ErrorEnternet"},
        {"UIPopup_GameData", {"buttonSave"}, NotHeard, "Desc_ErrorEnternet"},
        {"UIPopup_InfinityTowerWorldRank", {}, NotHeard, "Desc_ErrorEnternet"},
        {"UIPopup_RiftWorldRank", {}, NotHeard, "Desc_ErrorEnternet"},
        {"UIPopup_SpicyRift", {}, NotHeard, "Desc_ErrorEnternet"}}) {
    SCOPED_TRACE(popup);
    servers.fault = [fault](const std::string&) { return fault; };
    OpenPopup(popup);
    for (const char* button : buttons) WaitAndTap(button);
    for (int i = 0; i < 160 && !IsShown("text_Notify"); ++i) world->Step(0.1);
    ASSERT_TRUE(IsShown("text_Notify"));
    EXPECT_EQ(world->Root().Find<Label>("text_Notify")->text, Translate(text));
    EXPECT_FALSE(IsPopupOpen("UIPopup_NormalLoading"));
    servers.fault = {};
    if (popup == std::string("UIPopup_SpicyRift")) {
      EXPECT_FALSE(IsShown("m_Ranker"));
      world->Step(62);  // the popup repeats its request after a minute
      EXPECT_TRUE(IsShown("m_Ranker"));
    }
    ClosePopup(popup);
    world->Step(6);
  }
  world = nullptr;
}

// The device was offline. Its last uploaded save doesn't contain whether the rift points were sent.
TEST_F(Accounts, TheRiftPointsOfALoadedSaveAreCountedOnce) {
  ServersInMemory servers;
  const auto runFrames = [this] {
    for (int i = 0; i < 30; ++i) {
      world->Frame(0.05);
      Store::Get().FlushAndWait();
    }
  };
  const auto getTotalScore = [&servers] { return servers.server.database.Run("SELECT SUM(score) FROM scores")[0][0]; };
  const auto requestWeek = [&runFrames] { RankDataManager::Instance()->RequestRiftGetWeekState(0), runFrames(); };
  Start();
  WaitAndTap("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  requestWeek();
  for (const int points : {40, 100}) {
    now += 1000;
    UserDataManager::UserRiftData.AddUnsentPoint(points);
    UserDataSaveCloud::Instance()->SaveToServer(0);
    runFrames();
    if (points == 40) requestWeek();
  }
  const std::string uploadedSave = servers.server.database.Run("SELECT save FROM players")[0][0];
  requestWeek();
  EXPECT_EQ(getTotalScore(), "140");
  Close();
  for (const int countedPoints : {140, 40}) {  // with or without the points of the last battle
    servers.server.database.Query("UPDATE players SET save = ?", uploadedSave);
    servers.server.database.Query("UPDATE scores SET score = ?", int64_t(countedPoints));
    servers.server.database.Query("DELETE FROM gains WHERE points > ?", int64_t(countedPoints - 40));
    DeleteLocalSave();
    Start();
    WaitAndTap("buttonLoginGPG");
    WaitAndTap("Take");
    ASSERT_TRUE(Arrive(GameStep::OutGame));
    now += 1000;
    requestWeek();
    EXPECT_EQ(getTotalScore(), "140") << countedPoints;
    Close();
  }
}
}  // namespace
