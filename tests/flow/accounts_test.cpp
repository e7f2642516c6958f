// Saves and accounts, with the screens of the whole program.
#include <filesystem>
#include <functional>
#include <optional>
#include <utility>

#include "engine/base/encoding.h"
#include "engine/view/clip.h"
#include "engine/view/widgets/text_field.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/scene_changer.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "platform/login_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "program.h"
#include "tables/language.h"
#include "tests/net/servers_in_memory.h"

using testing::IsEmpty;

namespace {
struct Accounts : ProgramTest {
  bool WaitForWidget(const char* widget) {  // runs frames until the widget can be tapped
    for (int i = 0; i < 100 && !IsShown(widget); ++i) world->PlayFor(0.1);
    world->PlayFor(0.6);
    return IsShown(widget);
  }
  void WaitAndTap(const char* widget) {
    ASSERT_TRUE(WaitForWidget(widget)) << widget;
    Tap(widget);
  }
  void StartAndLogIn() {
    Start();
    WaitAndTap("buttonLoginGPG");
    ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  }
  void StartAsGuest() {
    Start();
    WaitAndTap("buttonLoginGuest");
    WaitAndTap("UIPopup_GeneralConfirm/Yes");
    ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  }
  // Reloads the game while it waits for the responses to the requests that `sendRequests` sends. They arrive in the
  // short time in which the player's data isn't loaded yet.
  void DelayRequestsUntilReload(ServersInMemory& servers, const std::function<void()>& sendRequests) {
    servers.getFault = [](const std::string&) { return ServersInMemory::RequestDelayed; };
    sendRequests();
    servers.getFault = {};
    SceneChanger::Get().ReloadGame();
    for (const bool isManagerCreated : {false, true}) {
      for (int i = 0; i < 100 && UserDataManager::IsInstance() != isManagerCreated; ++i) world->PlayFrame(0.02);
      RankDataManager::Instance()->RequestRiftGetWeekState(0);  // a timer may do this at any time
    }
    EXPECT_THAT(errors, IsEmpty());
    for (const auto& sendLateRequest : std::exchange(servers.delayedCalls, {})) sendLateRequest();
  }
  void DeleteLocalSave() {  // as on another device with the same settings
    for (const char* file : {"store", "store.previous", "store.key", "store.key.copy"})
      std::filesystem::remove(GetDataPath(file));
  }
  void DeleteAccount() {
    OpenPopup("UIPopup_GameAccount");
    WaitAndTap("Delete");
    WaitAndTap("Continue");
    ASSERT_TRUE(WaitForWidget("m_txt_Input"));
    Tap("UIPopup_GameAccountDeleteConfirm/OK");  // the confirmation number isn't entered yet
    world->PlayFor(0.1);
    EXPECT_FALSE(IsPopupOpen("UIPopup_GeneralConfirm"));
    EXPECT_TRUE(world->Root().Find("m_txt_Number")->Get<ClipPlayer>()->IsPlaying());  // the number shakes as an error
    world->Root().Find<TextField>("m_txt_Input")->SetText(world->Root().Find<Label>("m_txt_Number")->text);
    WaitAndTap("UIPopup_GameAccountDeleteConfirm/OK");
    WaitAndTap("UIPopup_GeneralConfirm/Yes");
    world->PlayFor(2);
  }
  static void SetGold(int gold) { ResourceData().CurrencyDictionary[CurrencyType::Gold] = BigInteger(gold); }
};

TEST_F(Accounts, WithoutServersASaveCanBeLoadedFromTheFileAndDeleted) {
  Start();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));  // no login is needed
  SetGold(50);
  OpenPopup("UIPopup_GameData");
  EXPECT_FALSE(IsShown("stateLogout"));
  WaitAndTap("buttonSave");
  EXPECT_TRUE(WaitForWidget("buttonSaveWait"));
  EXPECT_EQ(world->Root().Find<Label>("text_SaveTimeRemain")->text, "59");
  SetGold(7);
  WaitAndTap("Load");
  WaitAndTap("keepLocalButton");
  EXPECT_FALSE(WaitForWidget("UIPopup_GeneralConfirm"));  // the loaded save isn't changed, so no confirmation is needed
  WaitAndTap("Load");
  WaitAndTap("Take");
  WaitAndTap("UIPopup_GeneralConfirm/Yes");
  world->PlayFor(0.5);
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_EQ(GetGold(), 50);

  const std::string player = NorvaneService::GetUserIndex();
  DeleteAccount();
  EXPECT_TRUE(RunUntilLoaded(GameStep::InGame));  // a new player starts with his first battle
  EXPECT_EQ(GetGold(), 0);
  EXPECT_NE(NorvaneService::GetUserIndex(), player);
  EXPECT_FALSE(std::filesystem::exists(GetDataPath("kelvaro_save")));
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(Accounts, EachChoiceBetweenTwoSavesHasItsResult) {
  Start();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  UserDataServer localSave = UserDataServer::DescribeLocalSave(), otherSave = localSave;
  localSave.name = "Here", otherSave.name = "There";
  for (const auto& [widget, expectedChoice, textKey] :
       {std::tuple("keepLocalButton", 0, "Desc_KeepThis"), {"Take", 1, "Desc_TakeThis"}}) {
    int choice = -1;
    OpenPopup<UIPopup_GameDataSelect>(SaveChoice{localSave, otherSave, false, [&choice](int code) { choice = code; }});
    ASSERT_TRUE(WaitForWidget(widget));
    EXPECT_EQ(world->Root().Find<Label>(widget)->text, Translate(textKey));
    Tap(widget);
    WaitAndTap("UIPopup_GeneralConfirm/Yes");
    world->PlayFor(0.5);
    EXPECT_EQ(choice, expectedChoice) << widget;
    ClosePopup("UIPopup_GameDataSelect");
    world->PlayFor(0.5);
  }
}

