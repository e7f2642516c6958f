// The game starts and loses nothing if servers, services or files fail.
#include <fcntl.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>

#include "foundation/runtime/app_version.h"
#include "foundation/runtime/scene_changer.h"
#include "net/asset_bundle_manager.h"
#include "net/norvane_service.h"
#include "net/servers.h"
#include "platform/login_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "program.h"
#include "tables/table.h"
#include "ui/frame/dialogs.h"

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {
// A server that accepts connections, but never responds.
class SilentServer {
 public:
  SilentServer() {
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    bind(socket_, reinterpret_cast<sockaddr*>(&address), size);
    listen(socket_, 5);
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    this->address = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
  }
  ~SilentServer() { close(socket_); }
  std::string address;

 private:
  int socket_ = socket(AF_INET, SOCK_STREAM, 0);
};

struct FaultTolerance : ProgramTest {
  // The player has 50 gold.
  FaultTolerance() {
    Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
    ResourceData().AddCurrency(CurrencyType::Gold, 50);
    CloseProgram();
  }
  static void SetPacks(const std::string& index, const std::string& packs) {
    WriteFile(GetDataPath("settings.json"),
              "{\"bundleInfoURL\": \"" + index + "\", \"downloadURL\": \"" + packs + "\"}");
  }
  static void PublishPack(const std::string& pack) {
    const std::string folder = GetCachePath("host/aos/" + std::string(appVersion));
    std::filesystem::create_directories(folder + "/table/1");
    WriteFile(folder + "/bundleinfo", AssetBundleManager::MakeIndexLine("table", 1, pack));
    WriteFile(folder + "/table/1/table", pack);
  }
  static void Damage(const std::string& file) { WriteFile(GetDataPath(file), "\x1f damaged"); }
};

const auto ignoreRequest = [](const auto&) {};
// Returns a function that reports another save at the first call, and none later.
auto ReportOtherSaveOnce() {
  return [wasCalled = false](const auto& callback) mutable {
    callback(std::exchange(wasCalled, true) ? SaveConflictResult::Done : SaveConflictResult::OtherSaveLoaded);
  };
}

TEST_F(FaultTolerance, TheGameStartsWhateverServiceOrFileFails) {
  const SilentServer server;
  const auto replaceSignIn = [](auto request) {
    return [request] { GooglePlayGame::Instance()->login.request = request; };
  };
  const auto replaceAccountCheck = [](auto check, auto request) {
    return [=] { (PlatformLoginManager::Instance()->*check).request = request; };
  };
  const struct {
    const char* name;
    std::function<void()> changeFiles;  // called before the start
    std::function<void()> replaceServices;
    const char* report = "";  // a part of the expected error or warning; others are not allowed
  } cases[] = {
      {"no network", [] { SetPacks("http://127.0.0.1:1", "http://127.0.0.1:1"); }, {}},
      {"index without a response", [&] { SetPacks(server.address, server.address); }, {}, "LoadAssetBundle Timeout"},
      {"pack without a response",
       [&] {
         PublishPack(AssetBundleManager::MakePack({{"Table_Tips", "{}"}}));
         SetPacks(GetCachePath("host"), server.address);
       },
       {},
       "LoadAssetBundle Timeout"},
      {"broken pack",
       [] {
         PublishPack("nonsense");
         SetPacks(GetCachePath("host"), GetCachePath("host"));
       },
       {},
       "the table pack can't be read"},
      {"tables that can't be read",
       [] {
         AssetBundleManager::Files files;
         for (const TableKind& tableKind : TableKind::All()) files[std::string(tableKind.name)] = "{\"Rows\": [}";
         PublishPack(AssetBundleManager::MakePack(files));
         SetPacks(GetCachePath("host"), GetCachePath("host"));
       },
       {},
       "packs/table"},
      {"empty tables",
       [] {
         AssetBundleManager::Files files;
         for (const TableKind& tableKind : TableKind::All()) files[std::string(tableKind.name)] = "{}";
         PublishPack(AssetBundleManager::MakePack(files));
         SetPacks(GetCachePath("host"), GetCachePath("host"));
       },
       {}},
      {"start check without a response",
       {},
       [] { NorvaneService::Instance()->check = [](const auto&) {}; },
       "doesn't respond"},
      {"servers without a response",
       [] {
         WriteFile(GetDataPath("settings.json"), "{\"testMode\": true}");
         transport = [](const auto&...) {};
       },
       {},
       "doesn't respond"},
      {"start check responds twice",
       {},
       [] {
         NorvaneService::Instance()->check = [](const auto& callback) {
           const NorvaneInitCheckInfo info{.userState = 1, .needUpdate = -1};
           callback(&info), callback(nullptr);
         };
       }},
      {"sign-in without a response", {}, replaceSignIn(ignoreRequest), "doesn't respond"},
      {"sign-in responds twice", {}, replaceSignIn([](const auto& callback) { callback(false), callback(true); })},
      {"account check without a response",
       {},
       replaceAccountCheck(&PlatformLoginManager::checkLogin, ignoreRequest),
       "doesn't respond"},
      {"account check responds twice",
       {},
       replaceAccountCheck(&PlatformLoginManager::checkLogin,
                           [](const auto& callback) {
                             callback(SaveConflictResult::Done), callback(SaveConflictResult::OtherSaveLoaded);
                           })},
      {"another account's save", {}, replaceAccountCheck(&PlatformLoginManager::checkLogin, ReportOtherSaveOnce())},
      {"another device's save", {}, replaceAccountCheck(&PlatformLoginManager::checkDevice, ReportOtherSaveOnce())},
      {"another save and a server without a response",
       {},
       [&] {
         replaceAccountCheck(&PlatformLoginManager::checkLogin, ReportOtherSaveOnce())();
         replaceAccountCheck(&PlatformLoginManager::updateDevice, ignoreRequest)();
       },
       "doesn't respond"},
      {"damaged store", [] { Damage("store"); }, {}, "store"},
      {"damaged key", [] { Damage("store.key"); }, {}},
      {"damaged settings", [] { Damage("settings.json"); }, {}, "settings.json"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    errors.clear(), warnings.clear();
    if (c.changeFiles) c.changeFiles();
    Start();
    if (c.replaceServices) c.replaceServices();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame, 100));
    EXPECT_EQ(GetGold(), 50);
    EXPECT_EQ(UserDataManager::UserHeroData.GetDeck(1).size(), 5);
    std::erase_if(errors, [&](const std::string& error) {
      if (*c.report) warnings.push_back(error);
      return *c.report && error.find(c.report) != std::string::npos;
    });
    EXPECT_THAT(errors, IsEmpty());
    if (*c.report) {
      EXPECT_THAT(warnings, Contains(HasSubstr(c.report)));
    }
    CloseProgram();
    std::filesystem::remove(GetDataPath("settings.json"));
    std::filesystem::remove_all(GetCachePath("packs"));
    transport = {};
  }
}

