// The servers that two copies of the game can meet on: what they count, whom they believe, and what a sudden end
// leaves.
#include "tools/server/game_server.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

#include "engine/base/encoding.h"
#include "engine/files/folders.h"
#include "net/player_id.h"
#include "net/reply.h"
#include "reports.h"
#include "tools/server/door.h"

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {
std::string Key(int number) { return fmt::format("{:022}", number); }

struct Serving : testing::Test {
  Serving() {
    server.clock = [this] { return now; };
    server.warehouseKey = "secret";
  }
  std::string Ask(const std::string& question, int player, GameServer::Form form = {}, const std::string& file = "") {
    for (const char* field : {"userID", "userKey"}) form.emplace(field, ToBase64(Key(player)));
    return server.HandleRequest(question, form, file).value_or("trouble");
  }
  std::string Save(int player, const std::string& save, const char* option = "0", const std::string& turn = "") {
    return Ask("saveUserData", player,
               {{"saveOption", option},
                {"fileLength", std::to_string(save.size())},
                {"crc", std::to_string(Crc16(save))},
                {"Turn:", turn}},
               save);
  }
  std::string Name(int player, const std::string& device, const std::string& turn = "") {
    return Ask("updateGameEnv", player,
               {{"platform", "Linux"}, {"version", "1"}, {"saveinfo", device}, {"Turn:", turn}});
  }
  std::string Lead(const std::string& account, int player, const std::string& turn = "") {
    return Ask("updatePlatformUserInfo", player,
               {{"platformUserID", account},
                {"platformType", "googleplayg"},
                {"userIDNew", ToBase64(Key(player))},
                {"Turn:", turn}});
  }
  std::string Score(int player, int64_t score, int week = 0) {
    return Ask("riftUpdateScore", player, {{"weekNo", std::to_string(week)}, {"score", std::to_string(score)}});
  }
  std::string Climb(int player, const std::string& floors) {
    return Ask("updateRankScore", player, {{"rankBoard", "infinityTower"}, {"score", floors}});
  }
  std::string Connect(int player, const std::string& account) {
    return Ask("connectPlatformUser", player, {{"platformUserID", account}, {"platformType", "googleplayg"}});
  }

  Reports quiet;
  GameServer server;
  static constexpr double firstWeek = 1'767'571'200, week = 7 * 86400;
  double now = firstWeek + 1000;
};

TEST_F(Serving, MailsAndOrdersEndWhenTheyAreHeard) {
  server.database.Run(
      "INSERT INTO mails (id, title, items, gift) VALUES (1, 'All', '1 2 100, 1 1 5', 1);"  // too much for a mere gift
      "INSERT INTO mails (id, title, player) VALUES (2, 'One', '" +
      Key(1) +
      "');"
      "INSERT INTO orders (id, player, itemNo, amount) VALUES (1, '" +
      Key(1) + "', 2, 7)");
  EXPECT_THAT(Ask("initGameCheck", 1), HasSubstr("&0&2&0&1&All&"));
  EXPECT_THAT(Ask("initGameCheck", 2), Not(HasSubstr("One")));
  EXPECT_EQ(Ask("recvCompleteReward", 2, {{"rewardIndex", "2"}}), "0");  // not his
  EXPECT_EQ(Ask("recvCompleteRemove", 2, {{"Idx", "1"}}), "0");
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Ask("recvCompleteReward", 1, {{"rewardIndex", "1"}}), "1");
    EXPECT_EQ(Ask("recvCompleteReward", 1, {{"rewardIndex", "2"}}), "1");
    EXPECT_EQ(Ask("recvCompleteRemove", 1, {{"Idx", "1"}, {"removeInfo", "Currency:7"}}), "1");
  }
  EXPECT_THAT(Ask("initGameCheck", 1), testing::EndsWith("&0&0&0&0&0"));
  EXPECT_THAT(Ask("initGameCheck", 2), HasSubstr("All"));
}