TEST_F(Accounts, ASecondDeviceLoadsTheSaveAndItsMails) {
  ServersInMemory servers;
  const auto sendMail = [&servers](const char* items) {
    servers.server.database.Query("INSERT INTO mails (player, items) VALUES (?, ?)", NorvaneService::GetUserIndex(),
                                  items);
  };
  StartAndLogIn();
  SetGold(50);
  sendMail("1 2 100");
  CloseProgram();
  DeleteLocalSave();
  Start();
  ASSERT_TRUE(WaitForWidget("buttonLoginGPG"));
  sendMail("1 2 999");  // for the new player, whose save is rejected
  Tap("buttonLoginGPG");
  WaitAndTap("Take");  // this device has no progress yet, so no confirmation is needed
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_EQ(GetGold(), 50);
  const std::vector<MailRewardInfoData> mails = NorvaneServiceInfo::GetUnclaimedMails();
  ASSERT_EQ(mails.size(), 1);
  EXPECT_EQ(mails[0].RewardList[0].RewardAmount, 100);
  EXPECT_THAT(errors, IsEmpty());

  for (const auto& [fault, textKey] :
       {std::pair(ServersInMemory::ServerError, "Desc_ErrorEnternet"), {ServersInMemory::None, "Desc_NotData"}}) {
    SCOPED_TRACE(textKey);
    servers.server.database.Run("UPDATE players SET save = ''");
    servers.getFault = [fault](const std::string& endpoint) {
      return endpoint == "loadUserData" ? fault : ServersInMemory::None;
    };
    OpenPopup("UIPopup_GameData");
    WaitAndTap("Load");
    ASSERT_TRUE(WaitForWidget("text_Notify"));
    EXPECT_EQ(world->Root().Find<Label>("text_Notify")->text, Translate(textKey));
    ClosePopup("UIPopup_GameData"), ClosePopup("UIPopup_GeneralNotify");
    world->PlayFor(1);
  }

  servers.server.database.Run("INSERT INTO switches VALUES ('BigQLog', 100)");
  NorvaneServiceInfo::Instance()->UseBigQueryLog = 100;
  servers.getFault = [](const std::string& endpoint) {
    return endpoint == "deletePlatformUserID" ? ServersInMemory::RequestLost : ServersInMemory::None;
  };
  DeleteAccount();
  world->PlayFor(15);
  EXPECT_EQ(GetGold(), 50);
  EXPECT_EQ(servers.server.database.Run("SELECT EventName || Param01 FROM Log_GameEvent")[0][0],
            "DeleteAccountFail_01");
  servers.getFault = {};
  for (int i = 0; i < 4; ++i) PressBackKey();
  DeleteAccount();
  EXPECT_TRUE(WaitForWidget("buttonLoginGPG"));  // the player is new, and his account isn't linked any more
  EXPECT_THAT(servers.server.database.Run("SELECT * FROM accounts"), IsEmpty());
  world = nullptr;  // before `servers`, because the world still uses them
}