TEST_F(FaultTolerance, AnotherSaveIsLoadedEvenIfTheCheckRespondsLate) {
  Start();
  std::vector<PlatformLoginManager::Callback> callbacks;
  PlatformLoginManager::Instance()->checkLogin.request = [&](const auto& callback) {
    callbacks.push_back(callback);
    if (callbacks.size() > 1) callback(SaveConflictResult::Done);
  };
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame, 100));
  callbacks.front()(SaveConflictResult::OtherSaveLoaded);
  world->PlayFrame(0.01);
  EXPECT_TRUE(Session::Current().IsLoading);
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_EQ(callbacks.size(), 2);
}

// The player has copied the store from another device, but not the key of its saves.
TEST_F(FaultTolerance, SavesThatCantBeDecryptedAreKept) {
  Damage("store.key"), Damage("store.key.copy");
  Start();
  EXPECT_TRUE(RunUntilLoaded(GameStep::InGame));  // starts as a new player
  EXPECT_EQ(GetGold(), 0);
  EXPECT_THAT(errors, Contains(HasSubstr("The unreadable saves will be kept")));
  EXPECT_TRUE(KeyValueStore::Get().Has("UserResourceData.kept"));
}

TEST_F(FaultTolerance, OnlyBuildsFromAnAppStoreShowTheUpdatePopup) {
  const auto startWithUpdate = [&](const char* installer, int needUpdate) {
    Start();
    GameManager::Instance()->installer = installer;
    NorvaneService::Instance()->check = [needUpdate](const auto& callback) {
      const NorvaneInitCheckInfo info{.userState = 1, .needUpdate = needUpdate};
      callback(&info);
    };
    return RunUntilLoaded(GameStep::OutGame) > 0;
  };
  EXPECT_TRUE(startWithUpdate("", 1));
  CloseProgram();
  EXPECT_FALSE(startWithUpdate("com.android.vending", 1));
  EXPECT_FALSE(IsShown("buttonPlay"));
  CloseProgram();
  EXPECT_FALSE(startWithUpdate("com.android.vending", 2));
  Tap("buttonPlay");
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
}

