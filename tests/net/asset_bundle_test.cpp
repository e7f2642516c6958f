// Packs of design data: what is taken, and what is refused.
#include <gmock/gmock.h>
#include <httplib.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "engine/base/encoding.h"
#include "engine/files/assets.h"
#include "engine/files/settings.h"
#include "foundation/runtime/app_version.h"
#include "net/asset_bundle_manager.h"
#include "playerdata/game.h"
#include "reports.h"
#include "tables/table_data_manager.h"

namespace {
struct Packs : testing::Test {
  Packs() {
    UseAddress(CacheFolder("host"));
    Publish("table", pack);
  }
  ~Packs() override { Settings::Get().Open(""); }

  void UseAddress(const std::string& address) {
    WriteFile(DataFolder("settings"), "{\"bundleInfoURL\": \"" + address + "\"}");
    Settings::Get().Open(DataFolder("settings"));
  }
  void Put(const std::string& path, const std::string& bytes) {
    const std::filesystem::path file = CacheFolder("host/aos/") + appVersion + "/" + path;
    std::filesystem::create_directories(file.parent_path());
    WriteFile(file, bytes);
  }
  void Publish(const std::string& name, const std::string& bytes) { Put(name + "/3/" + name, bytes); }

  // One start of the game: whether the tables came. It goes on once, and ends unless it gets stuck later.
  bool Load(double seconds = 1, bool ends = true) {
    World world;
    AssetBundleManager& manager = world.Root().Add<AssetBundleManager>();
    int finished = 0;
    manager.LoadAssetBundle([&] { ++finished; });
    world.Step(seconds);
    EXPECT_EQ(finished, 1);
    folder = TableDataManager::packFolder();
    EXPECT_EQ(manager.IsReady(), !folder.empty());
    if (ends) manager.LoadComplete();
    return manager.IsReady();
  }

  void LoadFrom(httplib::Server& server, const std::string& path) {
    server.set_keep_alive_max_count(1);  // it would wait for idle connections at the end
    const int port = server.bind_to_any_port("127.0.0.1");
    std::thread serving([&] { server.listen_after_bind(); });
    UseAddress("http://127.0.0.1:" + std::to_string(port) + path);
    World world;
    AssetBundleManager& manager = world.Root().Add<AssetBundleManager>();
    bool isFinished = false;
    manager.LoadAssetBundle([&] { isFinished = true; });
    while (!isFinished) world.Frame(0.0001);
    EXPECT_TRUE(manager.IsReady());
    server.stop();
    serving.join();
  }

  static AssetBundleManager::Files Tables() {
    AssetBundleManager::Files files;
    for (const std::string& name : AssetNames("tables")) files[name] = *ReadFile(AssetPath("tables/" + name + ".json"));
    return files;
  }
  static std::string PackWith(const std::string& name, const std::string& text) {
    AssetBundleManager::Files files = Tables();
    files[name] = text;
    return AssetBundleManager::MakePack(files);
  }

  // The table without the row that holds this text.
  static std::string PackWithout(const std::string& name, const std::string& row) {
    std::string text = Tables()[name];
    const size_t from = text.rfind('\n', text.find(row));
    return PackWith(name, text.erase(from, text.find('\n', from + 1) - from));
  }