// The support has restored an old save under a new key. The player accepts this save, but the request that moves his
// account to the new key gets lost. Another device has uploaded a save that the player's device doesn't know.
TEST_F(Accounts, ASaveFromTheSupportIsntLostWithARequest) {
  ServersInMemory servers;
  Database& database = servers.server.database;
  StartAndLogIn();
  SetGold(50), ResourceData().Save(true);
  const std::string player = NorvaneService::GetUserIndex(), restoredPlayer = NorvaneService::GenUserKey();
  CloseProgram();
  database.Query("INSERT INTO players (key, save, came) SELECT ?, save, came FROM players", restoredPlayer);
  Start();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  SetGold(7), ResourceData().Save(true);
  CloseProgram();
  const std::string lostSave = database.Query("SELECT save FROM players WHERE key = ?", player)[0][0];
  database.Query("UPDATE players SET switchTo = ?, save = ? WHERE key = ?", restoredPlayer,
                 Gzip(*Ungzip(lostSave) + "\n"), player);
  servers.getFault = [hasFailed = false](const std::string& endpoint) mutable {
    return endpoint == "updatePlatformUserInfo" && !std::exchange(hasFailed, true) ? ServersInMemory::RequestLost
                                                                                   : ServersInMemory::None;
  };
  Start();
  WaitAndTap("Take");
  WaitAndTap("UIPopup_GeneralConfirm/Yes");
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame, 30));
  EXPECT_EQ(GetGold(), 50);
  world->PlayFor(20);
  EXPECT_FALSE(IsPopupOpen("UIPopup_GameDataSelect"));
  EXPECT_EQ(NorvaneService::GetUserIndex(), restoredPlayer);
  EXPECT_EQ(database.Run("SELECT player FROM accounts")[0][0], restoredPlayer);
  CloseProgram();
}

// The server has two newer saves: one of the new game that the guest has begun on the new computer, and one that the
// old computer has uploaded at its end.
TEST_F(Accounts, AGuestLoadsHisBackupOnANewComputer) {
  ServersInMemory servers;
  StartAsGuest();
  UserDataManager::SetLevel(5);
  UserDataSaveCloud::Instance()->SaveData([](Outcome) {});
  world->PlayFor(1);
  SetGold(50);
  CloseProgram();
  DeleteLocalSave();
  clockOffset += TimeManager::Day;
  StartAsGuest();
  OpenPopup("UIPopup_GameData");
  WaitAndTap("buttonSave");
  world->PlayFor(0.5);                      // "No" ignores early taps
  WaitAndTap("UIPopup_GeneralConfirm/No");  // "Yes" would replace the backup by the new game
  WaitAndTap("Load");
  WaitAndTap("Take");
  WaitAndTap("UIPopup_GeneralConfirm/Yes");
  world->PlayFor(0.5);
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));  // without a question about the old computer
  EXPECT_EQ(GetGold(), 50);

  // If only the player's key has changed, "Save" doesn't ask.
  NorvaneService::SetUserIndex(NorvaneService::GenUserKey());
  OpenPopup("UIPopup_GameData");
  WaitAndTap("buttonSave");
  EXPECT_TRUE(WaitForWidget("buttonSaveWait"));
  world = nullptr;  // before `servers`, because the world still uses them
}