TEST_F(Serving, AnAccountBelongsToWhoeverNamesItFirst) {
  EXPECT_EQ(Connect(1, "a"), "1&1&googleplayg&" + Key(1) + "&1");
  EXPECT_THAT(Connect(1, "a"), StartsWith("1&1&"));
  EXPECT_EQ(Connect(2, "a"), "1&2&googleplayg&" + Key(1) + "&3");
  EXPECT_EQ(Lead("a", 2), "1");
  EXPECT_THAT(Connect(2, "a"), StartsWith("1&1&"));
  EXPECT_EQ(Ask("getGameEnv", 1), "0&&&&1");
  EXPECT_EQ(Name(1, "DEVICE"), "1");
  EXPECT_EQ(Ask("getGameEnv", 1), "1&Linux&1&DEVICE&2");
}

// Each is asked about, given up, and handled after somebody has asked again and changed it.
TEST_F(Serving, WhatComesLateReplacesNothingNewer) {
  const auto turn = [](const std::string& answer) { return answer.substr(answer.rfind('&') + 1); };
  const struct {
    const char* what;
    std::function<std::string()> ask;
    std::function<std::string(const std::string& value, const std::string& turn)> change;
    const char* kept;
  } cases[] = {
      {"save", [&] { return Ask("getGameEnv", 1); },
       [&](const auto& value, const auto& turn) { return Save(1, value, "0", turn); }, "SELECT save FROM players"},
      {"device", [&] { return Ask("getGameEnv", 1); },
       [&](const auto& value, const auto& turn) { return Name(1, value, turn); }, "SELECT device FROM players"},
      {"account", [&] { return Connect(2, "a"); },
       [&](const auto& value, const auto& turn) { return Lead("a", std::stoi(value), turn); },
       "SELECT ltrim(player, '0') FROM accounts"}};
  Connect(1, "a");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::string first = turn(c.ask()), second = turn(c.ask());
    EXPECT_EQ(c.change("7", second), "1");
    EXPECT_EQ(c.change("6", first), "0");
    EXPECT_EQ(server.database.Run(c.kept)[0][0], "7");
    EXPECT_EQ(c.change("8", second), "1");  // again
    EXPECT_EQ(c.change("9", ""), "1");      // another game says no number
    EXPECT_EQ(server.database.Run(c.kept)[0][0], "9");
  }
}

TEST_F(Serving, SavesAreWholeOrRefused) {
  const std::string save("\0one&\xff", 6);
  EXPECT_EQ(Ask("loadUserData", 1), "0");
  EXPECT_EQ(Save(1, save), "1");
  Ask("getGameEnv", 1), Ask("getGameEnv", 1);
  EXPECT_EQ(Save(1, save, "0", "2"), "1");
  EXPECT_EQ(Save(1, "for the support", "1", "1"), "1");  // asked before, and still wanted
  EXPECT_EQ(Save(1, "late", "1", "0"), "0");
  EXPECT_EQ(Save(1, std::string(GameServer::longestSave + 1, 'x')), "0");
  EXPECT_EQ(Ask("saveUserData", 1, {{"fileLength", "3"}, {"crc", "1"}}, "bad"), "0");
  EXPECT_EQ(Ask("loadUserData", 1), "1&" + ToBase64(save));
}