  TemporaryFolders folders;
  Reports reports;
  const std::string pack = PackWith("../../escaped", "{}");
  const std::string line = AssetBundleManager::Describe("table", 3, pack);
  std::string folder;
};

TEST_F(Packs, BringTablesAndNothingElse) {
  Put("bundleinfo", "\r\n" + line + "other 1\r\n");
  ASSERT_TRUE(Load());
  EXPECT_EQ(ReadFile(folder + "/Table_Tips.json"), Tables()["Table_Tips"]);
  for (const auto& entry : std::filesystem::recursive_directory_iterator(CacheFolder()))
    EXPECT_EQ(entry.path().string().find("escaped"), std::string::npos);
}

TEST_F(Packs, ThatDontAgreeWithTheIndexAreRefused) {
  const std::string crc = std::to_string(Crc32(pack));
  const struct {
    std::string index;
    bool isTaken;
  } cases[] = {{"table 3 " + crc, true},     {"table 3 " + crc + " " + std::string(32, 'a'), false},
               {"table 3 1", false},         {"table 4 " + crc, false},  // isn't there
               {"../table 3 " + crc, false}, {"", false}};
  for (const auto& c : cases) {
    Put("bundleinfo", c.index);
    EXPECT_EQ(Load(), c.isTaken) << c.index;
  }
}

// A pack is taken with all that it holds, or the game goes on with its own tables and its own tuning record.
TEST_F(Packs, ThatAreNotWholeChangeNothing) {
  AssetBundleManager::Files withoutTips = Tables(), withoutRecord = Tables();
  withoutTips.erase("Table_Tips");
  withoutRecord.erase("GameConfigManager");
  std::string withoutQuests = Tables()["Table_Quest"];
  withoutQuests.replace(withoutQuests.find("\"DailyQuest\""), 12, "\"Other\"");
  const struct {
    const char* what;
    std::string pack;
    bool isTaken;
  } cases[] = {
      {"no pack at all", "tables", false},
      {"a missing table", AssetBundleManager::MakePack(withoutTips), false},
      {"an empty table", PackWith("Table_Tips", "{\"Tips\": []}"), false},
      {"a table without its first list", PackWith("Table_InGameStage", "{\"StageExpInfo\": [{\"Level\": 1}]}"), false},
      {"a table without one of its lists", PackWith("Table_Quest", withoutQuests), false},
      {"a table without a good row", PackWith("Table_Tips", "{\"Tips\": [{\"ID\": \"one\"}]}"), false},
      {"a broken record", PackWith("GameConfigManager", "Please log in"), false},
      {"a record that would stop the clocks", PackWith("GameConfigManager", "{\"EnergyRefillTime\": -1}"), true},
      {"a million monsters",
       PackWith("Table_InGameStage_Wave", "{\"StageSpawnInfo_Common\": [{\"Index\": 1, \"SpawnRepeat\": 1000000}]}"),
       false},
      {"a text many times longer than all others",
       PackWith("Table_Tips", "{\"Tips\": [{\"ID\": 1, \"Text\": \"" + std::string(5000, 'a') + "\"}]}"), true},
      {"a hero less", PackWithout("Table_Character", "{\"CharacterType\": \"Chef\", \"Tier\""), false},
      {"a product less", PackWithout("Table_Shop", "{\"Key\": \"Shop_Crystal_02\""), false},
      {"a tip less", PackWithout("Table_Tips", "{\"ID\": 2,"), true},
      {"nothing but brackets", PackWith("Table_Tips", std::string(1 << 20, '[')), false},
      {"more than tables can need", PackWith("Table_Tips", std::string(9 << 20, ' ')), false},
      {"no record", AssetBundleManager::MakePack(withoutRecord), true},
      {"a bad row", PackWith("Table_Tips", "{\"Tips\": [\n{\"ID\": 1},\n{\"ID\": \"two\"},\n{\"ID\": 3,,}\n]}"), true},
  };
  for (const auto& c : cases) {
    Publish("table", c.pack);
    Put("bundleinfo", AssetBundleManager::Describe("table", 3, c.pack));
    EXPECT_EQ(Load(), c.isTaken) << c.what;
  }
}

TEST_F(Packs, AreKeptForAStartWithoutNetwork) {
  Put("bundleinfo", line);
  ASSERT_TRUE(Load());
  std::filesystem::remove_all(CacheFolder("host"));
  EXPECT_TRUE(Load());
  Put("bundleinfo", "<html>\n<body> Please log in </body>\n</html>");
  EXPECT_TRUE(Load());
  EXPECT_TRUE(Load());  // the page has not replaced the index
}

TEST_F(Packs, WithWhichAStartNeverEndedAreNotUsedAgain) {
  Put("bundleinfo", line);
  EXPECT_TRUE(Load(1, false));
  EXPECT_FALSE(Load());
  EXPECT_FALSE(Load());
  const std::string next = PackWith("other", "{}");
  Publish("table", next);
  Put("bundleinfo", AssetBundleManager::Describe("table", 3, next));
  EXPECT_TRUE(Load());
  EXPECT_TRUE(Load());
}

TEST_F(Packs, ThatTheIndexNoLongerNamesAreThrownAway) {
  const auto count = [] { return std::ranges::distance(std::filesystem::directory_iterator(CacheFolder("packs"))); };
  Put("bundleinfo", line);
  ASSERT_TRUE(Load());
  EXPECT_EQ(count(), 2);  // as it came, and its tables
  Put("bundleinfo", "other 1 1");
  EXPECT_FALSE(Load());
  EXPECT_EQ(count(), 0);
}

TEST_F(Packs, OnlyComeByHttpsFromOtherComputers) {
  UseAddress("http://192.0.2.1/game");
  EXPECT_FALSE(Load(0));  // without asking there
  EXPECT_THAT(reports, testing::Contains(testing::HasSubstr("only come by https")));
}

TEST_F(Packs, ComeFromAServer) {
  Put("bundleinfo", line);
  httplib::Server server;
  server.set_mount_point("/game", CacheFolder("host"));
  LoadFrom(server, "/game/");
}

TEST_F(Packs, OfALongIndexComeAFewAtATime) {
  std::string index;
  for (int i = 0; i < 300; ++i) index += AssetBundleManager::Describe("other" + std::to_string(i), 3, pack);
  Put("bundleinfo", index + line);
  std::atomic<int> running = 0, most = 0;
  httplib::Server server;
  server.Get("/.*", [&](const httplib::Request& request, httplib::Response& response) {
    most = std::max(most.load(), ++running);
    std::this_thread::sleep_for(std::chrono::microseconds(200));
    const auto bytes = ReadFile(CacheFolder("host") + request.path);
    bytes ? response.set_content(*bytes, "application/octet-stream") : void(response.status = 404);
    --running;
  });
  server.new_task_queue = [] { return new httplib::ThreadPool(32); };
  LoadFrom(server, "");
  EXPECT_LE(most, 4);
}

TEST_F(Packs, DontHoldTheStartForever) {
  const int silent = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof address;
  bind(silent, reinterpret_cast<sockaddr*>(&address), size);
  listen(silent, 5);
  getsockname(silent, reinterpret_cast<sockaddr*>(&address), &size);
  UseAddress("http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)));
  EXPECT_FALSE(Load(41));
  close(silent);

  Settings::Get().Open("");  // no packs are set up
  EXPECT_FALSE(Load(0));
}
}  // namespace
