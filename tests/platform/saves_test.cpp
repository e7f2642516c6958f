// Saves of one player on two devices, which are exchanged over the real server.
#include <fmt/ranges.h>
#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <map>
#include <ranges>
#include <set>
#include <thread>

#include "engine/base/encoding.h"
#include "engine/base/random.h"
#include "foundation/runtime/popups.h"
#include "net/norvane_service.h"
#include "net/norvane_service_info.h"
#include "net/rank_data_manager.h"
#include "platform/login_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/rules/rift_result.h"
#include "tables/dungeon.h"
#include "tests/net/servers_in_memory.h"
#include "tests/playerdata/game.h"
#include "tools/server/http_server.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Player = UserDataManager;

namespace {
// Starts and ends the game on several devices, without scenes and menus. Each call of Play makes a new play session
// with a number, and names the player after it. So the player's name shows which sessions a save contains.
struct TwoDevices : testing::Test {
  using PlaySessions = std::set<std::string>;
  enum Choice { KeepSave, LoadOtherSave, ClosePopup, PlayAsGuest };

  TwoDevices() {
    Popups::Get().open = [this](std::string_view name, const std::any& arguments) {
      if (name == "UIPopup_GeneralNotify" || name == "UIPopup_NormalLoading") return;
      openPopup = name;
      openedPopups.push_back(openPopup);
      const auto* saveArguments = std::any_cast<std::tuple<SaveChoice>>(&arguments);
      const SaveChoice* saves = saveArguments ? &std::get<0>(*saveArguments) : nullptr;
      canClose = saves && saves->canClose;
      if (saves && saves->localSave) isOtherNewer = saves->localSave->GetTimestamp() < saves->otherSave.GetTimestamp();
      const Choice choice = choose(openPopup);
      if (choice == ClosePopup) {
        openPopup.clear();
      } else if (!saves) {
        const int loginChoice = choice == PlayAsGuest ? guestLogin : int(LoginType::platform);
        std::get<1>(std::any_cast<PopupArguments<UIPopup_GameLogin>>(arguments))(loginChoice);
      } else {
        const PlaySessions localSessions = history[Player::Name()], otherSessions = history[saves->otherSave.name];
        if (choice == LoadOtherSave) {
          AddAbandonedRewards(GetCrystals(), saves->otherSave.crystal);
          AddAbandonedSessions(localSessions, otherSessions);
        } else {
          AddAbandonedRewards(saves->otherSave.crystal, GetCrystals());
          AddAbandonedSessions(otherSessions, localSessions);
        }
        saves->onChosen(choice == LoadOtherSave);
      }
    };
    servers.server.maxNewPlayersPerMinute = 1'000'000;
    Popups::Get().close = [this](std::string_view name) { openPopup = openPopup == name ? "" : openPopup; };
    Popups::Get().isOpen = [this](std::string_view name) { return openPopup == name; };
  }
  ~TwoDevices() override { game.world = nullptr; }  // before `servers`, because the world still uses them

  void AddAbandonedSessions(const PlaySessions& oldSessions, const PlaySessions& newSessions) {
    for (const std::string& session : oldSessions)
      if (!newSessions.contains(session)) abandonedSessions.insert(session);
  }

  // The n-th reward adds 4^n crystals. So the number of crystals shows how often each reward was received.
  static BigInteger GetCrystals() { return Player::UserResourceData.GetRealCurrency(CurrencyType::Crystal); }
  static int CountReward(int reward, const BigInteger& crystals) { return crystals.ToInt() >> 2 * reward & 3; }
  void SendMailReward() {
    servers.server.database.Query("INSERT INTO mails (items, gift, until) VALUES (?, 1, 4000000000)",
                                  fmt::format("1 {} {}", int(CurrencyType::Crystal), 1 << 2 * rewardCount++));
  }
  void AddAbandonedRewards(const BigInteger& oldCrystals, const BigInteger& newCrystals) {
    for (int reward = 0; reward < rewardCount; ++reward)
      if (CountReward(reward, oldCrystals) > CountReward(reward, newCrystals)) abandonedRewards.insert(reward);
  }
  void RunFrames(int frames) {  // and writes the save after each
    for (; frames > 0; --frames) game.world->PlayFor(0.1), KeyValueStore::Get().FlushAndWait();
  }

  // ---- switching between the devices ----
  // Exchanges the data folder for that of another device.
  void SwitchToDevice(int newDevice) {
    const std::string root = std::filesystem::path(GetDataPath()).parent_path(), dataFolder = GetDataPath();
    std::filesystem::rename(dataFolder, root + "/device" + std::to_string(currentDevice));
    const std::string newFolder = root + "/device" + std::to_string(currentDevice = newDevice);
    if (std::filesystem::exists(newFolder)) std::filesystem::rename(newFolder, dataFolder);
  }