TEST_F(Accounts, TheNewerOfTwoSavesIsOffered) {
  ServersInMemory servers;
  StartAndLogIn();
  const auto save = [this](int gems, bool isUploaded) {  // otherwise it is saved to the file
    ResourceData().CurrencyDictionary[CurrencyType::Gem] = BigInteger(gems);
    UserDataManager::SetLastTouchTime(TimeManager::GetCurrentTime(true));
    NorvaneServiceInfo::Instance()->GameDataSaveServer = false;
    if (isUploaded)
      UserDataSaveCloud::Instance()->SaveToServer(UploadPurpose::OtherDevices);
    else
      UserDataSaveCloud::Instance()->SaveData([](Outcome) {});
    world->PlayFor(1);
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

// The file is only offered if the server has no newer save, or if it doesn't respond: it may have been switched off for
// good.
TEST_F(Accounts, TheFileIsOfferedIfTheServerHasNoNewerSave) {
  ServersInMemory servers;
  StartAndLogIn();
  const auto play = [this](int gems) {
    ResourceData().CurrencyDictionary[CurrencyType::Gem] = BigInteger(gems);
    UserDataManager::SetLastTouchTime(TimeManager::GetCurrentTime(true));
  };
  play(50);
  clockOffset += 3 * TimeManager::Day;  // the computer's clock is wrong while the player saves
  play(50);
  UserDataSaveCloud::Instance()->SaveData([](Outcome) {});
  world->PlayFor(1);
  clockOffset -= 3 * TimeManager::Day;
  play(70);
  UserDataSaveCloud::Instance()->SaveToServer(UploadPurpose::OtherDevices);
  world->PlayFor(1);
  OpenPopup("UIPopup_GameData");
  WaitAndTap("Load");
  ASSERT_TRUE(WaitForWidget("Take"));
  EXPECT_EQ(world->Root().Find<Label>("serverDataInfo/text_Jewel")->text, "70");
  ClosePopup("UIPopup_GameDataLoad");
  servers.getFault = [](const std::string&) { return ServersInMemory::RequestLost; };
  WaitAndTap("Load");
  world->PlayFor(20);
  ASSERT_TRUE(WaitForWidget("Take"));
  EXPECT_EQ(world->Root().Find<Label>("serverDataInfo/text_Jewel")->text, "50");
  world = nullptr;  // before `servers`, because the world still uses them
}

TEST_F(Accounts, APlayerWhoWasDeletedOnAnotherDeviceContinuesAsAGuest) {
  ServersInMemory servers;
  StartAndLogIn();
  SetGold(50), ResourceData().Save(true);
  const std::string player = NorvaneService::GetUserIndex(), otherDevice = GetCachePath("other");
  CloseProgram();
  std::filesystem::copy(GetDataPath(), otherDevice, std::filesystem::copy_options::recursive);
  Start();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  DeleteAccount();
  EXPECT_TRUE(WaitForWidget("buttonLoginGPG"));
  CloseProgram();

  std::filesystem::remove_all(GetDataPath());
  std::filesystem::copy(otherDevice, GetDataPath(), std::filesystem::copy_options::recursive);
  for (const bool isFirstStart : {true, false}) {
    Start();
    ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
    EXPECT_EQ(IsShown("text_Notify"), isFirstStart);
    EXPECT_EQ(GetGold(), 50);
    EXPECT_NE(NorvaneService::GetUserIndex(), player);
    CloseProgram();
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
    StartAndLogIn();
    SetGold(50), ResourceData().Save(true);
    servers.getFault = [](const std::string& endpoint) {
      return endpoint == "deletePlatformUserID" ? ServersInMemory::ResponseLost : ServersInMemory::None;
    };
    DeleteAccount();
    if (hasTimedOut) world->PlayFor(15);  // the player sees an error, and continues to play
    CloseProgram();
    servers.getFault = {};
    Start();
    EXPECT_NE(WaitForWidget("buttonLoginGPG"), hasTimedOut);
    EXPECT_EQ(GetGold(), hasTimedOut ? 50 : 0);
    CloseProgram();
  }
}

TEST_F(Accounts, ADeletionMayFailWhileTheGameReloads) {
  ServersInMemory servers;
  StartAndLogIn();
  SetGold(50), ResourceData().Save(true);
  world->PlayFor(1);
  servers.getFault = [](const std::string&) { return ServersInMemory::RequestLost; };
  int resultCount = 0;
  PlatformLoginManager::Instance()->DeleteAccount([&resultCount](Outcome outcome) {
    ++resultCount;
    EXPECT_EQ(outcome, Outcome::NoResponse);
    EXPECT_FALSE(UserDataManager::IsInstance());
  });
  world->PlayFor(14);  // a second before the timeout of the deletion
  SceneChanger::Get().ReloadGame();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_EQ(resultCount, 1);
  EXPECT_EQ(GetGold(), 50);
  world = nullptr;  // before `servers`, because the world still uses them
}

TEST_F(Accounts, ADeletionAlsoRemovesDataThatWasReloadedBeforeTheResponse) {
  ServersInMemory servers;
  StartAndLogIn();
  SetGold(50), ResourceData().Save(true);
  world->PlayFor(1);
  servers.getFault = [](const std::string& endpoint) {
    return endpoint == "deletePlatformUserID" ? ServersInMemory::RequestDelayed : ServersInMemory::None;
  };
  PlatformLoginManager::Instance()->DeleteAccount({});
  world->PlayFor(0.1);
  SceneChanger::Get().ReloadGame();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_EQ(GetGold(), 50);
  servers.getFault = {};
  for (const auto& sendLateRequest : std::exchange(servers.delayedCalls, {})) sendLateRequest();
  EXPECT_TRUE(WaitForWidget("buttonLoginGPG"));
  EXPECT_EQ(GetGold(), 0);
  world = nullptr;  // before `servers`, because the world still uses them
}

TEST_F(Accounts, AReloadNeverLetsAnEmptySaveReplaceTheServersSave) {
  ServersInMemory servers;
  StartAsGuest();
  UserDataSaveCloud& cloud = *UserDataSaveCloud::Instance();
  std::optional<Outcome> outcome;
  const auto replaceSave = [&] { cloud.ReplaceServerSave([&outcome](Outcome result) { outcome = result; }); };
  const auto replaceSaveAfterAnotherUpload = [&] {
    cloud.SaveToServer(UploadPurpose::PlayerSupport);
    replaceSave();
  };
  const auto linkAccount = [&outcome] {  // then uploads the save, but doesn't report the outcome of the upload
    outcome = Outcome::Refused;
    PlatformLoginManager::Instance()->CheckAccountLogin(LoginType::platform, [](SaveConflictResult) {});
  };
  const auto getServerSave = [&servers] { return servers.server.database.Run("SELECT save FROM players")[0][0]; };
  for (const std::function<void()>& startUpload :
       {std::function<void()>(replaceSave), {replaceSaveAfterAnotherUpload}, {linkAccount}}) {
    world->PlayFor(1);
    const std::string previousSave = getServerSave();
    outcome.reset();
    DelayRequestsUntilReload(servers, startUpload);
    world->PlayFor(0.1);
    EXPECT_EQ(outcome, Outcome::Refused);
    EXPECT_TRUE(getServerSave() == previousSave);
    ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  }
  EXPECT_TRUE(PlatformLoginManager::GetAccountLink());
  world = nullptr;  // before `servers`, because the world still uses them
}

// The profile is uploaded at most once a minute.
TEST_F(Accounts, AReloadNeverLetsAnEmptyProfileReplaceThePlayersProfile) {
  ServersInMemory servers;
  StartAndLogIn();
  UserDataManager::AddClearStage(3, 1);  // unlocks a leaderboard
  const auto updateProfile = [] { RankDataManager::Instance()->RequestUpdateUserInfo(); };
  updateProfile();
  world->PlayFor(1);
  const auto getProfile = [&servers] {
    return Ungzip(*FromBase64(servers.server.database.Run("SELECT profile FROM players")[0][0])).value_or("");
  };
  const std::string name = UserDataManager::Name();
  EXPECT_THAT(getProfile(), testing::HasSubstr(name));
  DelayRequestsUntilReload(servers, updateProfile);
  world->Quit();  // sends the delayed profile only if the player's data is already loaded
  EXPECT_THAT(getProfile(), testing::HasSubstr(name));
  world->PlayFrame(60);
  world->PlayFrame(0.02);
  EXPECT_THAT(getProfile(), testing::HasSubstr(name));
  world = nullptr;  // before `servers`, because the world still uses them
}

// Otherwise, the player would see an empty save of this device, or load a save that is then deleted, too.
TEST_F(Accounts, ASaveOfAnotherDeviceIsOfferedOnlyWhileTheLocalSaveIsLoaded) {
  ServersInMemory servers;
  StartAndLogIn();
  world->PlayFor(1);
  const std::string save = servers.server.database.Run("SELECT save FROM players")[0][0],
                    saveOfOtherDevice = Gzip(*Ungzip(save) + "\n");
  servers.server.database.Query("UPDATE players SET device = 'another', save = ?", saveOfOtherDevice);
  const auto checkDevice = [] { PlatformLoginManager::Instance()->CheckDevice([](SaveConflictResult) {}); };
  DelayRequestsUntilReload(servers, checkDevice);
  ASSERT_TRUE(WaitForWidget("UIPopup_DeviceChange"));
  EXPECT_EQ(world->Root().Find<Label>("localDataInfo/text_Name")->text, UserDataManager::Name());
  ClosePopup("UIPopup_DeviceChange");
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));

  for (const bool isDeleted : {false, true}) {
    SCOPED_TRACE(isDeleted);
    PlatformLoginManager::Instance()->ResetPostponedSaveChoices();
    servers.getFault = [](const std::string& endpoint) {
      return endpoint == "deletePlatformUserID" ? ServersInMemory::RequestDelayed : ServersInMemory::None;
    };
    PlatformLoginManager::Instance()->DeleteAccount([](Outcome outcome) {
      if (outcome == Outcome::Done) SceneChanger::Get().ReloadGame();
    });
    checkDevice();
    world->PlayFor(1);
    EXPECT_FALSE(IsPopupOpen("UIPopup_DeviceChange"));
    const auto lateRequests = std::exchange(servers.delayedCalls, {});
    servers.getFault = {};
    if (isDeleted) lateRequests.at(0)();
    world->PlayFor(15);
    EXPECT_EQ(IsPopupOpen("UIPopup_DeviceChange"), !isDeleted);
    ClosePopup("UIPopup_DeviceChange");
    world->PlayFor(1);
  }
  EXPECT_TRUE(IsShown("buttonLoginGPG"));  // the player is new
  world = nullptr;                         // before `servers`, because the world still uses them
}