TEST_F(Serving, NothingOfADeletedPlayerStays) {
  server.database.Run("INSERT INTO switches VALUES ('BigQLog', 100)");
  Connect(1, "a"), Save(1, "save"), Score(1, 5), Climb(1, "5");
  const std::string id = PlayerIDOf(Key(1));
  EXPECT_EQ(Ask("sendLog", 1, {{"data", ToBase64(id + "_aos\thello")}, {"type", "0"}}), "1");
  EXPECT_EQ(Ask("insertRow", 1, {{"credential", "secret"}, {"table", "Log_GameEvent"}, {"UserKey", id}}), "1");
  const auto find = [this, id] {
    int found = 0;
    for (const auto& table : server.database.Run("SELECT name FROM sqlite_master WHERE type = 'table'"))
      for (const auto& row : server.database.Run("SELECT * FROM " + table[0]))
        found += int(std::ranges::count(row, Key(1)) + std::ranges::count(row, id));
    return found;
  };
  server.database.Run(
      "CREATE TABLE letters (text TEXT, player TEXT);"  // of a later version
      "INSERT INTO letters VALUES ('Dear cook', '" +
      Key(1) + "')");
  Ask("getGameEnv", 3);
  server.database.Query("UPDATE players SET switchTo = ? WHERE key = ?", Key(1), Key(3));
  EXPECT_EQ(find(), 9);
  EXPECT_EQ(Ask("deletePlatformUserID", 1), "1");
  EXPECT_EQ(find(), 0);
  EXPECT_THAT(Ask("initGameCheck", 3), StartsWith("1&"));
  EXPECT_EQ(Ask("initGameCheck", 1), "410");  // his other device
  Connect(1, "a"), Save(1, "save"), Climb(1, "5");
  Ask("sendLog", 1, {{"data", ToBase64(id + "_aos\thello")}, {"type", "0"}});
  EXPECT_EQ(find(), 0);
  EXPECT_THAT(Connect(2, "a"), StartsWith("1&1&"));
}

// What belongs to a player names him in a column that is known, or it would stay when he is deleted.
TEST_F(Serving, EveryTableSaysWhoseItsRowsAre) {
  const std::set<std::string> ofNobody{"players", "switches", "versions", "sqlite_sequence"};
  for (const auto& table : server.database.Run("SELECT name FROM sqlite_schema WHERE type = 'table'")) {
    const auto columns =
        server.database.Query("SELECT name FROM pragma_table_info(?) WHERE name IN ('player', 'UserKey')", table[0]);
    EXPECT_EQ(columns.empty(), ofNobody.contains(table[0])) << table[0];
  }
}

TEST_F(Serving, DinersThatWereGivenUpGoWithTheOneThatStayed) {
  const auto save = [this](int player) { return Ask("loadUserData", player) != "0"; };
  for (int player = 1; player <= 5; ++player) Save(player, "save");
  Connect(1, "a"), Lead("a", 2);       // 2 was kept
  Name(3, "HERE"), Name(2, "HERE");    // and taken where 3 had been
  Connect(4, "b"), Name(4, "THERE");   // 4 has a visitor's device, but an account leads to him
  Name(2, "THERE"), Name(5, "OTHER");  // 5 is a stranger
  EXPECT_EQ(Ask("deletePlatformUserID", 2), "1");
  for (int player = 1; player <= 5; ++player) EXPECT_EQ(save(player), player > 3) << player;
  Connect(5, "c"), Lead("c", 4), Lead("c", 5);  // he has come back to 5
  EXPECT_EQ(Ask("deletePlatformUserID", 4), "1");
  EXPECT_TRUE(save(5));
}

// The ID is what players tell to others, so it must find them, and do nothing else.
TEST_F(Serving, AnIDFindsAPlayerAndOpensNothing) {
  const std::string id = PlayerIDOf(Key(1));
  Save(1, "save"), Save(2, "other");
  for (const char* question : {"loadUserData", "deletePlatformUserID", "initGameCheck"})
    EXPECT_THAT(server.HandleRequest(question, {{"userID", ToBase64(id)}, {"userKey", ToBase64(id)}}).value_or("0"),
                "0");
  EXPECT_THAT(Ask("loadUserData", 1), StartsWith("1&"));
  const auto send = [this](const std::string& to) {
    server.database.Run("INSERT INTO mails (player, title) VALUES ((SELECT key FROM players WHERE id = '" + to +
                        "'), 'Hello')");
  };
  send(id);
  EXPECT_THAT(Ask("initGameCheck", 1), HasSubstr("Hello"));
  EXPECT_THAT(Ask("initGameCheck", 2), Not(HasSubstr("Hello")));
  EXPECT_THROW(send("nobody"), std::runtime_error);
}

