// What the game's servers cost after a year with 10,000 players, and whether they leave anybody unanswered when many
// come at once. Nothing leaves this computer.
#include <benchmark/benchmark.h>
#include <fmt/format.h>

#include <atomic>
#include <thread>

#include "engine/base/encoding.h"
#include "engine/files/folders.h"
#include "tools/server/door.h"

namespace {
constexpr int players = 10'000;
const std::string save(15'000, 's');

std::string Key(int player) { return fmt::format("{:022}", player % players); }

struct Year {
  Year() : server(DataFolder("database"), [] { return 1'767'571'200 + 52.5 * 7 * 86400; }) {
    Database& database = server.database;
    Transaction transaction(database);
    for (int i = 0; i < players; ++i)
      database.Query("INSERT INTO players (key, id, device, save, came) VALUES (?, ?, ?, ?, 0)", Key(i), Key(i), Key(i),
                     std::string(save.size(), 'o'));
    database.Run(R"(
      INSERT INTO accounts (type, id, player) SELECT 'googleplayg', key, key FROM players;
      INSERT INTO mails (until) SELECT 0 FROM players LIMIT 200;
      INSERT INTO mails (player, until) SELECT key, 0 FROM players;
      INSERT INTO taken SELECT key, mails.id FROM players JOIN mails ON mails.player = '';
      INSERT INTO scores SELECT 'infinityTower', 0, key, 1 + rowid % 90, rowid FROM players;
      WITH weeks(number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM weeks WHERE number < 53)
        INSERT INTO scores SELECT 'rift', number, key, 1 + rowid * 7919 % 50000, rowid FROM players, weeks;
      INSERT INTO claims SELECT player, week FROM scores WHERE week BETWEEN 1 AND 51)");
    transaction.Commit();
  }
  static Year& Get() {
    static Year year;
    return year;
  }
  TemporaryFolders folders;
  GameServer server;
};

// A visit, from the start to the copy when the player leaves.
constexpr const char* questions[] = {"initGameCheck",   "connectPlatformUser", "getGameEnv",          "updateGameEnv",
                                     "loadUserData",    "riftGetRankState",    "riftGetRankListPage", "riftGetMyRank",
                                     "getRankListPage", "updateRankScore",     "getMyRank",           "saveUserData"};

GameServer::Form FormOf(int player) {
  const std::string key = ToBase64(Key(player));
  return {{"userID", key},
          {"userKey", key},
          {"platformType", "googleplayg"},
          {"platformUserID", Key(player)},
          {"saveinfo", Key(player)},
          {"rankBoard", "infinityTower"},
          {"score", "1"},
          {"fileLength", std::to_string(save.size())},
          {"crc", std::to_string(Crc16(save))}};
}

void Question(benchmark::State& state) {
  GameServer& server = Year::Get().server;
  const char* question = questions[state.range(0)];
  int player = 0;
  for (auto _ : state)
    if (!server.HandleRequest(question, FormOf(player += 7919), save)) state.SkipWithError("nobody has answered");
  state.SetLabel(question);
}
BENCHMARK(Question)->DenseRange(0, int(std::size(questions)) - 1)->Unit(benchmark::kMicrosecond);

// So many visits, by 200 players at a time who don't wait between their questions.
void Visits(benchmark::State& state) {
  const HttpServer door(Year::Get().server, 0);
  const std::string address = door.Address().substr(0, door.Address().size() - 1);
  const int visits = int(state.range(0));
  std::atomic<int> next = 0, unanswered = 0;
  const auto play = [&] {
    for (int player = 0; (player = next++) < visits;)
      for (const std::string question : questions) {
        httplib::MultipartFormDataItems form{{"saveFile2", save, "save", ""}};
        for (const auto& [name, value] : FormOf(player)) form.push_back({name, value, "", ""});
        httplib::Client client(address);
        client.set_read_timeout(10);
        client.set_tcp_nodelay(true);
        const auto answer = client.Post("/" + question, form);
        unanswered += !answer || answer->status != 200;
      }
  };
  for (auto _ : state) {
    std::vector<std::jthread> crowd;
    for (int i = 0; i < 200; ++i) crowd.emplace_back(play);
  }
  state.counters["unanswered"] = unanswered.load();
}
BENCHMARK(Visits)->Arg(500)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);
}  // namespace

BENCHMARK_MAIN();
