// Measures the game server with the data of a year with 10,000 players, and counts requests without a response when
// many players connect at the same time. Everything runs on this computer.
#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <httplib.h>

#include <atomic>
#include <thread>

#include "engine/base/encoding.h"
#include "engine/files/folders.h"
#include "tools/server/http_server.h"

namespace {
// One server with a filled database serves both benchmarks. HandleOneRequest calls it directly and
// times one endpoint after another; PlaySessions puts an HTTP server in front of it and sends the
// same requests from many threads. Both take the fields from MakeForm, whose keys belong to
// players that the database already contains.
constexpr int players = 10'000;
// The stored saves consist of another letter, so the first upload of a player really changes the
// data.
const std::string save(15'000, 's');

// Pads the number with zeros to 22 characters and wraps it around, so player 10,007 becomes player
// 7 and always exists.
std::string Key(int player) { return fmt::format("{:022}", player % players); }

struct ServerAfterAYear {
  // The clock stands still at 52 and a half weeks after its starting value, so the week cannot
  // change during a measurement.
  ServerAfterAYear() : server(GetDataPath("database"), [] { return 1'767'571'200 + 52.5 * 7 * 86400; }) {
    Database& database = server.database;
    Transaction transaction(database);
    for (int i = 0; i < players; ++i)
      database.Query("INSERT INTO players (key, id, device, save, came) VALUES (?, ?, ?, ?, 0)", Key(i), Key(i), Key(i),
                     std::string(save.size(), 'o'));
    // The rift gets 53 weeks of 10,000 scores each, which is 530,000 rows. 7919 shares no factor
    // with 50,000, so the scores within a week all differ, while in the tower about 111 players
    // share each score.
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
  // Built at the first call and then kept, so changes made by earlier requests remain for later
  // ones.
  static ServerAfterAYear& Get() {
    static ServerAfterAYear year;
    return year;
  }
  // Must stay before the server, whose database path is determined after these folders are set up.
  TemporaryFolders folders;
  GameServer server;
};

// The requests of a play session, from the start of the game to the upload of the save.
constexpr const char* endpoints[] = {"initGameCheck",   "connectPlatformUser", "getGameEnv",          "updateGameEnv",
                                     "loadUserData",    "riftGetRankState",    "riftGetRankListPage", "riftGetMyRank",
                                     "getRankListPage", "updateRankScore",     "getMyRank",           "saveUserData"};

// One form for all endpoints, with the fields that any of them may need. Length and checksum are
// computed from the same save that is uploaded.
GameServer::Form MakeForm(int player) {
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

void HandleOneRequest(benchmark::State& state) {
  GameServer& server = ServerAfterAYear::Get().server;
  const char* endpoint = endpoints[state.range(0)];
  int player = 0;
  // Steps of 7919 visit all 10,000 players before one repeats, in a scattered order: 7919, 5838,
  // 3757.
  for (auto _ : state)
    if (!server.HandleRequest(endpoint, MakeForm(player += 7919), save)) state.SkipWithError("there was no response");
  state.SetLabel(endpoint);
}
BENCHMARK(HandleOneRequest)->DenseRange(0, int(std::size(endpoints)) - 1)->Unit(benchmark::kMicrosecond);

// The given number of play sessions, by 200 players at the same time, who send their requests without a pause.
void PlaySessions(benchmark::State& state) {
  const HttpServer httpServer(ServerAfterAYear::Get().server, 0);
  // Cuts off the last character, as the paths below bring their own slash.
  const std::string address = httpServer.Address().substr(0, httpServer.Address().size() - 1);
  const int sessionCount = int(state.range(0));
  std::atomic<int> next = 0, failedRequests = 0;
  const auto play = [&] {
    // Each thread takes the next session number until none is left, so no session is played twice
    // and quick threads play more.
    for (int player = 0; (player = next++) < sessionCount;)
      for (const std::string endpoint : endpoints) {
        std::string form;
        for (const auto& [name, value] : MakeForm(player))
          form += fmt::format("--part\r\nContent-Disposition: form-data; name=\"{}\"\r\n\r\n{}\r\n", name, value);
        form += "--part\r\nContent-Disposition: form-data; name=\"saveFile2\"; filename=\"save\"\r\n\r\n" + save +
                "\r\n--part--\r\n";
        // A new client per request means a new connection each time, which is the load to be
        // tested.
        httplib::Client client(address);
        client.set_read_timeout(10);
        client.set_tcp_nodelay(true);
        const auto response = client.Post("/" + endpoint, form, "multipart/form-data; boundary=part");
        // Counts a missing response, such as one later than ten seconds, as well as any status
        // other than 200.
        failedRequests += !response || response->status != 200;
      }
  };
  for (auto _ : state) {
    // The vector joins its threads when it is destroyed, so the iteration lasts until the final
    // response.
    std::vector<std::jthread> playerThreads;
    for (int i = 0; i < 200; ++i) playerThreads.emplace_back(play);
  }
  state.counters["unanswered"] = failedRequests.load();
}
// A single iteration, because the session counter is not reset and a second one would find nothing
// to play. Real time is used since the work happens in other threads.
BENCHMARK(PlaySessions)->Arg(500)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);
}  // namespace

BENCHMARK_MAIN();