TEST(ServerDatabase, OfAnOlderServerIsBroughtUpToDate) {
  const TemporaryFolders folders;
  const std::string path = DataFolder("database");
  {
    GameServer server(path);
    server.HandleRequest("getGameEnv", {{"userID", ToBase64(Key(1))}});
    server.database.Run(
        "DROP INDEX called; ALTER TABLE players DROP COLUMN id; ALTER TABLE accounts DROP COLUMN turn;"
        "PRAGMA user_version = 0; INSERT INTO Log_LevelInfo (Lv) VALUES ('100'), ('25');"
        "INSERT INTO logs (player) VALUES ('" +
        Key(1) + "')");
  }
  GameServer server(path);
  EXPECT_EQ(server.database.Run("SELECT Lv FROM Log_LevelInfo ORDER BY Lv")[0][0], "25");
  EXPECT_EQ(server.database.Run("SELECT players.id FROM players JOIN logs ON players.id = player")[0][0],
            PlayerIDOf(Key(1)));
}

// Games have had what was sent since the backup was made, or from the folder that was there before.
TEST(ServerDatabase, GivesNoNumberAgainWhenItBeginsAnew) {
  double now = 1'800'000'000;
  const auto send = [&now](const std::string& table) {
    GameServer server(":memory:", [&now] { return now; });
    return std::stoi(server.database.Run("INSERT INTO " + table + " RETURNING id")[0][0]);
  };
  for (const char* table : {"mails DEFAULT VALUES", "orders (player, itemNo, amount) VALUES ('', 1, 1)"}) {
    const int before = send(table);
    now += 60;
    EXPECT_GT(send(table), before) << table;
  }
}

// Its folder may be anywhere, and the file may be one that everybody could read until now.
TEST(ServerDatabase, IsForItsOwnerAlone) {
  namespace files = std::filesystem;
  const TemporaryFolders folders;
  const std::string path = DataFolder("database");
  std::ofstream(path).close();
  files::permissions(path, files::perms(0644));
  GameServer server(path);
  server.HandleRequest("getGameEnv", {{"userID", ToBase64(Key(1))}});
  for (const auto& file : files::directory_iterator(DataFolder()))
    EXPECT_EQ(file.status().permissions(), files::perms(0600)) << file;
}

TEST_F(Serving, BoardsRankByScoreThenByTime) {
  EXPECT_EQ(Climb(1, "3"), "1&1&3");
  now += 1;
  EXPECT_EQ(Climb(2, "3"), "1&2&3");
  EXPECT_EQ(Climb(2, "1"), "1&1&4");
  EXPECT_EQ(Climb(3, "2000000000"), "1&1&100");  // there are no more floors
  const std::string list = Ask("getRankListPage", 2, {{"rankBoard", "infinityTower"}, {"page", "0"}});
  EXPECT_THAT(list, StartsWith("1&0&3&"));
  EXPECT_THAT(list, HasSubstr("&" + Key(2) + "&2&4&"));
  EXPECT_THAT(list, Not(HasSubstr(Key(1))));  // whoever knows a key is its player
  EXPECT_EQ(Ask("getRankListPage", 2, {{"rankBoard", "infinityTower"}, {"page", "1"}}), "1&1&0");
  EXPECT_EQ(Climb(1, "-1"), "0");
  EXPECT_EQ(Climb(1, "1e9"), "1&3&3");
}

TEST_F(Serving, ARiftsWeekEndsAndItsResultIsTakenOnce) {
  const auto state = [this](int player) { return Ask("riftGetRankState", player, {{"weekNo", "0"}}); };
  EXPECT_EQ(Score(1, 500), "1&1&500");
  EXPECT_EQ(Score(2, 600), "1&1&600");
  EXPECT_EQ(Score(2, 600), "0");  // no battle is as short as that
  now += 100;
  EXPECT_EQ(Score(2, 600, 1), "1&1&1200");
  EXPECT_EQ(Score(2, 1, 2), "0");
  EXPECT_EQ(Score(3, 1'000'000), "0");
  EXPECT_EQ(Ask("riftCompleteRankReward", 1, {{"weekNo", "1"}}), "0");  // it still runs

  now = firstWeek + week - 400;
  EXPECT_THAT(state(1), HasSubstr("\"weekNo\":1,\"weekState\":2"));
  EXPECT_EQ(Score(1, 1, 1), "1&2&501");  // from a battle that began in time
  now = firstWeek + week - 200;
  EXPECT_THAT(state(1), HasSubstr("\"weekState\":3"));
  EXPECT_EQ(Score(1, 1, 1), "-1");
  now = firstWeek + 9 * week;
  EXPECT_EQ(Score(1, 1, 1), "-1");
  EXPECT_THAT(state(1), HasSubstr("\"weekNo\":10,\"weekState\":1"));
  EXPECT_THAT(state(1), HasSubstr("\"prevWeekNo\":1,\"prevWeekRank\":2,\"prevWeekGrade\":0,\"prevWeekScore\":501"));
  EXPECT_EQ(Ask("riftCompleteRankReward", 1, {{"weekNo", "1"}}), "1");
  for (const char* again : {"1", "-4294967295"})  // the same week in 32 bits
    EXPECT_EQ(Ask("riftCompleteRankReward", 1, {{"weekNo", again}}), "0");
  EXPECT_THAT(state(1), HasSubstr("\"prevWeekNo\":0"));
}