TEST_F(Accounts, MissingResponsesDelayTheStartOnlyForSeconds) {
  ServersInMemory servers;
  StartAndLogIn();
  CloseProgram();
  for (const char* firstMissing : {"initGameCheck", "connectPlatformUser", "getGameEnv", "loadUserData"}) {
    SCOPED_TRACE(firstMissing);
    servers.server.database.Run("UPDATE players SET device = 'another'");
    servers.getFault = [firstMissing, isServerDown = false](const std::string& endpoint) mutable {
      isServerDown |= endpoint == firstMissing;
      return isServerDown ? ServersInMemory::RequestLost : ServersInMemory::None;
    };
    Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame, 7));
    // The first request waits for its timeout, and the second one only a second.
    for (const double seconds : {10.1, 1.1}) {
      int resultCount = 0;
      RankDataManager::Instance()->SendTowerFloors([&](const RankScore&) { ++resultCount; });
      world->PlayFor(seconds);
      EXPECT_EQ(resultCount, 1);
    }
    CloseProgram();
  }

  servers.server.database.Run("UPDATE players SET device = 'another'");
  servers.getFault = [](const std::string& endpoint) {
    return endpoint == "loadUserData" ? ServersInMemory::ServerError : ServersInMemory::None;
  };
  Start();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_TRUE(IsShown("text_Notify"));  // tells the player that progress from the other device may be missing
  CloseProgram();

  DeleteLocalSave();
  servers.getFault = [](const std::string& endpoint) {
    return endpoint == "connectPlatformUser" ? ServersInMemory::ServerError : ServersInMemory::None;
  };
  StartAndLogIn();
  EXPECT_TRUE(IsShown("text_Notify"));  // tells the player why his save isn't loaded
  CloseProgram();
  StartAndLogIn();
  servers.getFault = {};
  EXPECT_TRUE(WaitForWidget("Take"));  // uses the account that the player has chosen before
  world = nullptr;
}

