// Tests of downloaded packs with design data: which ones the game uses, and which ones it refuses.
#include <gmock/gmock.h>
#include <httplib.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "engine/base/encoding.h"
#include "engine/files/assets.h"
#include "engine/files/settings.h"
#include "foundation/runtime/app_version.h"
#include "logged_errors.h"
#include "net/asset_bundle_manager.h"
#include "playerdata/game.h"
#include "tables/table_data_manager.h"

namespace {
// Runs the game's handling of downloaded table packs against a plain folder that plays the server,
// and in some tests against a local HTTP server. The constructor points the settings to that
// folder and publishes a pack, but no index: a test writes `bundleinfo` itself and then calls
// Load. Each Load builds a new world and a new manager, so several calls in a row show what one
// start leaves for the next. PackWith and PackWithout begin with the complete built-in tables and
// change one of them, so a refusal can be traced to that change.
struct AssetPackTest : testing::Test {
  AssetPackTest() {
    UseAddress(GetCachePath("host"));
    Publish("table", pack);
  }
  // A destructor's body runs before the members are destroyed, so the shared settings let go of
  // their file while `folders` still exists.
  ~AssetPackTest() override { Settings::Get().Open(""); }

  // The address can be a folder or a URL. It goes into the JSON text as it is, so it must not
  // contain quotes or backslashes.
  void UseAddress(const std::string& address) {
    WriteFile(GetDataPath("settings"), "{\"bundleInfoURL\": \"" + address + "\"}");
    Settings::Get().Open(GetDataPath("settings"));
  }
  void WriteServerFile(const std::string& path, const std::string& bytes) {
    const std::filesystem::path file = GetCachePath("host/aos/") + appVersion + "/" + path;
    std::filesystem::create_directories(file.parent_path());
    WriteFile(file, bytes);
  }
  // The version is fixed at 3. So an index that names version 4 leads to a path that doesn't
  // exist.
  void Publish(const std::string& name, const std::string& bytes) { WriteServerFile(name + "/3/" + name, bytes); }

  // Starts the game once, and returns whether it uses the tables of a pack. With `finishes` false, the start never
  // ends.
  bool Load(double seconds = 1, bool finishes = true) {
    World world;
    AssetBundleManager& manager = world.Root().Add<AssetBundleManager>();
    int finishCount = 0;
    // The callback must run exactly once, whether the pack is used or refused. Otherwise the start
    // would hang or continue twice.
    manager.LoadAssetBundle([&] { ++finishCount; });
    world.PlayFor(seconds);
    EXPECT_EQ(finishCount, 1);
    folder = TableDataManager::getPackFolder();
    EXPECT_EQ(manager.IsReady(), !folder.empty());
    // Without this call, the start counts as one that never finished, and the next Load refuses
    // the same pack.
    if (finishes) manager.LoadComplete();
    return manager.IsReady();
  }

  void LoadFrom(httplib::Server& server, const std::string& path) {
    server.set_keep_alive_max_count(1);  // otherwise stop() would wait for idle connections
    // The port is bound before the thread starts, because the address in the settings needs its
    // number.
    const int port = server.bind_to_any_port("127.0.0.1");
    std::thread serving([&] { server.listen_after_bind(); });
    UseAddress("http://127.0.0.1:" + std::to_string(port) + path);
    World world;
    AssetBundleManager& manager = world.Root().Add<AssetBundleManager>();
    bool isFinished = false;
    manager.LoadAssetBundle([&] { isFinished = true; });
    while (!isFinished) world.PlayFrame(0.0001);
    EXPECT_TRUE(manager.IsReady());
    // Ends listen_after_bind() in the other thread. Without it, join() would wait forever.
    server.stop();
    serving.join();
  }

  static AssetBundleManager::Files Tables() {
    AssetBundleManager::Files files;
    for (const std::string& name : FindAssetNames("tables"))
      files[name] = *ReadFile(AssetPath("tables/" + name + ".json"));
    return files;
  }
  static std::string PackWith(const std::string& name, const std::string& text) {
    AssetBundleManager::Files files = Tables();
    files[name] = text;
    return AssetBundleManager::MakePack(files);
  }

  // The pack without the first row of this table that contains `row`.
  static std::string PackWithout(const std::string& name, const std::string& row) {
    std::string text = Tables()[name];
    // Cuts from the line break before the row up to the next one, so exactly one line goes,
    // together with its comma. The row must occur in the text: otherwise rfind would search from
    // the end, and the last line would go instead.
    const size_t begin = text.rfind('\n', text.find(row));
    return PackWith(name, text.erase(begin, text.find('\n', begin + 1) - begin));
  }