TEST_F(Serving, AClockThatRanAheadKeepsNobodyOut) {
  server.newPlayersAMinute = 1;
  now += 3600;
  EXPECT_EQ(Score(1, 5), "1&1&5");
  now -= 3600;
  EXPECT_EQ(Score(1, 5), "1&1&10");
  EXPECT_EQ(Score(2, 5), "1&2&5");
}

TEST_F(Serving, StrangersCantHarmIt) {
  Ask("getGameEnv", 1);
  const GameServer::Form row{{"credential", "secret"}, {"table", "Log_GameEvent"}, {"UserKey", PlayerIDOf(Key(1))}};
  EXPECT_EQ(Ask("insertRow", 1, row), "0");  // the switch is off
  server.database.Run("INSERT INTO switches VALUES ('BigQLog', 100)");
  EXPECT_EQ(Ask("insertRow", 1, row), "1");
  for (const auto& [field, value] : GameServer::Form{{"credential", "guess"}, {"table", "players"}, {"UserKey", ""}}) {
    GameServer::Form wrong = row;
    wrong[field] = value;
    EXPECT_EQ(Ask("insertRow", 1, wrong), "0") << field;
  }
  const std::string nasty = "'; DROP TABLE players; --";
  EXPECT_EQ(Ask("updateGameEnv", 1, {{"platform", "a&b"}, {"version", nasty}, {"saveinfo", nasty}}), "1");
  EXPECT_EQ(Ask("getGameEnv", 1), "1&a＆b&" + nasty + "&" + nasty + "&2");
  const std::string bomb = Gzip(std::string(5 << 20, 'x'));
  for (const std::string& profile : {ToBase64(bomb), ToBase64("none"), std::string("&&&")})
    EXPECT_EQ(Ask("updateuserinfo", 1, {{"userInfo", profile}}), "0");
  EXPECT_EQ(Ask("updateuserinfo", 1, {{"userInfo", ToBase64(Gzip("{}"))}}), "1");
  for (const std::string& key : {nasty, std::string(5 << 20, 'k'), std::string()})
    EXPECT_FALSE(server.HandleRequest("getMyRank", {{"userID", ToBase64(key)}}));
  EXPECT_FALSE(server.HandleRequest("sqlite_master", {}));
  for (int player = 10; player < 1000; ++player) Ask("getGameEnv", player);
  EXPECT_EQ(server.database.Run("SELECT COUNT(*) FROM players")[0][0], std::to_string(server.newPlayersAMinute));
}

// ---- the program ----

// Below those that the system gives to whoever connects.
int FreePort() {
  GameServer server;
  int port = 20'000 + getpid() % 10'000;
  while (!HttpServer(server, port).IsOpen()) ++port;
  return port;
}

TEST(ServerProgram, LeavesATakenPortAlone) {
  GameServer server;
  const int port = FreePort();
  const HttpServer first(server, port), second(server, port);
  EXPECT_TRUE(first.IsOpen());
  EXPECT_FALSE(second.IsOpen());
}