  template <class T = SaveConflictResult, class Request>
  T WaitForResult(const Request& request) {
    ::Future<T> result;
    request(result);
    for (int i = 0; i < 1000 && !result.HasValue(); ++i) {
      if (!transport) std::this_thread::sleep_for(std::chrono::milliseconds(2));
      game.world->PlayFor(0.1);
    }
    EXPECT_TRUE(result.HasValue());
    return result.HasValue() ? result.Get() : T();
  }
  static PlatformLoginManager& LoginManager() { return *PlatformLoginManager::Instance(); }
  static UserDataSaveCloud& Cloud() { return *UserDataSaveCloud::Instance(); }

  void Start() {
    game.Start();
    Object& managers = game.world->Root().AddChild("Managers");
    managers.Add<NorvaneService>(), managers.Add<NorvaneServiceInfo>(), managers.Add<GooglePlayGame>();
    managers.Add<PlatformLoginManager>(), managers.Add<UserDataSaveCloud>();
    WaitForResult<bool>([](auto result) { GooglePlayGame::Instance()->Login(result); });
    WaitForResult<bool>([](auto result) {
      NorvaneService::Instance()->RequestInitGameInfo(
          false, [result](const auto* info) { result(info != nullptr); }, 0);
    });
    CheckSavesAndFinishStart();
  }
  // Checks the accounts and devices as the game does at its start, and completes the loading.
  void CheckSavesAndFinishStart() {
    Session::Current().IsLoading = true;
    if (Player::Name().starts_with("Chef")) Play();  // names a new player after his first session
    while (WaitForResult([](auto result) { LoginManager().CheckPlatformLogin(result); }) ==
               SaveConflictResult::OtherSaveLoaded ||
           WaitForResult([](auto result) { LoginManager().CheckDevice(result); }) ==
               SaveConflictResult::OtherSaveLoaded) {
      WaitForResult<Outcome>([](auto result) { LoginManager().UpdateDevice(result); });
      Player::Instance()->Load();
    }
    Session::Current().IsLoading = false;
    game.LoadComplete();
    KeyValueStore::Get().SetInt("First", 1);
    NorvaneServiceInfo::Instance()->ApplyReceivedServerData();
    Cloud().CheckSaveInterval(false, false);
  }
  void Play() {
    PlaySessions sessions = history[Player::Name()];
    const std::string session = std::to_string(++lastSession);
    sessions.insert(session);
    history[session] = std::move(sessions);
    Player::SetName(session);
    Player::SetLastTouchTime(TimeManager::GetCurrentTime(true));
    Player::Instance()->SaveAll();
    KeyValueStore::Get().FlushInBackground();
  }
  void QuitGame() { game.Stop(); }
  void StartOnDevice(int newDevice) { SwitchToDevice(newDevice), Start(); }
  // Changes a text in the settings of the current device.
  void ChangeSetting(const std::string& from, const std::string& to) {
    std::string text = settings;
    WriteFile(GetDataPath("settings.json"), text.replace(text.find(from), from.size(), to));
    Settings::Get().Open(GetDataPath("settings.json"));
  }

  // Returns the names of the saves on the server, by the keys of their players.
  std::map<std::string, std::string> GetServerSaves() {
    std::map<std::string, std::string> saves;
    for (const auto& row : servers.server.database.Run("SELECT key, save FROM players WHERE length(save) > 0")) {
      const std::string text = Ungzip(row[1]).value_or("");
      saves[row[0]] = text.substr(9, text.find('"', 9) - 9);
    }
    return saves;
  }
  std::string GetSaveOfAccount() {  // of the account of both devices' games service
    const auto owner = servers.server.database.Run("SELECT player FROM accounts");
    return owner.empty() ? "" : GetServerSaves()[owner[0][0]];
  }