// The time in which the game was open must not count as time offline.
TEST_F(FaultTolerance, ClosingTheWindowSavesTheEndOfThePlayTime) {
  const auto getLastPlayTime = [] { return *UserDataManager::UserRestaurantData.LastManageTime; };
  for (const bool isMinimized : {false, true}) {
    Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
    world->PlayFor(100);
    const int closeTime = TimeManager::GetCurrentTime(false);
    if (isMinimized) world->NotifyPaused(true), clockOffset += 500;
    CloseProgram();
    clockOffset += 500;
    Start();
    EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
    EXPECT_EQ(getLastPlayTime(), closeTime) << isMinimized;
    CloseProgram();
  }
  clockOffset -= 30 * TimeManager::Day;  // the device's clock was ahead before
  Start();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  EXPECT_LE(getLastPlayTime(), TimeManager::GetCurrentTime(false));
}

TEST_F(FaultTolerance, AFullDiskIsReportedToThePlayer) {
  Start();
  EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
  const auto saveChange = [&] {
    ResourceData().AddCurrency(CurrencyType::Gold, 1);
    ResourceData().Save(true);
    world->PlayFrame(0.01);
    KeyValueStore::Get().FlushAndWait();
    world->PlayFrame(0.01);
  };
  EXPECT_FALSE(UIPopup_GeneralNotify::GetActive());
  std::filesystem::create_directories(GetDataPath("store.new/in the way"));
  for (int i = 0; i < 2; ++i) {
    saveChange();
    EXPECT_EQ(UIPopup_GeneralNotify::GetActive(), i == 0);  // the popup is shown only once until saving works again
    world->PlayFor(6);
  }
  std::filesystem::remove_all(GetDataPath("store.new"));
  saveChange();
  EXPECT_TRUE(UIPopup_GeneralNotify::GetActive());
}

// The window is closed after each step of starting, switching and reloading. The next start must find the same save.
TEST_F(FaultTolerance, ClosingTheWindowWhileLoadingLosesNothing) {
  const struct {
    const char* name;
    std::function<void()> start;
    int addedGold = 0;
  } loadings[] = {
      {"start", [] {}},
      {"to the battle",
       [&] {
         RunUntilLoaded(GameStep::OutGame);
         SceneChanger::Get().ChangeToBattle({});
       }},
      {"home",
       [&] {
         RunUntilLoaded(GameStep::OutGame);
         SceneChanger::Get().ChangeToBattle({});
         RunUntilLoaded(GameStep::InGame);
         ResourceData().AddInGameRewardCurrency(CurrencyType::Gold, 1);
         SceneChanger::Get().ChangeToRestaurant();
       },
       1},
      {"reload",
       [&] {
         RunUntilLoaded(GameStep::OutGame);
         ResourceData().AddCurrency(CurrencyType::Gold, 1);
         SceneChanger::Get().ReloadGame();
       },
       1},
  };
  BigInteger gold = 50;
  for (const auto& loading : loadings) {
    SCOPED_TRACE(loading.name);
    bool isLoaded = false;
    for (int closeAfter = 0; !isLoaded && !HasFailure(); ++closeAfter) {
      SCOPED_TRACE(closeAfter);
      Start();
      loading.start();
      for (int step = 0; step < closeAfter; ++step)
        for (const size_t previousSteps = loadingLogs.size();
             loadingLogs.size() == previousSteps && Session::Current().IsLoading;)
          world->PlayFrame(1 / 60.0);
      isLoaded = !Session::Current().IsLoading;
      gold += loading.addedGold;
      CloseProgram();
      Start();
      EXPECT_TRUE(RunUntilLoaded(GameStep::OutGame));
      EXPECT_EQ(ResourceData().GetCurrency(CurrencyType::Gold), gold);
      CloseProgram();
    }
  }
  EXPECT_THAT(errors, IsEmpty());
}
}  // namespace