int SendHttpRequest(const HttpServer& door) {
  const int line = socket(AF_INET, SOCK_STREAM, 0);
  const sockaddr_in address{.sin_family = AF_INET,
                            .sin_port = htons(uint16_t(std::stoi(door.Address().substr(17)))),
                            .sin_addr = {htonl(INADDR_LOOPBACK)}};
  connect(line, reinterpret_cast<const sockaddr*>(&address), sizeof address);
  return line;
}

// When the rift's week changes, for one.
TEST(ServerProgram, HearsAllWhoCallAtOnce) {
  GameServer server;
  server.newPlayersAMinute = 1000;
  const HttpServer door(server, 0);
  std::atomic<int> unheard = 0;
  std::vector<std::jthread> threads;
  for (int i = 0; i < 300; ++i)
    threads.emplace_back([&, i] {
      httplib::Client client(door.Address().substr(0, door.Address().size() - 1));
      const auto answer = client.Post("/getGameEnv", httplib::Params{{"userID", ToBase64(Key(i))}});
      if (!answer || answer->status != 200) ++unheard;
    });
  threads.clear();
  EXPECT_EQ(unheard, 0);
}

// Some players never feed a relic to another.
TEST(ServerProgram, CarriesTheLongestSave) {
  GameServer server;
  const HttpServer door(server, 0);
  httplib::Client client(door.Address().substr(0, door.Address().size() - 1));
  const std::string key = ToBase64(Key(1)), save(GameServer::longestSave, 's');
  const auto sent = client.Post("/saveUserData", {{"userKey", key, "", ""},
                                                  {"fileLength", std::to_string(save.size()), "", ""},
                                                  {"crc", std::to_string(Crc16(save)), "", ""},
                                                  {"saveFile2", save, key, "application/octet-stream"}});
  EXPECT_TRUE(sent && sent->body == "1");
  const auto answer = client.Post("/loadUserData", httplib::Params{{"userKey", key}});
  ServerResponse reply(answer ? answer->body : "");
  EXPECT_TRUE(reply.IsGood() && reply.Text() == ToBase64(save));
}

// Whoever speaks slowly is heard for a while, and meanwhile others are, too.
TEST(ServerProgram, HearsOthersWhileSomeDripLetters) {
  GameServer server;
  const HttpServer door(server, 0, 0.3);
  std::vector<std::jthread> threads;
  std::atomic<int> speaking = 0;
  for (int i = 0; i < 20; ++i)
    threads.emplace_back([&] {
      const int line = SendHttpRequest(door);
      ++speaking;
      while (send(line, "P", 1, MSG_NOSIGNAL) == 1) std::this_thread::sleep_for(std::chrono::milliseconds(10));
      close(line);
    });
  while (speaking < 20) std::this_thread::yield();
  httplib::Client client(door.Address().substr(0, door.Address().size() - 1));
  const auto answer = client.Post("/getGameEnv", httplib::Params{{"userID", ToBase64(Key(1))}});
  EXPECT_TRUE(answer && answer->status == 200);
  threads.clear();  // they are hung up on
}

// Somebody changes much by hand meanwhile.
TEST(ServerProgram, TellsWhenPlayersWaitInVain) {
  const TemporaryFolders folders;
  Reports reports;
  GameServer server(DataFolder("database"));
  auto door = std::make_unique<HttpServer>(server, 0);
  httplib::Client client(door->Address().substr(0, door->Address().size() - 1));
  const httplib::Params form{{"userID", ToBase64(Key(1))}};
  EXPECT_TRUE(client.Post("/getGameEnv", form));
  EXPECT_THAT(reports, testing::IsEmpty());
  {
    Database other(DataFolder("database"));
    const Transaction change(other);
    client.set_read_timeout(std::chrono::milliseconds(100));
    EXPECT_FALSE(client.Post("/getGameEnv", form));
  }
  door.reset();
  EXPECT_THAT(reports, testing::Contains(HasSubstr("waited in vain")));
}