TEST_F(Accounts, AMissingResponseIsReportedToThePlayer) {
  using enum ServersInMemory::Fault;
  ServersInMemory servers;
  StartAsGuest();
  RankDataManager::Instance()->RequestRiftGetWeekState(0);
  world->PlayFor(1);
  struct Case {
    const char* popup;
    std::vector<const char*> buttons;
    ServersInMemory::Fault fault;
    const char* text;
  };
  for (const auto& [popup, buttons, fault, text] :
       {Case{"UIPopup_GameAccount", {"buttonLogin", "buttonLoginGPG"}, RequestLost, "Desc_ErrorEnternet"},
        {"UIPopup_GameAccount", {"buttonLogin", "buttonLoginGPG"}, ResponseCutOff, "Desc_ErrorEnternet"},
        {"UIPopup_GameData", {"buttonSave"}, RequestLost, "Desc_ErrorEnternet"},
        {"UIPopup_InfinityTowerWorldRank", {}, RequestLost, "Desc_ErrorEnternet"},
        {"UIPopup_RiftWorldRank", {}, RequestLost, "Desc_ErrorEnternet"},
        {"UIPopup_SpicyRift", {}, RequestLost, "Desc_ErrorEnternet"}}) {
    SCOPED_TRACE(popup);
    servers.getFault = [fault](const std::string&) { return fault; };
    OpenPopup(popup);
    for (const char* button : buttons) WaitAndTap(button);
    for (int i = 0; i < 160 && !IsShown("text_Notify"); ++i) world->PlayFor(0.1);
    ASSERT_TRUE(IsShown("text_Notify"));
    EXPECT_EQ(world->Root().Find<Label>("text_Notify")->text, Translate(text));
    EXPECT_FALSE(IsPopupOpen("UIPopup_NormalLoading"));
    servers.getFault = {};
    if (popup == std::string("UIPopup_SpicyRift")) {
      EXPECT_FALSE(IsShown("m_Ranker"));
      world->PlayFor(62);  // the popup repeats its request after a minute
      EXPECT_TRUE(IsShown("m_Ranker"));
    }
    ClosePopup(popup);
    world->PlayFor(6);
  }
  world = nullptr;
}