  GameFixture game;
  ServersInMemory servers;
  const std::string settings = ReadFile(GetDataPath("settings.json")).value_or("");
  // The number of random runs. The environment variable RANDOM_RUNS sets it, for tests with more runs after a change of
  // the rules.
  const int randomRuns = std::atoi(std::getenv("RANDOM_RUNS") ? std::getenv("RANDOM_RUNS") : "60");
  int currentDevice = 0, lastSession = 0;
  std::string openPopup;
  bool canClose = false, isOtherNewer = false;  // of the last popup with a choice between two saves
  std::vector<std::string> openedPopups;
  std::function<Choice(const std::string& popup)> choose = [](const std::string&) { return LoadOtherSave; };
  std::map<std::string, PlaySessions> history;  // the sessions that a save contains, by its name
  PlaySessions abandonedSessions;               // sessions that are only in saves which the player has rejected
  std::set<int> abandonedRewards;
  int rewardCount = 0;
};

TEST_F(TwoDevices, WithTheSameAccountPlayTheSameSave) {
  Start();
  Play();
  const std::string player = NorvaneService::GetUserIndex();
  QuitGame();
  EXPECT_EQ(GetSaveOfAccount(), "2");
  StartOnDevice(1);
  EXPECT_EQ(Player::Name(), "2");
  EXPECT_EQ(NorvaneService::GetUserIndex(), player);
  EXPECT_THAT(openedPopups, ElementsAre("UIPopup_GameLogin", "UIPopup_GameLogin", "UIPopup_GameDataSelect"));
  Play();
  const std::string latestSession = Player::Name();
  QuitGame();
  openedPopups.clear();
  StartOnDevice(0);
  EXPECT_EQ(Player::Name(), latestSession);
  EXPECT_THAT(openedPopups, ElementsAre("UIPopup_DeviceChange"));
  EXPECT_THAT(game.reports, IsEmpty());
}

// One device is in New York and one in Seoul, where the date can be different.
TEST_F(TwoDevices, CompareTheTimesOfSavesFromDifferentTimeZones) {
  const double zones[] = {9 * TimeManager::Hour, -5 * TimeManager::Hour};
  for (int run = 0; run < 4; ++run) {
    game.zone = zones[run % 2];
    openedPopups.clear();
    StartOnDevice(run % 2);
    if (run > 1) {
      EXPECT_THAT(openedPopups, ElementsAre("UIPopup_DeviceChange"));
      EXPECT_TRUE(isOtherNewer);
    }
    Play();
    QuitGame();
    game.now += TimeManager::Hour;
  }
  // The last play is a day before the game is killed or quit.
  for (const bool isKilled : {true, false}) {
    Start();
    game.now += 3 * TimeManager::Day;
    Play();
    const int playTime = TimeManager::GetCurrentTime(true);
    KeyValueStore::Get().FlushAndWait();
    game.now += TimeManager::Day;
    isKilled ? game.Kill() : QuitGame();
    game.now += TimeManager::Day;
    game.Start();
    EXPECT_NEAR(UserDataServer::DescribeLocalSave().GetTimestamp(), playTime, 10) << isKilled;
    game.Kill();
  }
}

TEST_F(TwoDevices, StoreTheSaveTimeOnlyAfterASuccess) {
  Start();
  servers.getFault = [](const std::string& endpoint) {
    return endpoint == "saveUserData" ? ServersInMemory::ServerError : ServersInMemory::None;
  };
  const auto save = [](auto result) { Cloud().SaveData(result); };
  EXPECT_EQ(WaitForResult<Outcome>(save), Outcome::NoResponse);
  EXPECT_EQ(Cloud().GetLastSaveTime(), "");
  servers.getFault = {};
  EXPECT_EQ(WaitForResult<Outcome>(save), Outcome::Done);
  EXPECT_NE(Cloud().GetLastSaveTime(), "");
}

TEST_F(TwoDevices, UploadNothingWhileAnotherDeviceIsActive) {
  Start();
  Play();
  WaitForResult<Outcome>([](auto result) { Cloud().SaveData(result); });
  const std::string uploadedSave = Player::Name();
  // Another device becomes active.
  servers.server.database.Run("UPDATE players SET device = 'another'");
  Play();
  Cloud().SaveToServer(UploadPurpose::OtherDevices);
  game.world->PlayFor(1);
  EXPECT_EQ(GetSaveOfAccount(), uploadedSave);
  QuitGame();
  EXPECT_EQ(GetSaveOfAccount(), uploadedSave);
}

// Some servers don't link a new account themselves, but only return its owner.
TEST_F(TwoDevices, LinkAnAccountThatAlreadyBelongsToThePlayer) {
  choose = [](const std::string&) { return PlayAsGuest; };
  Start();
  transport = [originalTransport = transport](const ServerRequest& request, auto onResponse) {
    if (request.endpoint.name != "connectPlatformUser") return originalTransport(request, onResponse);
    onResponse({.text = "1&2&googleplayg&" + NorvaneService::GetUserIndex() + "&0", .status = 200});
  };
  EXPECT_EQ(WaitForResult([](auto result) { LoginManager().CheckAccountLogin(LoginType::platform, result); }),
            SaveConflictResult::Done);
  EXPECT_TRUE(PlatformLoginManager::GetLinkedSignInService());
}

TEST_F(TwoDevices, HaveDifferentKeysIfTheFolderIsCopied) {
  Start();
  QuitGame();
  const std::string dataFolder = GetDataPath();
  {
    const TemporaryFolders copiedFolders;
    std::filesystem::copy(dataFolder, GetDataPath(), std::filesystem::copy_options::recursive);
    Start();
    Play();
    QuitGame();
  }
  openedPopups.clear();
  Start();
  EXPECT_THAT(openedPopups, ElementsAre("UIPopup_DeviceChange"));
  EXPECT_EQ(Player::Name(), std::to_string(lastSession));
}

// The player restores an old folder, or the disk was full during the last session.
TEST_F(TwoDevices, OfferTheServersSaveIfTheFolderIsOutdated) {
  Start();
  QuitGame();
  const auto copyOptions = std::filesystem::copy_options::recursive;
  std::filesystem::copy(GetDataPath(), GetCachePath("old"), copyOptions);
  Start();
  Play();
  QuitGame();
  std::filesystem::remove_all(GetDataPath());
  std::filesystem::copy(GetCachePath("old"), GetDataPath(), copyOptions);
  openedPopups.clear();
  Start();
  EXPECT_THAT(openedPopups, ElementsAre("UIPopup_DeviceChange"));
  EXPECT_EQ(Player::Name(), std::to_string(lastSession));
  QuitGame();
  openedPopups.clear();
  Start();
  EXPECT_THAT(openedPopups, IsEmpty());
}

TEST_F(TwoDevices, KeepTheServersSaveIfAResponseIsIncomplete) {
  Start();
  Play();
  QuitGame();
  const std::string previousSave = GetSaveOfAccount();
  transport = [originalTransport = transport](const ServerRequest& request, auto onResponse) {
    if (request.endpoint.name != "loadUserData") return originalTransport(request, onResponse);
    onResponse({.text = "1", .status = 200});
  };
  StartOnDevice(1);
  Play();
  QuitGame();
  EXPECT_EQ(GetSaveOfAccount(), previousSave);
}

// No frame follows the upload at the game's end. So the program itself has to wait for the server.
TEST_F(TwoDevices, UploadTheSaveWhenTheGameEndsOrIsMinimized) {
  transport = {};
  const HttpServer httpServer(servers.server, 0);
  ChangeSetting("\"testMode\": true",
                "\"address\": \"" + httpServer.Address() + "\", \"addressData\": \"" + httpServer.Address() + "\"");
  Start();
  for (const bool isClosed : {false, true}) {
    Play();
    isClosed ? QuitGame() : game.world->NotifyPaused(true);
    EXPECT_EQ(GetSaveOfAccount(), std::to_string(lastSession));
    if (!isClosed) game.world->NotifyPaused(false);
  }
}

TEST_F(TwoDevices, SaveOnlyToAFileWithoutAccounts) {
  for (const char* key : {"encryptKey", "saveServerKey"}) {
    ChangeSetting(key, "forgotten");
    Start();
    EXPECT_EQ(WaitForResult<Outcome>([](auto result) { Cloud().SaveData(result); }), Outcome::Done) << key;
    const LoadedSave loadedSave = Cloud().LoadData();
    EXPECT_TRUE(loadedSave.save && Player::CanDecrypt(loadedSave.save->dataList)) << key;
    Settings::Get().AddMissingSetting(key, std::string(32, 'l'));
    EXPECT_TRUE(Player::CanDecrypt(loadedSave.save->dataList)) << key;  // also if the key is added later
    QuitGame();
  }
  EXPECT_THAT(game.reports, IsEmpty());
}

// The saves of the other device are encrypted with another key. This device can't load them, so it must not replace
// them.
TEST_F(TwoDevices, NeverReplaceASaveThatCantBeDecrypted) {
  Start();
  Play();
  QuitGame();
  const std::string previousSave = GetSaveOfAccount();
  const auto changeSaveKey = [this] { ChangeSetting("\"saveServerKey\": \"k", "\"saveServerKey\": \"x"); };
  SwitchToDevice(1);
  changeSaveKey();
  Start();
  EXPECT_THAT(openedPopups, ElementsAre("UIPopup_GameLogin", "UIPopup_GameLogin"));  // no choice between saves
  EXPECT_FALSE(PlatformLoginManager::GetAccountLink());
  EXPECT_EQ(GetSaveOfAccount(), previousSave);
  QuitGame();

  ChangeSetting("", "");
  openedPopups.clear();
  choose = [&](const std::string& name) {  // loading fails after the player has chosen the other save
    if (name != "UIPopup_GameDataSelect") return KeepSave;
    const bool isFirstChoice = std::ranges::count(openedPopups, name) == 1;
    EXPECT_EQ(canClose, !isFirstChoice);
    if (isFirstChoice) changeSaveKey();
    return isFirstChoice ? LoadOtherSave : KeepSave;
  };
  Start();
  EXPECT_THAT(openedPopups, ElementsAre("UIPopup_GameLogin", "UIPopup_GameDataSelect", "UIPopup_GameDataSelect"));
  EXPECT_FALSE(PlatformLoginManager::GetAccountLink());
  EXPECT_EQ(GetSaveOfAccount(), previousSave);
}

// The support switches players 1 and 0 to player 2. The account of this computer belongs to player 0, and must only be
// linked to player 2 when player 0 switches.
TEST_F(TwoDevices, RelinkAccountsOnlyIfTheyBelongToTheSwitchedPlayer) {
  std::string players[3], names[3];
  for (const int player : {0, 1, 2}) {
    choose = [player](const std::string&) { return player == 0 ? KeepSave : PlayAsGuest; };
    StartOnDevice(player);
    players[player] = NorvaneService::GetUserIndex();
    names[player] = Player::Name();
    WaitForResult<Outcome>([](auto result) { Cloud().ReplaceServerSave(result); });
    QuitGame();
  }
  choose = [](const std::string&) { return LoadOtherSave; };
  for (const int player : {1, 0}) {
    servers.server.database.Query("UPDATE players SET switchTo = ? WHERE key = ?", players[2], players[player]);
    StartOnDevice(player);
    EXPECT_EQ(NorvaneService::GetUserIndex(), players[2]);
    EXPECT_EQ(GetSaveOfAccount(), player == 1 ? names[0] : names[2]);
    QuitGame();
  }
}

TEST_F(TwoDevices, ReplaceADamagedSave) {
  Start();
  QuitGame();
  servers.server.database.Run("UPDATE players SET device = 'another', save = 'damaged'");
  Start();
  Play();
  QuitGame();
  EXPECT_EQ(GetSaveOfAccount(), std::to_string(lastSession));
}

// The server handles an upload or a change of the active device after the game's timeout.
TEST_F(TwoDevices, LoseNothingIfTheServerHandlesOldRequestsLater) {
  Start();
  for (const char* endpoint : {"saveUserData", "updateGameEnv"}) {
    servers.getFault = [endpoint](const std::string& requestedEndpoint) {
      return requestedEndpoint == endpoint ? ServersInMemory::RequestDelayed : ServersInMemory::None;
    };
    Play();
    LoginManager().UpdateDevice([](Outcome) {});
    Cloud().SaveToServer(UploadPurpose::OtherDevices);
    game.world->PlayFor(40);
    EXPECT_EQ(servers.delayedCalls.size(), 1u);
    servers.getFault = {};
    QuitGame();
    StartOnDevice(1 - currentDevice);  // the player continues on the other device
    Play();
    const std::string latestSession = Player::Name();
    QuitGame();
    for (const auto& sendLateRequest : std::exchange(servers.delayedCalls, {})) sendLateRequest();
    EXPECT_EQ(GetSaveOfAccount(), latestSession) << endpoint;
    Start();
    openedPopups.clear();
    EXPECT_EQ(WaitForResult([](auto result) { LoginManager().CheckDevice(result); }), SaveConflictResult::Done);
    EXPECT_THAT(openedPopups, IsEmpty()) << endpoint;  // this device is still active
  }
}

// The player was told that the deletion has failed, and continues to play.
TEST_F(TwoDevices, IgnoreADeletionThatArrivesAfterItsTimeout) {
  Start();
  servers.getFault = [](const std::string& endpoint) {
    return endpoint == "deletePlatformUserID" ? ServersInMemory::RequestDelayed : ServersInMemory::None;
  };
  const auto deletePlayer = [](auto result) { LoginManager().DeleteAccount(result); };
  EXPECT_EQ(WaitForResult<Outcome>(deletePlayer), Outcome::NoResponse);
  servers.getFault = {};
  Play();
  QuitGame();
  for (const auto& sendLateRequest : std::exchange(servers.delayedCalls, {})) sendLateRequest();
  EXPECT_EQ(GetSaveOfAccount(), std::to_string(lastSession));
  Start();
  // The player was already deleted on another device.
  servers.server.HandleRequest("deletePlatformUserID", {{"userID", NorvaneService::GetEncodedUserKey()}});
  EXPECT_EQ(WaitForResult<Outcome>(deletePlayer), Outcome::Done);
  EXPECT_EQ(GetSaveOfAccount(), "");
}

// If a request of the login fails, or gets the response to another request, nothing changes, and the next start asks
// again.
TEST_F(TwoDevices, KeepTheirPlayersIfALoginRequestFails) {
  Start();
  QuitGame();
  const std::string accountSave = GetSaveOfAccount();
  for (const char* endpoint : {"connectPlatformUser", "getGameEnv", "loadUserData", "updateGameEnv", "saveUserData"})
    for (const auto fault :
         {ServersInMemory::RequestLost, ServersInMemory::ResponseCutOff, ServersInMemory::ServerError}) {
      SCOPED_TRACE(fmt::format("{} {}", endpoint, int(fault)));
      servers.getFault = [&](const std::string& requestedEndpoint) {
        return requestedEndpoint == endpoint ? fault : ServersInMemory::None;
      };
      choose = [](const std::string&) { return KeepSave; };
      std::filesystem::remove_all(GetDataPath());
      Start();
      EXPECT_NE(Player::Name(), accountSave);
      EXPECT_FALSE(PlatformLoginManager::GetAccountLink());
      EXPECT_EQ(GetSaveOfAccount(), accountSave);
      game.Kill();
    }
  servers.getFault = {};
  choose = [](const std::string&) { return LoadOtherSave; };
  Start();
  EXPECT_EQ(Player::Name(), accountSave);

  // The support has stored the save of another player for this player's key.
  const std::string player = NorvaneService::GetUserIndex();
  openedPopups.clear();
  servers.server.database.Run("UPDATE players SET device = 'another'");
  servers.server.database.Run("UPDATE players SET save = (SELECT save FROM players WHERE key <> '" +
                              NorvaneService::GetUserIndex() + "' AND length(save) > 0 LIMIT 1)");
  EXPECT_EQ(WaitForResult([](auto result) { LoginManager().CheckDevice(result); }),
            SaveConflictResult::OtherSaveLoaded);
  EXPECT_THAT(openedPopups, ElementsAre("UIPopup_DeviceChange"));
  EXPECT_EQ(NorvaneService::GetUserIndex(), player);
}

// A device runs out of power. The other device must load a save that contains what the leaderboard has already counted:
// the battles with their used tickets, and the claimed rewards of the last week.
TEST_F(TwoDevices, ContinueAfterTheLastRiftBattleOrReward) {
  game.FillTable<Table_Dungeon>(
      R"({"DungeonData_RiftRankReward": [{"RankMin": 1, "RewardType01": "Crystal", "RewardCount01": "100"}]})");
  game.now = 221270400 + TimeManager::Hour;  // Monday, 5 January 2026, when the first week of the rift begins
  Start();
  RankDataManager& ranks = game.world->Root().Add<RankDataManager>();
  const auto requestWeek = [&] { ranks.RequestRiftGetWeekState(Player::UserRiftData.WeekNo), RunFrames(5); };
  requestWeek();
  Play();
  Player::UserRiftData.AddUnsentPoint(500);
  ranks.SendRiftPoints([](const RankScore&) {});
  RunFrames(10);
  EXPECT_EQ(GetSaveOfAccount(), Player::Name());

  game.now += TimeManager::Week;
  requestWeek();
  const RiftRankState week = ranks.currentState;
  ASSERT_GT(week.prevWeekNo, 0);
  const BigInteger crystalsBefore = GetCrystals();
  ranks.RequestRiftCompleteRankReward(week.prevWeekNo, [&week](Outcome) {
    RiftResult::Claim(week.prevWeekNo, week.prevWeekRank, week.prevWeekScore, week.weekNo);
  });
  RunFrames(10);
  game.Kill();
  StartOnDevice(1);
  EXPECT_EQ(GetCrystals() - crystalsBefore, 100);
}

// The player restores an old folder to get his ticket for the rift back. But the tickets of another day are new ones.
TEST_F(TwoDevices, CountTheRiftPointsOfAReusedTicketOnce) {
  game.now = 221270400 + TimeManager::Hour;  // Monday, 5 January 2026, when the first week of the rift begins
  const auto winPoints = [this](int day, int battlesBefore, int points) {
    RankDataManager& ranks = game.world->Root().Add<RankDataManager>();
    ranks.RequestRiftGetWeekState(0), RunFrames(5);
    Player::UserRiftData.BeginTicketDay(day);
    for (int battle = 0; battle <= battlesBefore; ++battle) Player::UserRiftData.BeginBattle();
    for (const int part : {points / 4, points - points / 4}) {
      Player::UserRiftData.AddUnsentPoint(part);
      ranks.SendRiftPoints([](const RankScore&) {}), RunFrames(10);
    }
    return servers.server.database.Run("SELECT score FROM scores")[0][0];
  };
  choose = [](const std::string& name) { return name == "UIPopup_GameLogin" ? LoadOtherSave : KeepSave; };
  Start();
  Play();
  QuitGame();
  const auto copyOptions = std::filesystem::copy_options::recursive;
  std::filesystem::copy(GetDataPath(), GetCachePath("old"), copyOptions);
  struct Case {
    int day, battlesBefore, points;
    const char* total;
  };
  constexpr int dailyBattles = 5;  // further battles need tickets that the player gets only once
  for (const auto& [day, battlesBefore, points, total] : std::initializer_list<Case>{{1, 0, 500, "500"},
                                                                                     {1, 0, 400, "500"},
                                                                                     {1, 0, 600, "600"},
                                                                                     {2, 0, 500, "1100"},
                                                                                     {2, dailyBattles - 1, 500, "1600"},
                                                                                     {3, dailyBattles - 1, 500, "2100"},
                                                                                     {2, dailyBattles, 500, "2600"},
                                                                                     {3, dailyBattles, 500, "2600"}}) {
    std::filesystem::remove_all(GetDataPath());
    std::filesystem::copy(GetCachePath("old"), GetDataPath(), copyOptions);
    Start();
    EXPECT_EQ(winPoints(day, battlesBefore, points), total) << day;
    game.now += TimeManager::Hour;
    QuitGame();
  }
}

// Random actions and faults on two devices, which may also be lost and replaced. Nothing that the server has may
// disappear or become unreachable for the account, unless the player has rejected it. At the end, the other device must
// be offered the latest session, and each reward must have been received once, however long the save server didn't
// respond.
TEST_F(TwoDevices, NeverLoseProgressThatThePlayerHasNotRejected) {
  using enum ServersInMemory::Fault;
  for (int run = 0; run < randomRuns; ++run) {
    Random random(uint64_t(run) + 1);
    std::string trace = "run " + std::to_string(run) + ":";
    bool hasFaults = false, isSaveServerRunning = true;
    servers.server.database.Run(
        "DELETE FROM players; DELETE FROM accounts; DELETE FROM logs; DELETE FROM mails; DELETE FROM taken");
    rewardCount = 0;
    abandonedRewards.clear();
    servers.delayedCalls.clear();
    for (const int newDevice : {0, 1, 0}) std::filesystem::remove_all(GetDataPath()), SwitchToDevice(newDevice);
    for (const char* backup : {"backup0", "backup1"}) std::filesystem::remove_all(GetCachePath(backup));
    // Each response is damaged only once, because two equal damaged saves count as no save.
    std::set<std::string> damagedEndpoints;
    servers.getFault = [&](const std::string& endpoint) {
      if (!isSaveServerRunning && endpoint.ends_with("UserData")) return RequestLost;
      if (!hasFaults || !random.Chance(0.3f)) return None;
      auto fault = ServersInMemory::Fault(random.Int(1, ResponseRepeated + 2));
      if (fault > ResponseRepeated) fault = endpoint == "deletePlatformUserID" ? ResponseRepeated : RequestDelayed;
      trace += fmt::format(" {}!{}", endpoint, int(fault));
      const bool wouldChangeReward = endpoint == "initGameCheck";  // a damaged number could change the reward
      return fault == ResponseDamaged && (wouldChangeReward || !damagedEndpoints.insert(endpoint).second)
                 ? ResponseCutOff
                 : fault;
    };
    choose = [&](const std::string& name) {
      const Choice choice =
          name == "UIPopup_GameLogin" ? (random.Chance(0.15f) ? PlayAsGuest : KeepSave) : Choice(random.Int(0, 3));
      trace += " " + name.substr(8) + "=" + std::to_string(choice);
      return choice;
    };
    Start();
    for (int step = 0; step < 25 && !HasFailure(); ++step) {
      const auto savesBefore = GetServerSaves();
      const std::string accountSaveBefore = GetSaveOfAccount(), playerName = Player::Name();
      bool isDeleted = false;
      hasFaults = random.Chance(0.4f);
      isSaveServerRunning = random.Chance(0.8f);
      damagedEndpoints.clear();
      if (rewardCount < 15 && random.Chance(0.4f)) SendMailReward();
      RunFrames(random.Int(0, 8));
      if (random.Chance(0.3f))
        for (const auto& sendLateRequest : std::exchange(servers.delayedCalls, {})) sendLateRequest();
      const int action = random.Int(0, 12);
      trace += fmt::format("\n  {}{}{} {} has {} and {:x}, server {}, account {};", hasFaults ? "faulty " : "",
                           isSaveServerRunning ? "" : "no save server ", action, currentDevice, playerName,
                           GetCrystals().ToInt(), fmt::join(savesBefore | std::views::values, ","), accountSaveBefore);
      if (action < 4) {
        Play();
      } else if (action < 8) {  // continues on the other device, or restarts on this one
        const bool isKilled = random.Chance(0.3f);
        isKilled ? game.Kill() : QuitGame();
        const std::string dataFolder = GetDataPath(), backup = GetCachePath("backup" + std::to_string(currentDevice));
        const auto copyOptions = std::filesystem::copy_options::recursive;
        if (random.Chance(0.1f)) {  // the device is lost
          std::filesystem::remove_all(dataFolder);
        } else if (random.Chance(0.2f)) {
          std::filesystem::remove_all(backup);
          std::filesystem::copy(dataFolder, backup, copyOptions);
        } else if (random.Chance(0.2f) && std::filesystem::exists(backup)) {  // the player restores an old folder
          std::filesystem::remove_all(dataFolder);
          std::filesystem::copy(backup, dataFolder, copyOptions);
          trace += " old folder";
        }
        GetDataPath();
        StartOnDevice(random.Int(0, 2));
      } else if (action < 10) {  // saves in the popup
        if (WaitForResult([](auto result) { LoginManager().CheckDevice(result); }) ==
            SaveConflictResult::OtherSaveLoaded)
          Player::Instance()->Load(), CheckSavesAndFinishStart();
        else
          WaitForResult<Outcome>([](auto result) { Cloud().SaveData(result); });
      } else if (action == 10) {
        LoadedSave fileSave = Cloud().LoadData();
        if (fileSave.save) {
          if (PlatformLoginManager::GetLinkedSignInService()) fileSave.save->userkey.clear();
          AddAbandonedSessions(history[playerName], history[fileSave.save->name]);
          AddAbandonedRewards(GetCrystals(), fileSave.save->crystal);
          ASSERT_TRUE(UserDataSaveCloud::ApplySave(fileSave));
          Player::Instance()->Load();
          CheckSavesAndFinishStart();
        }
      } else if (random.Chance(0.2f)) {
        isDeleted = true;  // on the server, even if the game gets no response
        if (WaitForResult<Outcome>([](auto result) { LoginManager().DeleteAccount(result); }) == Outcome::Done) {
          AddAbandonedSessions(history[playerName], {});
          Player::Instance()->Load();
          CheckSavesAndFinishStart();
        }
      }

      for (const std::string& report : game.reports) trace += " [" + report + "]";
      game.reports.clear();
      const auto savesAfter = GetServerSaves();
      const auto findLostSessions = [&](const std::string& oldSave, const std::string& newSave) {
        PlaySessions lostSessions;
        for (const std::string& session : history[oldSave])
          if (!history[newSave].contains(session) && !abandonedSessions.contains(session)) lostSessions.insert(session);
        return lostSessions;
      };
      SCOPED_TRACE(trace);
      if (isDeleted) continue;
      for (const auto& [player, save] : savesBefore)
        EXPECT_THAT(findLostSessions(save, savesAfter.contains(player) ? savesAfter.at(player) : ""), IsEmpty())
            << player << " has " << fmt::format("{} {}", savesAfter, Player::Name());
      EXPECT_THAT(findLostSessions(accountSaveBefore, GetSaveOfAccount()), IsEmpty())
          << "the account was linked to another player";
    }
    if (HasFailure()) break;

    // Without faults, one choice resolves the conflict, and the other device is offered the latest session.
    hasFaults = false, isSaveServerRunning = true;
    choose = [](const std::string&) { return KeepSave; };
    game.Kill();
    Start();
    openedPopups.clear();
    Play();
    const std::string latestSession = Player::Name(), player = NorvaneService::GetUserIndex();
    QuitGame();
    SCOPED_TRACE(trace);
    EXPECT_EQ(GetServerSaves()[player], latestSession);
    Start();
    EXPECT_THAT(openedPopups, IsEmpty());
    for (int reward = 0; reward < rewardCount; ++reward)
      EXPECT_TRUE(CountReward(reward, GetCrystals()) == 1 ||
                  (CountReward(reward, GetCrystals()) == 0 && abandonedRewards.contains(reward)))
          << fmt::format("reward {} of {:x}", reward, GetCrystals().ToInt());
    game.Kill();
  }
}

// Rift points of one player, received on two devices that load each other's saves. The n-th battle gives 4^n points. So
// the score shows how often the leaderboard has counted each battle. Each battle uses a new ticket, even if the loaded
// save lacks some earlier battles.
TEST_F(TwoDevices, SendTheRiftPointsOfEachBattleOnce) {
  constexpr int battleCount = 9;
  double now = 0;
  // Each request is 50 seconds later, because the server rejects points that arrive faster than battles can be won.
  servers.server.clock = [&now] { return now += 50; };
  choose = [](const std::string& name) {
    return name == "UIPopup_GameLogin" || UserDataManager::UserRiftData.UnsentPoint > 0 ? KeepSave : LoadOtherSave;
  };
  for (int run = 0; run < randomRuns && !HasFailure(); ++run) {
    Random random(uint64_t(run) + 1);
    std::string trace = "run " + std::to_string(run) + ":";
    servers.getFault = {};
    servers.delayedCalls.clear();
    now = 1'767'571'200;  // the beginning of a week
    for (const char* table : {"players", "accounts", "scores", "gains"})
      servers.server.database.Run("DELETE FROM " + std::string(table));
    for (const int newDevice : {0, 1, 0}) std::filesystem::remove_all(GetDataPath()), SwitchToDevice(newDevice);
    const auto runFrames = [&](int frames) {
      for (; frames > 0; --frames) game.world->PlayFrame(0.05), KeyValueStore::Get().FlushAndWait();
    };
    const auto startOnDevice = [&](int newDevice, bool isKilled) {
      isKilled ? game.Kill() : QuitGame();
      StartOnDevice(newDevice);
      game.world->Root().Add<RankDataManager>().RequestRiftGetWeekState(0);
      runFrames(20);
    };
    Start();
    startOnDevice(0, false);
    for (int points = 1, wonBattles = 0; wonBattles < battleCount;) {
      servers.getFault = [&](const std::string& endpoint) {
        using enum ServersInMemory::Fault;
        constexpr ServersInMemory::Fault faults[] = {RequestLost, ResponseLost, ServerError, ResponseRepeated,
                                                     RequestDelayed};
        if (!endpoint.starts_with("rift") || !random.Chance(0.5f)) return None;
        const auto fault = faults[random.Int(0, 5)];
        trace += fmt::format(" {}!{}", endpoint, int(fault));
        return fault;
      };
      const int action = random.Int(0, 5);
      trace += fmt::format("\n  {} on {}, {} unsent;", action, currentDevice,
                           BigInteger(UserDataManager::UserRiftData.UnsentPoint).ToString());
      if (action < 2) {
        if (!RankDataManager::Instance()->currentState.IsOpen()) continue;
        UserDataManager::UserRiftData.LastBattleNo = ++wonBattles;
        UserDataManager::UserRiftData.AddUnsentPoint(points);
        points *= 4;
        runFrames(2);
        RankDataManager::Instance()->SendRiftPoints([](const RankScore&) {});
        runFrames(random.Int(0, 8));
      } else if (action == 2) {
        Cloud().SaveToServer(UploadPurpose::OtherDevices);
        runFrames(8);
      } else if (action == 3) {
        startOnDevice(random.Int(0, 2), random.Chance(0.5f));
      } else {
        game.world->PlayFor(11);  // all pending requests time out
        servers.getFault = {};
        for (const auto& sendLateRequest : std::exchange(servers.delayedCalls, {})) sendLateRequest();
      }
    }
    servers.getFault = {};
    for (const int newDevice : {0, 1, 0}) startOnDevice(newDevice, false);
    for (const auto& sendLateRequest : std::exchange(servers.delayedCalls, {})) sendLateRequest();
    constexpr int expectedScore = ((1 << 2 * battleCount) - 1) / 3;
    EXPECT_EQ(servers.server.database.Run("SELECT score FROM scores")[0][0], std::to_string(expectedScore)) << trace;
    game.Kill();
  }
}
}  // namespace
