// The game comes up whatever fails around it, and loses nothing.
#include <fcntl.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>

#include "foundation/runtime/app_version.h"
#include "foundation/runtime/travel.h"
#include "net/asset_bundle_manager.h"
#include "net/norvane_service.h"
#include "net/servers.h"
#include "platform/account.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "program.h"
#include "tables/table.h"
#include "ui/frame/dialogs.h"

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {
// Takes connections, and says nothing.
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

struct Faults : Program {
  // Somebody who has 50 gold.
  Faults() {
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
    Owned().AddCurrency(CurrencyType::Gold, 50);
    Close();
  }
  static void SetPacks(const std::string& index, const std::string& packs) {
    WriteFile(DataFolder("settings.json"),
              "{\"bundleInfoURL\": \"" + index + "\", \"downloadURL\": \"" + packs + "\"}");
  }
  static void PublishPack(const std::string& pack) {
    const std::string folder = CacheFolder("host/aos/" + std::string(appVersion));
    std::filesystem::create_directories(folder + "/table/1");
    WriteFile(folder + "/bundleinfo", AssetBundleManager::Describe("table", 1, pack));
    WriteFile(folder + "/table/1/table", pack);
  }
  static void Damage(const std::string& file) { WriteFile(DataFolder(file), "\x1f damaged"); }
};

const auto silent = [](const auto&) {};
// Says once that the save has changed.
auto OtherSave() {
  return [asked = false](const auto& answer) mutable {
    answer(std::exchange(asked, true) ? SaveConflictResult::Done : SaveConflictResult::OtherSave);
  };
}

TEST_F(Faults, OfServicesAndFilesDontKeepTheGameFromStarting) {
  const SilentServer server;
  const auto signIn = [](auto ask) { return [ask] { GooglePlayGame::Instance()->login.request = ask; }; };
  const auto account = [](auto question, auto ask) {
    return [=] { (PlatformLoginManager::Instance()->*question).request = ask; };
  };
  const struct {
    const char* name;
    std::function<void()> files;  // before the start
    std::function<void()> services;
    const char* report = "";  // what the player's log says; nothing else may be an error
  } cases[] = {
      {"no network", [] { SetPacks("http://127.0.0.1:1", "http://127.0.0.1:1"); }, {}},
      {"silent index", [&] { SetPacks(server.address, server.address); }, {}, "LoadAssetBundle Timeout"},
      {"silent pack",
       [&] {
         PublishPack(AssetBundleManager::MakePack({{"Table_Tips", "{}"}}));
         SetPacks(CacheFolder("host"), server.address);
       },
       {},
       "LoadAssetBundle Timeout"},
      {"broken pack",
       [] {
         PublishPack("nonsense");
         SetPacks(CacheFolder("host"), CacheFolder("host"));
       },
       {},
       "the table pack can't be read"},
      {"tables that can't be read",
       [] {
         AssetBundleManager::Files files;
         for (const TableKind& kind : TableKind::All()) files[std::string(kind.name)] = "{\"Rows\": [}";
         PublishPack(AssetBundleManager::MakePack(files));
         SetPacks(CacheFolder("host"), CacheFolder("host"));
       },
       {},
       "packs/table"},
      {"empty tables",
       [] {
         AssetBundleManager::Files files;
         for (const TableKind& kind : TableKind::All()) files[std::string(kind.name)] = "{}";
         PublishPack(AssetBundleManager::MakePack(files));
         SetPacks(CacheFolder("host"), CacheFolder("host"));
       },
       {}},
      {"silent start check", {}, [] { NorvaneService::Instance()->check = [](const auto&) {}; }, "doesn't answer"},
      {"silent servers",
       [] {
         WriteFile(DataFolder("settings.json"), "{\"testMode\": true}");
         transport = [](const auto&...) {};
       },
       {},
       "doesn't answer"},
      {"start check answers twice",
       {},
       [] {
         NorvaneService::Instance()->check = [](const auto& answer) {
           const NorvaneInitCheckInfo info{.userState = 1, .needUpdate = -1};
           answer(&info), answer(nullptr);
         };
       }},
      {"silent sign-in", {}, signIn(silent), "doesn't answer"},
      {"sign-in answers twice", {}, signIn([](const auto& answer) { answer(false), answer(true); })},
      {"silent account check", {}, account(&PlatformLoginManager::checkLogin, silent), "doesn't answer"},
      {"account check answers twice",
       {},
       account(&PlatformLoginManager::checkLogin,
               [](const auto& answer) { answer(SaveConflictResult::Done), answer(SaveConflictResult::OtherSave); })},
      {"another account's save", {}, account(&PlatformLoginManager::checkLogin, OtherSave())},
      {"another device's save", {}, account(&PlatformLoginManager::checkDevice, OtherSave())},
      {"another save and a silent server",
       {},
       [&] {
         account(&PlatformLoginManager::checkLogin, OtherSave())();
         account(&PlatformLoginManager::updateDevice, silent)();
       },
       "doesn't answer"},
      {"damaged store", [] { Damage("store"); }, {}, "store"},
      {"damaged key", [] { Damage("store.key"); }, {}},
      {"damaged settings", [] { Damage("settings.json"); }, {}, "settings.json"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    errors.clear(), warnings.clear();
    if (c.files) c.files();
    Start();
    if (c.services) c.services();
    EXPECT_TRUE(Arrive(GameStep::OutGame, 100));
    EXPECT_EQ(Gold(), 50);
    EXPECT_EQ(UserDataManager::UserHeroData.GetDeck(1).size(), 5);
    std::erase_if(errors, [&](const std::string& error) {
      if (*c.report) warnings.push_back(error);
      return *c.report && error.find(c.report) != std::string::npos;
    });
    EXPECT_THAT(errors, IsEmpty());
    if (*c.report) {
      EXPECT_THAT(warnings, Contains(HasSubstr(c.report)));
    }
    Close();
    std::filesystem::remove(DataFolder("settings.json"));
    std::filesystem::remove_all(CacheFolder("packs"));
    transport = {};
  }
}

TEST_F(Faults, AnotherSaveCountsHoweverLateItIsTold) {
  Start();
  std::vector<PlatformLoginManager::Callback> asked;
  PlatformLoginManager::Instance()->checkLogin.request = [&](const auto& answer) {
    asked.push_back(answer);
    if (asked.size() > 1) answer(SaveConflictResult::Done);
  };
  EXPECT_TRUE(Arrive(GameStep::OutGame, 100));
  asked.front()(SaveConflictResult::OtherSave);
  world->Frame(0.01);
  EXPECT_TRUE(Session::Current().IsLoading);
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_EQ(asked.size(), 2);
}

// Only the store itself was copied from another device, without the key of its saves.
TEST_F(Faults, ForeignSavesAreKept) {
  Damage("store.key"), Damage("store.key.copy");
  Start();
  EXPECT_TRUE(Arrive(GameStep::InGame));  // he begins anew
  EXPECT_EQ(Gold(), 0);
  EXPECT_THAT(errors, Contains(HasSubstr("They will be kept")));
  EXPECT_TRUE(Store::Get().Has("UserResourceData.kept"));
}

TEST_F(Faults, OnlyAStoresBuildIsAskedToUpdate) {
  const auto start = [&](const char* installer, int needUpdate) {
    Start();
    GameManager::Instance()->installer = installer;
    NorvaneService::Instance()->check = [needUpdate](const auto& answer) {
      const NorvaneInitCheckInfo info{.userState = 1, .needUpdate = needUpdate};
      answer(&info);
    };
    return Arrive(GameStep::OutGame) > 0;
  };
  EXPECT_TRUE(start("", 1));
  Close();
  EXPECT_FALSE(start("com.android.vending", 1));
  EXPECT_FALSE(IsShown("buttonPlay"));
  Close();
  EXPECT_FALSE(start("com.android.vending", 2));
  Tap("buttonPlay");
  EXPECT_TRUE(Arrive(GameStep::OutGame));
}

// What was played must not count as time away.
TEST_F(Faults, ClosingTheWindowEndsTheTimePlayed) {
  const auto lastManaged = [] { return *UserDataManager::UserRestaurantData.LastManageTime; };
  for (const bool isMinimised : {false, true}) {
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
    world->Step(100);
    const int played = TimeManager::GetCurrentTime(false);
    if (isMinimised) world->Pause(true), now += 500;
    Close();
    now += 500;
    Start();
    EXPECT_TRUE(Arrive(GameStep::OutGame));
    EXPECT_EQ(lastManaged(), played) << isMinimised;
    Close();
  }
  now -= 30 * TimeManager::Day;  // after a clock that ran ahead
  Start();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_LE(lastManaged(), TimeManager::GetCurrentTime(false));
}

TEST_F(Faults, AFullDiskIsToldOnTheScreen) {
  Start();
  EXPECT_TRUE(Arrive(GameStep::OutGame));
  const auto play = [&] {
    Owned().AddCurrency(CurrencyType::Gold, 1);
    Owned().Save(true);
    world->Frame(0.01);
    Store::Get().FlushAndWait();
    world->Frame(0.01);
  };
  EXPECT_FALSE(UIPopup_GeneralNotify::GetActive());
  std::filesystem::create_directories(DataFolder("store.new/in the way"));
  for (int i = 0; i < 2; ++i) {
    play();
    EXPECT_EQ(UIPopup_GeneralNotify::GetActive(), i == 0);  // once
    world->Step(6);
  }
  std::filesystem::remove_all(DataFolder("store.new"));
  play();
  EXPECT_TRUE(UIPopup_GeneralNotify::GetActive());
}

// The window is closed after every step of every way. The next start finds what there was.
TEST_F(Faults, ClosingTheWindowLosesNothing) {
  const struct {
    const char* name;
    std::function<void()> begin;
    int gain = 0;
  } ways[] = {
      {"start", [] {}},
      {"to the battle",
       [&] {
         Arrive(GameStep::OutGame);
         Travel::Get().ToBattle({});
       }},
      {"home",
       [&] {
         Arrive(GameStep::OutGame);
         Travel::Get().ToBattle({});
         Arrive(GameStep::InGame);
         Owned().AddInGameRewardCurrency(CurrencyType::Gold, 1);
         Travel::Get().ToRestaurant();
       },
       1},
      {"reload",
       [&] {
         Arrive(GameStep::OutGame);
         Owned().AddCurrency(CurrencyType::Gold, 1);
         Travel::Get().Reload();
       },
       1},
  };
  BigInteger gold = 50;
  for (const auto& way : ways) {
    SCOPED_TRACE(way.name);
    bool isThere = false;
    for (int closeAfter = 0; !isThere && !HasFailure(); ++closeAfter) {
      SCOPED_TRACE(closeAfter);
      Start();
      way.begin();
      for (int step = 0; step < closeAfter; ++step)
        for (const size_t before = steps.size(); steps.size() == before && Session::Current().IsLoading;)
          world->Frame(1 / 60.0);
      isThere = !Session::Current().IsLoading;
      gold += way.gain;
      Close();
      Start();
      EXPECT_TRUE(Arrive(GameStep::OutGame));
      EXPECT_EQ(Owned().GetCurrency(CurrencyType::Gold), gold);
      Close();
    }
  }
  EXPECT_THAT(errors, IsEmpty());
}
}  // namespace