  TemporaryFolders folders;
  LoggedErrors reports;
  // The name of the additional file would lead out of the pack's folder if it were used as a path.
  // The rest is complete, so the game must still accept the pack.
  const std::string pack = PackWith("../../escaped", "{}");
  const std::string indexLine = AssetBundleManager::MakeIndexLine("table", 3, pack);
  std::string folder;
};

TEST_F(AssetPackTest, ContainsOnlyTables) {
  // The blank line, the Windows line ends and the line with too few fields must not keep the game
  // from finding the good line.
  WriteServerFile("bundleinfo", "\r\n" + indexLine + "other 1\r\n");
  ASSERT_TRUE(Load());
  EXPECT_EQ(ReadFile(folder + "/Table_Tips.json"), Tables()["Table_Tips"]);
  // From a folder in `packs`, two levels up is still the cache folder, so the search covers all of
  // it.
  for (const auto& entry : std::filesystem::recursive_directory_iterator(GetCachePath()))
    EXPECT_EQ(entry.path().string().find("escaped"), std::string::npos);
}

TEST_F(AssetPackTest, IsRefusedIfItDoesNotMatchTheIndex) {
  const std::string crc = std::to_string(Crc32(pack));
  // The good index comes first and leaves a stored pack behind. So the other cases also show that
  // the stored pack doesn't replace a refused one.
  const struct {
    std::string index;
    bool isUsed;
  } cases[] = {{"table 3 " + crc, true},     {"table 3 " + crc + " " + std::string(32, 'a'), false},
               {"table 3 1", false},         {"table 4 " + crc, false},  // this version doesn't exist
               {"../table 3 " + crc, false}, {"", false}};
  for (const auto& c : cases) {
    WriteServerFile("bundleinfo", c.index);
    EXPECT_EQ(Load(), c.isUsed) << c.index;
  }
}

// The game uses all files of a pack, or only its built-in tables and GameConfigManager.json.
TEST_F(AssetPackTest, IsRefusedIfItIsIncomplete) {
  AssetBundleManager::Files withoutTips = Tables(), withoutConfig = Tables();
  withoutTips.erase("Table_Tips");
  withoutConfig.erase("GameConfigManager");
  std::string withoutQuests = Tables()["Table_Quest"];
  // The searched text has 12 characters with its quotes. Only the name of the list changes, so the
  // JSON stays valid and just the list is missing.
  withoutQuests.replace(withoutQuests.find("\"DailyQuest\""), 12, "\"Other\"");
  const struct {
    const char* description;
    std::string pack;
    bool isUsed;
  } cases[] = {
      {"no pack at all", "tables", false},
      {"a missing table", AssetBundleManager::MakePack(withoutTips), false},
      {"an empty table", PackWith("Table_Tips", "{\"Tips\": []}"), false},
      {"a table without its first list", PackWith("Table_InGameStage", "{\"StageExpInfo\": [{\"Level\": 1}]}"), false},
      {"a table without one of its lists", PackWith("Table_Quest", withoutQuests), false},
      {"a table without a good row", PackWith("Table_Tips", "{\"Tips\": [{\"ID\": \"one\"}]}"), false},
      {"a GameConfigManager.json that can't be read", PackWith("GameConfigManager", "Please log in"), false},
      {"a GameConfigManager.json with an impossible time", PackWith("GameConfigManager", "{\"EnergyRefillTime\": -1}"),
       true},
      {"a million monsters",
       PackWith("Table_InGameStage_Wave", "{\"StageSpawnInfo_Common\": [{\"Index\": 1, \"SpawnRepeat\": 1000000}]}"),
       false},
      {"a text many times longer than all others",
       PackWith("Table_Tips", "{\"Tips\": [{\"ID\": 1, \"Text\": \"" + std::string(5000, 'a') + "\"}]}"), true},
      {"a missing hero", PackWithout("Table_Character", "{\"CharacterType\": \"Chef\", \"Tier\""), false},
      {"a missing product", PackWithout("Table_Shop", "{\"Key\": \"Shop_Crystal_02\""), false},
      {"a missing tip", PackWithout("Table_Tips", "{\"ID\": 2,"), true},
      {"a missing text of a button", PackWithout("Table_Language", "{\"Key\": \"Button_"), false},
      {"a missing text of a tutorial", PackWithout("Table_Language", "{\"Key\": \"Tuto_Hunt_01\""), false},
      {"a missing line that guests say", PackWithout("Table_Language", "{\"Key\": \"Speech_Eat_Customer_0"), true},
      {"only brackets", PackWith("Table_Tips", std::string(1 << 20, '[')), false},
      {"a table that is too large", PackWith("Table_Tips", std::string(9 << 20, ' ')), false},
      {"no GameConfigManager.json", AssetBundleManager::MakePack(withoutConfig), true},
      {"a row with an error",
       PackWith("Table_Tips", "{\"Tips\": [\n{\"ID\": 1},\n{\"ID\": \"two\"},\n{\"ID\": 3,,}\n]}"), true},
  };
  // The index is made from the same bytes as the pack, so the checksum matches and a refusal must
  // come from the content.
  for (const auto& c : cases) {
    Publish("table", c.pack);
    WriteServerFile("bundleinfo", AssetBundleManager::MakeIndexLine("table", 3, c.pack));
    EXPECT_EQ(Load(), c.isUsed) << c.description;
  }
}

TEST_F(AssetPackTest, IsStoredForStartsWithoutANetwork) {
  WriteServerFile("bundleinfo", indexLine);
  ASSERT_TRUE(Load());
  // Now neither the index nor the pack can be fetched, so the next start depends on its stored
  // copies.
  std::filesystem::remove_all(GetCachePath("host"));
  EXPECT_TRUE(Load());
  WriteServerFile("bundleinfo", "<html>\n<body> Please log in </body>\n</html>");
  EXPECT_TRUE(Load());
  EXPECT_TRUE(Load());  // the login page has not replaced the stored index
}

TEST_F(AssetPackTest, IsNotUsedAgainAfterAStartThatNeverFinished) {
  WriteServerFile("bundleinfo", indexLine);
  EXPECT_TRUE(Load(1, false));
  EXPECT_FALSE(Load());
  // The start before this one did finish, but with the built-in tables. That must not clear the
  // pack's bad record.
  EXPECT_FALSE(Load());
  // One more file changes the bytes and thereby the checksum. So this counts as a new pack
  // although its name and version are the same.
  const std::string nextPack = PackWith("other", "{}");
  Publish("table", nextPack);
  WriteServerFile("bundleinfo", AssetBundleManager::MakeIndexLine("table", 3, nextPack));
  EXPECT_TRUE(Load());
  EXPECT_TRUE(Load());
}

TEST_F(AssetPackTest, IsDeletedWhenTheIndexNoLongerContainsIt) {
  const auto countFiles = [] {
    return std::ranges::distance(std::filesystem::directory_iterator(GetCachePath("packs")));
  };
  WriteServerFile("bundleinfo", indexLine);
  ASSERT_TRUE(Load());
  EXPECT_EQ(countFiles(), 2);  // the pack, and the folder with its tables
  // This is a valid index without the pack, unlike a login page or a missing server, which leave
  // the stored files alone.
  WriteServerFile("bundleinfo", "other 1 1");
  EXPECT_FALSE(Load());
  EXPECT_EQ(countFiles(), 0);
}

TEST_F(AssetPackTest, NeedsHttpsFromOtherComputers) {
  UseAddress("http://192.0.2.1/game");
  EXPECT_FALSE(Load(0));  // fails without sending a request
  EXPECT_THAT(reports, testing::Contains(testing::HasSubstr("only come by https")));
}

TEST_F(AssetPackTest, IsDownloadedFromAServer) {
  WriteServerFile("bundleinfo", indexLine);
  httplib::Server server;
  server.set_mount_point("/game", GetCachePath("host"));
  LoadFrom(server, "/game/");
}

TEST_F(AssetPackTest, IsDownloadedWithFewOthersAtTheSameTime) {
  std::string index;
  // None of these 300 packs exists on the server, so their requests get a 404. The good pack comes
  // last and must still be loaded.
  for (int i = 0; i < 300; ++i) index += AssetBundleManager::MakeIndexLine("other" + std::to_string(i), 3, pack);
  WriteServerFile("bundleinfo", index + indexLine);
  std::atomic<int> runningRequests = 0, maxRequests = 0;
  httplib::Server server;
  server.Get("/.*", [&](const httplib::Request& request, httplib::Response& response) {
    maxRequests = std::max(maxRequests.load(), ++runningRequests);
    std::this_thread::sleep_for(std::chrono::microseconds(200));
    const auto bytes = ReadFile(GetCachePath("host") + request.path);
    bytes ? response.set_content(*bytes, "application/octet-stream") : void(response.status = 404);
    --runningRequests;
  });
  // With 32 threads, the server could handle far more than 4 requests at once, so the limit that
  // is measured is the game's own.
  server.new_task_queue = [] { return new httplib::ThreadPool(32); };
  LoadFrom(server, "");
  EXPECT_LE(maxRequests, 4);
}

TEST_F(AssetPackTest, CantDelayTheStartForever) {
  // A server that accepts connections but never responds.
  const int silentSocket = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof address;
  bind(silentSocket, reinterpret_cast<sockaddr*>(&address), size);
  // The system completes connections in this queue without a call of accept(), so the game
  // connects and then waits for a response.
  listen(silentSocket, 5);
  getsockname(silentSocket, reinterpret_cast<sockaddr*>(&address), &size);
  UseAddress("http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)));
  // Load also checks that the callback has run once, so the game's time limits must end within
  // these 41 seconds.
  EXPECT_FALSE(Load(41));
  close(silentSocket);

  Settings::Get().Open("");  // without the address of an index
  EXPECT_FALSE(Load(0));
}
}  // namespace