// The device was offline. Its last uploaded save doesn't contain whether the rift points were sent.
TEST_F(Accounts, TheRiftPointsOfALoadedSaveAreCountedOnce) {
  ServersInMemory servers;
  const auto runFrames = [this] {
    for (int i = 0; i < 30; ++i) {
      world->PlayFrame(0.05);
      KeyValueStore::Get().FlushAndWait();
    }
  };
  const auto getTotalScore = [&servers] { return servers.server.database.Run("SELECT SUM(score) FROM scores")[0][0]; };
  const auto requestWeek = [&runFrames] { RankDataManager::Instance()->RequestRiftGetWeekState(0), runFrames(); };
  StartAndLogIn();
  requestWeek();
  for (const int points : {40, 100}) {
    clockOffset += 1000;
    UserDataManager::UserRiftData.BeginBattle(), UserDataManager::UserRiftData.AddUnsentPoint(points);
    UserDataSaveCloud::Instance()->SaveToServer(UploadPurpose::OtherDevices);
    runFrames();
    if (points == 40) requestWeek();
  }
  const std::string uploadedSave = servers.server.database.Run("SELECT save FROM players")[0][0];
  requestWeek();
  EXPECT_EQ(getTotalScore(), "140");
  CloseProgram();
  for (const int countedPoints : {140, 40}) {  // with or without the points of the last battle
    servers.server.database.Query("UPDATE players SET save = ?", uploadedSave);
    servers.server.database.Query("UPDATE scores SET score = ?", int64_t(countedPoints));
    servers.server.database.Query("DELETE FROM gains WHERE points > ?", int64_t(countedPoints - 40));
    DeleteLocalSave();
    Start();
    WaitAndTap("buttonLoginGPG");
    WaitAndTap("Take");
    ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
    clockOffset += 1000;
    requestWeek();
    EXPECT_EQ(getTotalScore(), "140") << countedPoints;
    CloseProgram();
  }
}
}  // namespace