// It would keep all that they say.
TEST(ServerProgram, HangsUpOnWhoeverNeverEnds) {
  constexpr ssize_t tooMuch = 32 << 20;
  GameServer server;
  const HttpServer door(server, 0);
  const std::string form = "Content-Type: application/x-www-form-urlencoded\r\n", part(4096, 'x');
  for (const auto& [begin, again] :
       {std::pair("", "X: " + part + "\r\n"), {"Transfer-Encoding: chunked\r\n\r\n", "1000\r\n" + part + "\r\n"}}) {
    const int line = SendHttpRequest(door);
    std::string text = "POST /getGameEnv HTTP/1.1\r\n" + form + begin;
    ssize_t said = 0;
    for (ssize_t now = 0; said < tooMuch && (now = send(line, text.data(), text.size(), MSG_NOSIGNAL)) > 0;
         text = again)
      said += now;
    close(line);
    EXPECT_LT(said, tooMuch) << again.substr(0, 4);
  }
  httplib::Client client(door.Address().substr(0, door.Address().size() - 1));
  const auto packed = client.Post("/getGameEnv", {{"Content-Encoding", "gzip"}}, Gzip("userID=" + ToBase64(Key(1))),
                                  "application/x-www-form-urlencoded");
  EXPECT_TRUE(packed && packed->status == 415);
}

// Four players score while the server is killed again and again. Whoever isn't answered asks what was counted: nothing
// that he was told is lost, and nothing counts twice.
TEST(ServerProgram, KilledAtAnyMomentHasCountedEachThingOnce) {
  constexpr int kills = 12, players = 4;
  const TemporaryFolders folders;
  const std::string folder = DataFolder("servers"), program = std::filesystem::absolute("build/server");
  const int port = FreePort();
  const auto start = [&, text = std::to_string(port)] {
    const pid_t process = fork();
    if (process != 0) return process;
    dup2(open("/dev/null", O_WRONLY), STDOUT_FILENO);
    execl(program.c_str(), program.c_str(), "--folder", folder.c_str(), "--port", text.c_str(), nullptr);
    _exit(1);
  };
  // What a question brings the player to, if somebody answers.
  const auto ask = [port](int player, const char* question, const char* score) -> std::optional<int64_t> {
    httplib::Client client("127.0.0.1", port);
    const httplib::Params form{{"userID", ToBase64(Key(player))}, {"weekNo", "0"}, {"score", score}};
    const auto answer = client.Post(question, form);
    if (!answer || answer->status != 200 || !answer->body.starts_with("1&")) return {};
    return std::atoll(answer->body.substr(answer->body.rfind('&') + 1).c_str());
  };

  std::atomic<bool> isOver = false;
  std::atomic<int> heard = 0, unheard = 0;
  int64_t scores[players] = {};
  const auto play = [&](int player) {
    int64_t& score = scores[player];
    while (!isOver) {
      const std::optional<int64_t> told = ask(player, "/riftUpdateScore", "1");
      ++(told ? heard : unheard);
      std::optional<int64_t> now = told;
      for (int tries = 0; !now && tries < 1000; ++tries) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        now = ask(player, "/riftGetMyRank", "");
      }
      if (!now) return (void)(ADD_FAILURE() << "The server hasn't come back");
      if (*now != score + 1 && (told || *now != score)) ADD_FAILURE() << score << " became " << *now;
      score = *now;
    }
  };
  std::vector<std::jthread> threads;
  for (int player = 0; player < players; ++player) threads.emplace_back(play, player);
  pid_t process = start();
  const auto end = [&process] {
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);
  };
  for (int i = 0; i < kills; ++i) {
    const int before = heard;
    for (int tries = 0; heard == before && tries < 1000; ++tries)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    std::this_thread::sleep_for(std::chrono::milliseconds(17 * i));
    end();
    process = start();
  }
  isOver = true;
  threads.clear();
  end();
  EXPECT_GT(heard, 0);
  EXPECT_GT(unheard, 0);
  Database database(folder + "/database");
  for (int player = 0; player < players; ++player)
    EXPECT_EQ(database.Query("SELECT COALESCE(SUM(score), 0) FROM scores WHERE player = ?", Key(player))[0][0],
              std::to_string(scores[player]));
}
}  // namespace
