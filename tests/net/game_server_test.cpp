// Tests of the servers in tools/server: what they store and count, which requests they refuse, and whether they survive
// being killed.
#include "tools/server/game_server.h"

#include <gmock/gmock.h>
#include <httplib.h>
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
#include "logged_errors.h"
#include "net/player_id.h"
#include "net/server_response.h"
#include "tools/server/http_server.h"

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {
// Checks the game server on two levels. The tests with GameServerTest hand forms straight to
// HandleRequest and move the clock themselves, so they check rules about weeks, locks and late
// requests without waiting. The ServerProgram tests go through HttpServer, through raw sockets or
// through the built program, and look at limits, slow clients, the end of the server and kills.
// Players are plain numbers that become keys of 22 digits. Most replies are fields joined by &,
// the first of which tells whether the request succeeded, so many tests compare a reply as a
// whole.
std::string MakeKey(int number) { return fmt::format("{:022}", number); }

struct GameServerTest : testing::Test {
  GameServerTest() {
    // The server reads `now` at each call of its clock, so a test moves the time by assigning to
    // it.
    server.clock = [this] { return now; };
    server.warehouseKey = "secret";
  }
  std::string SendRequest(const std::string& name, int player, GameServer::Form form = {},
                          const std::string& file = "") {
    // Some endpoints read one field and some the other, so both name the player. emplace() keeps a
    // value that the test has set itself.
    for (const char* field : {"userID", "userKey"}) form.emplace(field, ToBase64(MakeKey(player)));
    // A request without any reply becomes a text of its own, so it can't be mistaken for \"0\", a
    // refusal.
    return server.HandleRequest(name, form, file).value_or("server error");
  }
  // Length and checksum fit the save, so a refusal has another cause. Option 1 marks a save for
  // the support team, and an empty sequence number means that none was sent.
  std::string Save(int player, const std::string& save, const char* option = "0",
                   const std::string& sequenceNumber = "") {
    return SendRequest("saveUserData", player,
                       {{"saveOption", option},
                        {"fileLength", std::to_string(save.size())},
                        {"crc", std::to_string(Crc16(save))},
                        {"Turn:", sequenceNumber}},
                       save);
  }
  std::string SetDevice(int player, const std::string& device, const std::string& sequenceNumber = "") {
    return SendRequest("updateGameEnv", player,
                       {{"platform", "Linux"}, {"version", "1"}, {"saveinfo", device}, {"Turn:", sequenceNumber}});
  }
  std::string SetAccountOwner(const std::string& account, int player, const std::string& sequenceNumber = "") {
    return SendRequest("updatePlatformUserInfo", player,
                       {{"platformUserID", account},
                        {"platformType", "googleplayg"},
                        {"userIDNew", ToBase64(MakeKey(player))},
                        {"Turn:", sequenceNumber}});
  }
  // Week 0 stands for the current week. The reply contains the player's rank and his new total:
  // \"1&2&501\" is rank 2 with 501 points.
  std::string AddRiftScore(int player, int64_t score, int week = 0) {
    return SendRequest("riftUpdateScore", player, {{"weekNo", std::to_string(week)}, {"score", std::to_string(score)}});
  }
  // The floors are text, so that tests can also send what isn't a number.
  std::string AddFloors(int player, const std::string& floors) {
    return SendRequest("updateRankScore", player, {{"rankBoard", "infinityTower"}, {"score", floors}});
  }
  std::string ConnectAccount(int player, const std::string& account) {
    return SendRequest("connectPlatformUser", player, {{"platformUserID", account}, {"platformType", "googleplayg"}});
  }

  LoggedErrors quiet;
  GameServer server;
  // The rift's first week begins at this time, and a week has 604,800 seconds. Tests begin 1,000
  // seconds after the start of week 1.
  static constexpr double firstWeek = 1'767'571'200, week = 7 * 86400;
  double now = firstWeek + 1000;
};

TEST_F(GameServerTest, MailsAndCommandsEndWhenTheyAreConfirmed) {
  server.database.Run(
      // Two items, so this mail can't be a direct reward.
      "INSERT INTO mails (id, title, items, gift) VALUES (1, 'All', '1 2 100, 1 1 5', 1);"
      "INSERT INTO mails (id, title, player) VALUES (2, 'One', '" +
      MakeKey(1) +
      "');"
      "INSERT INTO orders (id, player, itemNo, amount) VALUES (1, '" +
      MakeKey(1) + "', 2, 7)");
  EXPECT_THAT(SendRequest("initGameCheck", 1), HasSubstr("&0&2&0&1&All&"));
  EXPECT_THAT(SendRequest("initGameCheck", 2), Not(HasSubstr("One")));
  // The reply 0 means that nothing was confirmed. Otherwise, a player could make the mails of
  // others disappear.
  EXPECT_EQ(SendRequest("recvCompleteReward", 2, {{"rewardIndex", "2"}}), "0");  // the mail of another player
  EXPECT_EQ(SendRequest("recvCompleteRemove", 2, {{"Idx", "1"}}), "0");
  // The second round repeats each confirmation, as a game does that has missed the reply. It must
  // get the same 1 again, or it would never stop asking.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(SendRequest("recvCompleteReward", 1, {{"rewardIndex", "1"}}), "1");
    EXPECT_EQ(SendRequest("recvCompleteReward", 1, {{"rewardIndex", "2"}}), "1");
    EXPECT_EQ(SendRequest("recvCompleteRemove", 1, {{"Idx", "1"}, {"removeInfo", "Currency:7"}}), "1");
  }
  EXPECT_THAT(SendRequest("initGameCheck", 1), testing::EndsWith("&0&0&0&0&0"));
  // Player 1 has confirmed the mail to all players, which ends it for him alone.
  EXPECT_THAT(SendRequest("initGameCheck", 2), HasSubstr("All"));
}

// Otherwise, a player could escape his lock with an older save, or by staying away until the mail ends. Until his game
// receives the lock, it may send scores.
TEST_F(GameServerTest, TheLatestLockOrPardonIsSentAtEachStart) {
  // The gift ends 60 seconds after it was added, so a test can let it run out by moving the clock.
  const auto addGift = [this](int id, const char* items) {
    server.database.Query("INSERT INTO mails (id, player, items, gift, until) VALUES (?, ?, ?, 1, ?)", id, MakeKey(1),
                          items, int64_t(now) + 60);
  };
  // Confirms all three numbers, whether or not they were in the reply, and returns the reply from
  // before the confirmations.
  const auto startAndConfirm = [this] {
    const std::string response = SendRequest("initGameCheck", 1);
    for (const char* id : {"1", "2", "3"}) SendRequest("recvCompleteReward", 1, {{"rewardIndex", id}});
    return response;
  };
  const auto sendFloors = [this] {
    return SendRequest("updateRankScore", 1, {{"rankBoard", "infinityTower"}, {"score", "2"}});
  };
  // The first request creates the player, so he exists before the gifts name him.
  SendRequest("getGameEnv", 1);
  addGift(1, "4 -1 1"), addGift(2, "1 2 100");
  // The lock has not been sent to the game yet, but the server already refuses the scores.
  EXPECT_EQ(sendFloors(), "0");
  EXPECT_EQ(AddRiftScore(1, 600), "0");
  // Two direct rewards: number 1 with the item 4 -1 1, which is the lock, and number 2 with 100
  // gems.
  EXPECT_THAT(startAndConfirm(), testing::EndsWith("&2&1&4&-1&1&2&1&2&100"));
  // An hour later, both gifts are confirmed and over. The gems are gone from the reply, but the
  // lock is still sent.
  now += 3600;
  EXPECT_THAT(startAndConfirm(), testing::EndsWith("&0&1&1&4&-1&1"));
  EXPECT_THAT(SendRequest("initGameCheck", 2), testing::EndsWith("&0&0&0&0&0"));
  // The amount 0 lifts the lock. The second space shows that the server reads the numbers and
  // doesn't compare the text.
  addGift(3, "4  -1 0");
  for (int i = 0; i < 2; ++i) EXPECT_THAT(startAndConfirm(), testing::EndsWith("&0&1&3&4&-1&0"));
  // The totals are 2 and 600, not 4 and 1,200, so what was sent during the lock has not been
  // counted.
  EXPECT_EQ(sendFloors(), "1&1&2");
  EXPECT_EQ(AddRiftScore(1, 600), "1&1&600");
  // With the end set to 0, the operator withdraws the lock and the pardon, so neither is sent any
  // more.
  server.database.Run("UPDATE mails SET until = 0");
  EXPECT_THAT(startAndConfirm(), testing::EndsWith("&0&0&0&0&0"));
}

TEST_F(GameServerTest, AnAccountBelongsToTheFirstPlayerThatNamesIt) {
  // The second field is 1 if the account belongs to the player who asks, and 2 if it belongs to
  // another, whose key follows. The last field is the sequence number for a later change of the
  // owner.
  EXPECT_EQ(ConnectAccount(1, "a"), "1&1&googleplayg&" + MakeKey(1) + "&1");
  EXPECT_THAT(ConnectAccount(1, "a"), StartsWith("1&1&"));
  EXPECT_EQ(ConnectAccount(2, "a"), "1&2&googleplayg&" + MakeKey(1) + "&3");
  EXPECT_EQ(SetAccountOwner("a", 2), "1");
  EXPECT_THAT(ConnectAccount(2, "a"), StartsWith("1&1&"));
  // No device is stored yet, so the fields are empty, but the reply already hands out a sequence
  // number.
  EXPECT_EQ(SendRequest("getGameEnv", 1), "0&&&&1");
  EXPECT_EQ(SetDevice(1, "DEVICE"), "1");
  EXPECT_EQ(SendRequest("getGameEnv", 1), "1&Linux&1&DEVICE&2");
}

// For each kind of data, the game requests the present state twice. Then a change with the first sequence number is
// late.
TEST_F(GameServerTest, LateRequestsDontReplaceNewerData) {
  // The number is the last field of each of these replies.
  const auto getSequenceNumber = [](const std::string& response) { return response.substr(response.rfind('&') + 1); };
  // Each case has a request that hands out a sequence number, a change that sends one back, and a
  // query for what is stored then.
  const struct {
    const char* description;
    std::function<std::string()> requestState;
    std::function<std::string(const std::string& value, const std::string& sequenceNumber)> change;
    const char* storedValueQuery;
  } cases[] = {{"save", [&] { return SendRequest("getGameEnv", 1); },
                [&](const auto& value, const auto& sequenceNumber) { return Save(1, value, "0", sequenceNumber); },
                "SELECT save FROM players"},
               {"device", [&] { return SendRequest("getGameEnv", 1); },
                [&](const auto& value, const auto& sequenceNumber) { return SetDevice(1, value, sequenceNumber); },
                "SELECT device FROM players"},
               {"account", [&] { return ConnectAccount(2, "a"); },
                [&](const auto& value, const auto& sequenceNumber) {
                  // The values in this test are digits, so here they can name players. The query
                  // removes the zeros in front of the key to get the digit back.
                  return SetAccountOwner("a", std::stoi(value), sequenceNumber);
                },
                "SELECT ltrim(player, '0') FROM accounts"}};
  // The account must exist before its case, since a change of the owner needs one.
  ConnectAccount(1, "a");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    const std::string firstNumber = getSequenceNumber(c.requestState()),
                      secondNumber = getSequenceNumber(c.requestState());
    // The newer change arrives first and stores 7. The older one with 6 comes too late and must
    // not replace it.
    EXPECT_EQ(c.change("7", secondNumber), "1");
    EXPECT_EQ(c.change("6", firstNumber), "0");
    EXPECT_EQ(server.database.Run(c.storedValueQuery)[0][0], "7");
    EXPECT_EQ(c.change("8", secondNumber), "1");  // the same number again
    EXPECT_EQ(c.change("9", ""), "1");            // other games send no number
    EXPECT_EQ(server.database.Run(c.storedValueQuery)[0][0], "9");
  }
}

TEST_F(GameServerTest, IncompleteSavesAreRefused) {
  // Contains a zero byte, a separator and a byte that isn't valid text. The length is given
  // because the zero byte would otherwise end the string at once.
  const std::string save("\0one&\xff", 6);
  EXPECT_EQ(SendRequest("loadUserData", 1), "0");
  EXPECT_EQ(Save(1, save), "1");
  // Each of these requests hands out a number, so the save after them can use number 2.
  SendRequest("getGameEnv", 1), SendRequest("getGameEnv", 1);
  EXPECT_EQ(Save(1, save, "0", "2"), "1");
  // This request is older than the last save, but not older than the last save for the support team.
  EXPECT_EQ(Save(1, "for the support", "1", "1"), "1");
  EXPECT_EQ(Save(1, "late", "1", "0"), "0");
  // One byte more than the maximum is refused, although its length and checksum are right.
  EXPECT_EQ(Save(1, std::string(GameServer::maxSaveBytes + 1, 'x')), "0");
  // The length fits the three bytes, but the checksum doesn't, as if the file had been damaged on
  // the way.
  EXPECT_EQ(SendRequest("saveUserData", 1, {{"fileLength", "3"}, {"crc", "1"}}, "bad"), "0");
  // None of the refused saves, nor the one for the support team, has replaced the player's save.
  // It comes as Base64, which contains no separator.
  EXPECT_EQ(SendRequest("loadUserData", 1), "1&" + ToBase64(save));
}

TEST_F(GameServerTest, DeletingAPlayerRemovesAllHisData) {
  server.database.Run("INSERT INTO switches VALUES ('BigQLog', 100)");
  ConnectAccount(1, "a"), Save(1, "save"), AddRiftScore(1, 5), AddFloors(1, "5");
  const std::string id = GetPublicPlayerId(MakeKey(1));
  EXPECT_EQ(SendRequest("sendLog", 1, {{"data", ToBase64(id + "_aos\thello")}, {"type", "0"}}), "1");
  EXPECT_EQ(SendRequest("insertRow", 1, {{"credential", "secret"}, {"table", "Log_GameEvent"}, {"UserKey", id}}), "1");
  // Looks through all tables that exist now, so a new one is covered too. It counts cells that
  // equal the key or the public ID, not texts that merely contain them.
  const auto countReferences = [this, id] {
    int count = 0;
    for (const auto& table : server.database.Run("SELECT name FROM sqlite_master WHERE type = 'table'"))
      for (const auto& row : server.database.Run("SELECT * FROM " + table[0]))
        count += int(std::ranges::count(row, MakeKey(1)) + std::ranges::count(row, id));
    return count;
  };
  server.database.Run(
      "CREATE TABLE letters (text TEXT, player TEXT);"  // a table that is added later
      "INSERT INTO letters VALUES ('Dear cook', '" +
      MakeKey(1) + "')");
  SendRequest("getGameEnv", 3);
  server.database.Query("UPDATE players SET switchTo = ? WHERE key = ?", MakeKey(1), MakeKey(3));
  // Two in the player's own row, two scores, and one each in the account, the log, the event, the
  // letter and the row of player 3.
  EXPECT_EQ(countReferences(), 9);
  EXPECT_EQ(SendRequest("deletePlatformUserID", 1), "1");
  EXPECT_EQ(countReferences(), 0);
  EXPECT_THAT(SendRequest("initGameCheck", 3), StartsWith("1&"));
  // The server still knows that this player was deleted, although no cell holds his key or public
  // ID any more.
  EXPECT_EQ(SendRequest("initGameCheck", 1), "410");  // the request comes from another device of the deleted player
  // The other device goes on sending. Nothing of it may be stored, or the deleted player would
  // come back.
  ConnectAccount(1, "a"), Save(1, "save"), AddFloors(1, "5");
  SendRequest("sendLog", 1, {{"data", ToBase64(id + "_aos\thello")}, {"type", "0"}});
  EXPECT_EQ(countReferences(), 0);
  // The account is free again, so the next player who names it becomes its owner.
  EXPECT_THAT(ConnectAccount(2, "a"), StartsWith("1&1&"));
}

// A table with data of players must name them in one of these columns. Otherwise its rows stay when a player is
// deleted.
TEST_F(GameServerTest, TablesOfPlayersHaveAColumnForThePlayer) {
  // Whoever adds a table must give it one of the two columns or list it here. SQLite itself
  // creates the last one, for numbers that count up.
  const std::set<std::string> tablesWithoutPlayers{"players", "switches", "versions", "sqlite_sequence"};
  for (const auto& table : server.database.Run("SELECT name FROM sqlite_schema WHERE type = 'table'")) {
    const auto columns =
        server.database.Query("SELECT name FROM pragma_table_info(?) WHERE name IN ('player', 'UserKey')", table[0]);
    // Compares in both directions: a listed table that has such a column fails as well.
    EXPECT_EQ(columns.empty(), tablesWithoutPlayers.contains(table[0])) << table[0];
  }
}

TEST_F(GameServerTest, DeletingAPlayerAlsoDeletesThePlayersThatHeReplaced) {
  const auto hasSave = [this](int player) { return SendRequest("loadUserData", player) != "0"; };
  for (int player = 1; player <= 5; ++player) Save(player, "save");
  ConnectAccount(1, "a"), SetAccountOwner("a", 2);  // player 2 replaces player 1 on the account
  SetDevice(3, "HERE"), SetDevice(2, "HERE");       // and player 3 on this device
  ConnectAccount(4, "b"), SetDevice(4, "THERE");    // player 4 loses his device, too, but still has an account
  SetDevice(2, "THERE"), SetDevice(5, "OTHER");     // player 5 has nothing to do with the others
  EXPECT_EQ(SendRequest("deletePlatformUserID", 2), "1");
  // Players 1 and 3 go together with player 2. Players 4 and 5 keep their saves.
  for (int player = 1; player <= 5; ++player) EXPECT_EQ(hasSave(player), player > 3) << player;
  // Player 4 once replaced player 5, but then it was the other way round. Deleting player 4 must
  // go by the present owner, or it would delete player 5 too.
  ConnectAccount(5, "c"), SetAccountOwner("c", 4), SetAccountOwner("c", 5);  // the account belongs to player 5 again
  EXPECT_EQ(SendRequest("deletePlatformUserID", 4), "1");
  EXPECT_TRUE(hasSave(5));
}

// Players tell their public ID to others. The server's owner can find them by it, but nobody can use it instead of the
// key.
TEST_F(GameServerTest, APublicIdFindsAPlayerButGivesNoAccess) {
  const std::string id = GetPublicPlayerId(MakeKey(1));
  Save(1, "save"), Save(2, "other");
  for (const char* name : {"loadUserData", "deletePlatformUserID", "initGameCheck"})
    EXPECT_THAT(server.HandleRequest(name, {{"userID", ToBase64(id)}, {"userKey", ToBase64(id)}}).value_or("0"), "0");
  EXPECT_THAT(SendRequest("loadUserData", 1), StartsWith("1&"));
  // Finds the key by the public ID, as the operator does.
  const auto sendMail = [this](const std::string& id) {
    server.database.Run("INSERT INTO mails (player, title) VALUES ((SELECT key FROM players WHERE id = '" + id +
                        "'), 'Hello')");
  };
  sendMail(id);
  EXPECT_THAT(SendRequest("initGameCheck", 1), HasSubstr("Hello"));
  EXPECT_THAT(SendRequest("initGameCheck", 2), Not(HasSubstr("Hello")));
  // The inner query finds no player and gives NULL. The database must refuse that, or the mail
  // could go to everybody.
  EXPECT_THROW(sendMail("nobody"), std::runtime_error);
}

TEST(ServerDatabase, IsUpdatedIfItIsFromAnOlderServer) {
  const TemporaryFolders folders;
  const std::string path = GetDataPath("database");
  {
    // The block closes the database before the next server opens the same file.
    GameServer server(path);
    server.HandleRequest("getGameEnv", {{"userID", ToBase64(MakeKey(1))}});
    // Turns the new database back into an old one: without an index and two columns, with version
    // 0, with levels stored as text, and with a key in the logs where the public ID belongs now.
    server.database.Run(
        "DROP INDEX called; ALTER TABLE players DROP COLUMN id; ALTER TABLE accounts DROP COLUMN turn;"
        "PRAGMA user_version = 0; INSERT INTO Log_LevelInfo (Lv) VALUES ('100'), ('25');"
        "INSERT INTO logs (player) VALUES ('" +
        MakeKey(1) + "')");
  }
  GameServer server(path);
  // As text, \"100\" comes before \"25\". So 25 comes first only if the update has turned the
  // levels into numbers.
  EXPECT_EQ(server.database.Run("SELECT Lv FROM Log_LevelInfo ORDER BY Lv")[0][0], "25");
  // The two tables can only be joined if the update has both filled in the public ID and replaced
  // the key in the log by it.
  EXPECT_EQ(server.database.Run("SELECT players.id FROM players JOIN logs ON players.id = player")[0][0],
            GetPublicPlayerId(MakeKey(1)));
}

// Games remember the numbers of the mails that they have received. So a restored backup or a new database must not use
// them again.
TEST(ServerDatabase, UsesNewNumbersAfterItWasReplaced) {
  double now = 1'800'000'000;
  const auto insertRow = [&now](const std::string& table) {
    // Each call begins with an empty database, as after a loss of the old one. Only the clock
    // differs.
    GameServer server(":memory:", [&now] { return now; });
    // stoi() throws if the number doesn't fit into an int, so the test also fails if the first
    // numbers are too large.
    return std::stoi(server.database.Run("INSERT INTO " + table + " RETURNING id")[0][0]);
  };
  for (const char* table : {"mails DEFAULT VALUES", "orders (player, itemNo, amount) VALUES ('', 1, 1)"}) {
    const int previousNumber = insertRow(table);
    now += 60;
    EXPECT_GT(insertRow(table), previousNumber) << table;
  }
}

// The folder may be readable for all users of this computer, and so may an existing file.
TEST(ServerDatabase, IsOnlyReadableForItsOwner) {
  namespace files = std::filesystem;
  const TemporaryFolders folders;
  const std::string path = GetDataPath("database");
  // The file exists before the server starts and is readable for all, so the server must change
  // its permissions and not just create files with the right ones.
  std::ofstream(path).close();
  files::permissions(path, files::perms(0644));
  GameServer server(path);
  server.HandleRequest("getGameEnv", {{"userID", ToBase64(MakeKey(1))}});
  // Checks the whole folder, because SQLite can put further files with the same data next to the
  // database.
  for (const auto& file : files::directory_iterator(GetDataPath()))
    EXPECT_EQ(file.status().permissions(), files::perms(0600)) << file;
}

TEST_F(GameServerTest, LeaderboardsRankByScoreThenByTime) {
  EXPECT_EQ(AddFloors(1, "3"), "1&1&3");
  now += 1;
  // Both players have 3 floors, but player 1 had them a second earlier and stays ahead.
  EXPECT_EQ(AddFloors(2, "3"), "1&2&3");
  // The floors are added to the stored ones: 3 + 1 = 4, which is enough for rank 1.
  EXPECT_EQ(AddFloors(2, "1"), "1&1&4");
  EXPECT_EQ(AddFloors(3, "2000000000"), "1&1&100");  // the tower has only 100 floors
  const std::string list = SendRequest("getRankListPage", 2, {{"rankBoard", "infinityTower"}, {"page", "0"}});
  EXPECT_THAT(list, StartsWith("1&0&3&"));
  EXPECT_THAT(list, HasSubstr("&" + MakeKey(2) + "&2&4&"));
  EXPECT_THAT(list, Not(HasSubstr(MakeKey(1))));  // the key of another player is secret
  // The second page is empty. That is a success with 0 entries, not an error.
  EXPECT_EQ(SendRequest("getRankListPage", 2, {{"rankBoard", "infinityTower"}, {"page", "1"}}), "1&1&0");
  EXPECT_EQ(AddFloors(1, "-1"), "0");
  // This isn't a whole number and adds nothing. The total is still 3, now behind players with 100
  // and 4.
  EXPECT_EQ(AddFloors(1, "1e9"), "1&3&3");
}

TEST_F(GameServerTest, ARiftWeekEndsAndItsResultIsClaimedOnce) {
  const auto getWeekState = [this](int player) { return SendRequest("riftGetRankState", player, {{"weekNo", "0"}}); };
  EXPECT_EQ(AddRiftScore(1, 500), "1&1&500");
  EXPECT_EQ(AddRiftScore(2, 600), "1&1&600");
  // The points that a player can win are limited by the time that has passed, and the clock hasn't
  // moved since his first 600.
  EXPECT_EQ(AddRiftScore(2, 600), "0");  // too many points for such a short time
  now += 100;
  // After 100 seconds, the same points are plausible: 600 + 600 = 1,200. Week 1 is the current
  // week, so naming it is the same as sending 0.
  EXPECT_EQ(AddRiftScore(2, 600, 1), "1&1&1200");
  // Week 2 hasn't begun yet.
  EXPECT_EQ(AddRiftScore(2, 1, 2), "0");
  EXPECT_EQ(AddRiftScore(3, 31'000'000), "0");
  EXPECT_EQ(SendRequest("riftCompleteRankReward", 1, {{"weekNo", "1"}}), "0");  // this week is still running

  // 400 seconds before the week ends, its state is already 2, but late points still count. 200
  // seconds before the end, the state is 3 and points get -1.
  now = firstWeek + week - 400;
  EXPECT_THAT(getWeekState(1), HasSubstr("\"weekNo\":1,\"weekState\":2"));
  EXPECT_EQ(AddRiftScore(1, 1, 1), "1&2&501");  // from a battle that began before the week's end
  now = firstWeek + week - 200;
  EXPECT_THAT(getWeekState(1), HasSubstr("\"weekState\":3"));
  EXPECT_EQ(AddRiftScore(1, 1, 1), "-1");
  // Eight weeks without a battle lie between. The result of week 1 must still be offered, not the
  // empty week 9.
  now = firstWeek + 9 * week;
  EXPECT_EQ(AddRiftScore(1, 1, 1), "-1");
  EXPECT_THAT(getWeekState(1), HasSubstr("\"weekNo\":10,\"weekState\":1"));
  EXPECT_THAT(getWeekState(1),
              HasSubstr("\"prevWeekNo\":1,\"prevWeekRank\":2,\"prevWeekGrade\":0,\"prevWeekScore\":501"));
  // The first claim succeeds. Each further one is refused, so a reward can't be granted twice.
  EXPECT_EQ(SendRequest("riftCompleteRankReward", 1, {{"weekNo", "1"}}), "1");
  for (const char* again : {"1", "-4294967295"})  // the same number if it is cut off to 32 bits
    EXPECT_EQ(SendRequest("riftCompleteRankReward", 1, {{"weekNo", again}}), "0");
  EXPECT_THAT(getWeekState(1), HasSubstr("\"prevWeekNo\":0"));
}

TEST_F(GameServerTest, AClockThatWasAheadBlocksNoPlayers) {
  // With one new player per minute, a single entry with a wrong time would be enough to use up the
  // limit.
  server.maxNewPlayersPerMinute = 1;
  now += 3600;
  EXPECT_EQ(AddRiftScore(1, 5), "1&1&5");
  // The clock is set right, so the data of player 1 now comes from the future. His points and a
  // new player must still be accepted.
  now -= 3600;
  EXPECT_EQ(AddRiftScore(1, 5), "1&1&10");
  EXPECT_EQ(AddRiftScore(2, 5), "1&2&5");
}

TEST_F(GameServerTest, InvalidRequestsDoNoHarm) {
  SendRequest("getGameEnv", 1);
  const GameServer::Form row{
      {"credential", "secret"}, {"table", "Log_GameEvent"}, {"UserKey", GetPublicPlayerId(MakeKey(1))}};
  EXPECT_EQ(SendRequest("insertRow", 1, row), "0");  // the feature flag is off
  server.database.Run("INSERT INTO switches VALUES ('BigQLog', 100)");
  EXPECT_EQ(SendRequest("insertRow", 1, row), "1");
  // Takes the row that was just accepted and spoils one field at a time, so each refusal has one
  // possible cause.
  for (const auto& [field, value] : GameServer::Form{{"credential", "guess"}, {"table", "players"}, {"UserKey", ""}}) {
    GameServer::Form invalidRow = row;
    invalidRow[field] = value;
    EXPECT_EQ(SendRequest("insertRow", 1, invalidRow), "0") << field;
  }
  // The quote and the semicolons would end the statement if the server put the text into its SQL.
  // It must be stored like any other text.
  const std::string injection = "'; DROP TABLE players; --";
  EXPECT_EQ(SendRequest("updateGameEnv", 1, {{"platform", "a&b"}, {"version", injection}, {"saveinfo", injection}}),
            "1");
  // The & in the platform has become a similar wide character, because a real one would look like
  // the start of the next field.
  EXPECT_EQ(SendRequest("getGameEnv", 1), "1&a＆b&" + injection + "&" + injection + "&2");
  // Five megabytes of the same letter are tiny when compressed. So the limit must apply to the
  // unpacked size.
  const std::string tooLargeProfile = Gzip(std::string(5 << 20, 'x'));
  // The first profile is too large, the second is Base64 but not compressed, and the third isn't
  // even Base64.
  for (const std::string& profile : {ToBase64(tooLargeProfile), ToBase64("none"), std::string("&&&")})
    EXPECT_EQ(SendRequest("updateuserinfo", 1, {{"userInfo", profile}}), "0");
  EXPECT_EQ(SendRequest("updateuserinfo", 1, {{"userInfo", ToBase64(Gzip("{}"))}}), "1");
  for (const std::string& key : {injection, std::string(5 << 20, 'k'), std::string()})
    EXPECT_FALSE(server.HandleRequest("getMyRank", {{"userID", ToBase64(key)}}));
  // The name of a database table must not work as the name of a request.
  EXPECT_FALSE(server.HandleRequest("sqlite_master", {}));
  // The clock stands still, so all these players come within the same minute, together with player
  // 1 from above. Exactly the limit is stored.
  for (int player = 10; player < 1000; ++player) SendRequest("getGameEnv", player);
  EXPECT_EQ(server.database.Run("SELECT COUNT(*) FROM players")[0][0], std::to_string(server.maxNewPlayersPerMinute));
}

// ---- the program ----

// Uses a port below those that the system chooses for connections.
int FindFreePort() {
  GameServer server;
  // Test programs that run at the same time have different process IDs and so usually begin at
  // different ports. Each trial server is gone after its check, which frees the port again.
  int port = 20'000 + getpid() % 10'000;
  while (!HttpServer(server, port).IsOpen()) ++port;
  return port;
}

TEST(ServerProgram, DoesNotUseAPortOfAnotherProgram) {
  GameServer server;
  const int port = FindFreePort();
  const HttpServer first(server, port), second(server, port);
  EXPECT_TRUE(first.IsOpen());
  EXPECT_FALSE(second.IsOpen());
}

// The scheme, the host and the colon before the port take 17 characters.
int GetPort(const HttpServer& httpServer) { return std::stoi(httpServer.Address().substr(17)); }

// Returns -1 if no server accepts the connection.
int OpenConnection(int port) {
  const int connection = socket(AF_INET, SOCK_STREAM, 0);
  const sockaddr_in address{
      .sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
  if (connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return connection;
  close(connection);
  return -1;
}

// Writes the request by hand, so that a test controls the connection itself and can decide when it
// reads the response. The values must not contain the separator --part.
void SendForm(int connection, const std::string& endpoint, const GameServer::Form& form) {
  std::string body;
  for (const auto& [name, value] : form)
    body += "--part\r\nContent-Disposition: form-data; name=\"" + name + "\"\r\n\r\n" + value + "\r\n";
  body += "--part--\r\n";
  const std::string request = "POST /" + endpoint +
                              " HTTP/1.1\r\nHost: localhost\r\nContent-Type: multipart/form-data; boundary=part\r\n"
                              "Content-Length: " +
                              std::to_string(body.size()) + "\r\n\r\n" + body;
  // Without this flag, writing to a connection that the server has closed would end the whole test
  // program with a signal.
  send(connection, request.data(), request.size(), MSG_NOSIGNAL);
}

// All games send requests when the rift's week changes.
TEST(ServerProgram, RespondsToManyRequestsAtTheSameTime) {
  GameServer server;
  // Each thread uses a new player, so the limit must be above 300, or the server would refuse some
  // for another reason.
  server.maxNewPlayersPerMinute = 1000;
  const HttpServer httpServer(server, 0);
  std::atomic<int> failedRequests = 0;
  std::vector<std::jthread> threads;
  for (int i = 0; i < 300; ++i)
    threads.emplace_back([&, i] {
      httplib::Client client("127.0.0.1", GetPort(httpServer));
      const auto response = client.Post("/getGameEnv", httplib::Params{{"userID", ToBase64(MakeKey(i))}});
      if (!response || response->status != 200) ++failedRequests;
    });
  // Destroying the threads waits for all of them, so the count is final when it is checked.
  threads.clear();
  EXPECT_EQ(failedRequests, 0);
}

// Neither threads nor open files may limit the number of connections. A program can usually open 1,024 files.
TEST(ServerProgram, RespondsWhileManyConnectionsAreIdle) {
  GameServer server;
  // With a time limit of an hour, the server doesn't close the idle connections during the test.
  const HttpServer httpServer(server, 0, 3600);
  // Both ends of the connections are in this process, so they need about 2,200 open files, far
  // above the usual limit.
  std::vector<int> connections(1100);
  for (int& connection : connections) connection = OpenConnection(GetPort(httpServer));
  httplib::Client client("127.0.0.1", GetPort(httpServer));
  const auto response = client.Post("/getGameEnv", httplib::Params{{"userID", ToBase64(MakeKey(1))}});
  EXPECT_TRUE(response && response->status == 200);
  for (const int connection : connections) close(connection);
}

TEST(ServerProgram, ReadsFormsAsTheyWereSent) {
  GameServer server;
  const HttpServer httpServer(server, 0);
  httplib::Client client("127.0.0.1", GetPort(httpServer));
  // Each of these characters means something in a form, or needs more than one byte. For example,
  // %41 must arrive as these three characters and not as the letter A.
  const std::string key = ToBase64(MakeKey(1)), device = "&=+%41/ 가\r\n";
  client.Post("/updateGameEnv", httplib::Params{{"userID", key}, {"saveinfo", device}});
  EXPECT_EQ(server.database.Run("SELECT device FROM players")[0][0], device);
  // 7 is odd, so size * 7 runs through all 256 byte values before it repeats. 1,900 isn't a
  // multiple of 3, so the Base64 text also ends with padding.
  std::string text = "_";
  while (text.size() < 1900) text += char(text.size() * 7);  // its Base64 text contains all characters
  client.Post("/sendLog", httplib::Params{{"userID", key}, {"data", ToBase64(text)}, {"empty", ""}});
  EXPECT_EQ(server.database.Run("SELECT text FROM logs")[0][0], text);
}

// A response must not come before the client has sent everything, or the client could miss it.
TEST(ServerProgram, RefusesRequestsThatItCantHandle) {
  const LoggedErrors quiet;
  GameServer server;
  const HttpServer httpServer(server, 0);
  httplib::Client client("127.0.0.1", GetPort(httpServer));
  // Three megabytes, so the client is still sending when the server could already refuse the
  // request by its path or type.
  const std::string longField = "a=" + std::string(3 << 20, 'x'),
                    partWithoutName = "--part\r\nContent-Disposition: form-data\r\n\r\n" + longField;
  std::string manyFields;
  for (int i = 0; i < 100'000; ++i) manyFields += std::to_string(i) + "=&";
  const char *multipart = "multipart/form-data; boundary=part", *urlencoded = "application/x-www-form-urlencoded";
  // The status tells the reasons apart: 404 for a path that can't be a request, 500 for one that
  // the server fails to handle, 415 for a compressed body and 400 for a malformed form.
  const struct {
    const char* path;
    httplib::Headers headers;
    std::string body;
    const char* type;
    int status;
  } cases[] = {{"/getGameEnv/", {}, longField, urlencoded, 404},
               {"/", {}, longField, urlencoded, 404},
               {"/sqlite_master", {}, longField, urlencoded, 500},
               {"/getGameEnv", {}, longField, "text/plain", 500},
               // A small compressed request could become gigabytes.
               {"/getGameEnv", {{"Content-Encoding", "gzip"}}, longField, urlencoded, 415},
               {"/getGameEnv", {}, manyFields, urlencoded, 400},
               {"/getGameEnv", {}, partWithoutName, multipart, 400}};
  for (const auto& [path, headers, body, type, status] : cases) {
    const auto response = client.Post(path, headers, body, type);
    // No response counts as 0, so a refusal that the client has missed fails the test too.
    EXPECT_EQ(response ? response->status : 0, status) << path << " " << type;
  }
  const auto response = client.Get("/getGameEnv");
  EXPECT_EQ(response ? response->status : 0, 404);
}

// A player downloads his save while the server ends.
TEST(ServerProgram, CompletesItsResponsesBeforeItEnds) {
  GameServer server;
  const std::string key = ToBase64(MakeKey(1)), save(GameServer::maxSaveBytes, 's');
  // Stores the save without HTTP, so the download below is the first request to the HTTP server.
  server.HandleRequest(
      "saveUserData",
      {{"userKey", key}, {"fileLength", std::to_string(save.size())}, {"crc", std::to_string(Crc16(save))}}, save);
  auto httpServer = std::make_unique<HttpServer>(server, 0);
  const int port = GetPort(*httpServer), connection = OpenConnection(port);
  SendForm(connection, "loadUserData", {{"userKey", key}});
  std::string buffer(64 << 10, 0);
  // MSG_PEEK leaves the byte in the queue, so the loop below still receives and counts it.
  recv(connection, buffer.data(), 1, MSG_PEEK);  // waits until the response begins
  // Runs in a thread of its own, because the server's end waits until this test has read the
  // response.
  const std::jthread ending([&httpServer] { httpServer.reset(); });
  for (int other = 0; (other = OpenConnection(port)) >= 0;) close(other);  // waits until the end has begun
  size_t receivedBytes = 0;
  // Reads until the server closes the connection, which makes recv() return 0.
  for (ssize_t newBytes = 0; (newBytes = recv(connection, buffer.data(), buffer.size(), 0)) > 0;)
    receivedBytes += size_t(newBytes);
  close(connection);
  // The headers and the first field come on top of the Base64 text. So a complete response is
  // longer than the text alone.
  EXPECT_GT(receivedBytes, ToBase64(save).size());
}

// Saves are long if a player keeps all his relics.
TEST(ServerProgram, AcceptsSavesOfTheMaximumSize) {
  GameServer server;
  const HttpServer httpServer(server, 0);
  httplib::Client client("127.0.0.1", GetPort(httpServer));
  const std::string key = ToBase64(MakeKey(1)), save(GameServer::maxSaveBytes, 's');
  // The save travels as a file in the form, next to the usual fields.
  const auto uploadResponse = client.Post("/saveUserData", {{"userKey", key, "", ""},
                                                            {"fileLength", std::to_string(save.size()), "", ""},
                                                            {"crc", std::to_string(Crc16(save)), "", ""},
                                                            {"saveFile2", save, key, "application/octet-stream"}});
  EXPECT_TRUE(uploadResponse && uploadResponse->body == "1");
  const auto downloadResponse = client.Post("/loadUserData", httplib::Params{{"userKey", key}});
  // Reads the reply with the class that the game uses for it, so both sides must agree on the
  // format.
  ServerResponse response(downloadResponse ? downloadResponse->body : "");
  EXPECT_TRUE(response.IsSuccess() && response.ReadText() == ToBase64(save));
}

std::string GetOutput(const std::string& command) {
  // The parentheses make one group of the command, so the errors of all its parts are caught as
  // well, also if it consists of several programs.
  FILE* output = popen(("(" + command + ") 2>&1").c_str(), "r");
  std::string text;
  for (int character; (character = std::fgetc(output)) != EOF;) text += char(character);
  pclose(output);
  return text;
}

// The servers don't start without assets/, because the tower's leaderboard would stand still. But --sql must also work
// without this folder, so that the operator can always make backups.
TEST(ServerProgram, NeedsTheAssetsExceptForSql) {
  const TemporaryFolders folders;
  std::filesystem::copy("build/server", GetDataPath("server"));
  // The program looks for assets/ in the current folder, so it is started in one without it. If it
  // should run as a server nevertheless, timeout ends it after 10 seconds.
  const std::string command = "cd " + GetDataPath() + " && timeout 10 ./server --folder data ";
  EXPECT_THAT(GetOutput(command + "--port 0"), HasSubstr("can't read assets/tables/Table_Dungeon.json"));
  // A backup succeeds without any output.
  EXPECT_EQ(GetOutput(command + "--sql \"VACUUM INTO 'backup'\""), "");
  EXPECT_THAT(GetOutput(command + "--sql \"INSERT INTO mails (items) VALUES ('1 2 100, 3 1 1')\""),
              HasSubstr("Changed rows: 1\n"));
}

// Otherwise, the operator wouldn't notice that his mail or his command never reaches the player.
TEST(ServerProgram, RefusesOrReportsMistakesOfTheOperator) {
  const TemporaryFolders folders;
  const std::string folder = GetDataPath("servers"), id = GetPublicPlayerId(MakeKey(1)),
                    player = "(SELECT key FROM players WHERE id = '" + id + "')";
  MakeFolder(folder);
  // Creates the database with one player. The server is destroyed at the end of this statement, so
  // the program finds the file closed.
  GameServer(folder + "/database").HandleRequest("getGameEnv", {{"userID", ToBase64(MakeKey(1))}});
  const auto getOutput = [](const std::string& options) { return GetOutput("build/server " + options); };
  const std::string noPlayer = "there is no such player. Write (SELECT key FROM players WHERE id = '...')",
                    noTime = "Write the time as unixepoch('2027-01-31')", noChange = "Changed rows: 0\n",
                    oneChange = "Changed rows: 1\n";
  // The cases run in this order on one database. Of the first inserts, only one mail gets through,
  // so a later UPDATE of all mails changes exactly one row, and it works on what earlier cases
  // have left. For example, the pardon for one player is stored just before the case that would
  // extend it to all. Without quotes, 2027-01-31 is a subtraction that gives 1995, so it must be
  // refused like any other impossible time.
  const std::pair<std::string, std::string> cases[] = {
      {"INSERT INTO mails (title) VALUES ('to all players')", oneChange},
      {"INSERT INTO mails (player) VALUES ('" + id + "')", noPlayer},
      {"INSERT INTO mails (player) VALUES ((SELECT key FROM players WHERE id = 'mistyped'))", noPlayer},
      {"UPDATE mails SET player = '" + id + "'", noPlayer},
      {"UPDATE mails SET player = " + player, oneChange},
      {"UPDATE mails SET title = 'Hello' WHERE player = '" + id + "'", noChange},
      {"INSERT INTO orders (player, itemNo, amount) VALUES (" + player + ", 2, 7)", oneChange},
      {"INSERT INTO orders (player, itemNo, amount) VALUES ('" + id + "', 2, 7)", noPlayer},
      {"UPDATE orders SET player = ''", noPlayer},
      {"UPDATE orders SET itemNo = 503", oneChange},  // points of the rift, which a mail can't contain
      {"UPDATE orders SET itemNo = 113", "can't remove ranks, frames"},
      {"UPDATE orders SET itemNo = 99999", "no such currency"},
      {"UPDATE orders SET itemType = 4, itemNo = 5", "write itemType 1, itemNo 10"},
      {"UPDATE orders SET itemType = 4, itemNo = 300", oneChange},  // a pass
      {"UPDATE orders SET itemType = 1, itemNo = 9", "or experience"},
      {"UPDATE orders SET amount = '100, 1 3 5'", "An order removes exactly one item"},
      {"UPDATE players SET switchTo = '" + id + "'", noPlayer},
      {"UPDATE players SET switchTo = ''", oneChange},
      {"INSERT INTO accounts (type, id, player) VALUES ('googleplayg', 'account', '" + id + "')", noPlayer},
      {"INSERT INTO mails (until) VALUES ('2027-01-31')", noTime},
      {"UPDATE mails SET until = 2027-01-31", noTime},
      {"UPDATE mails SET until = 1801353600000", noTime},  // milliseconds
      {"UPDATE mails SET until = unixepoch('31.1.2027')", noTime},
      {"INSERT INTO mails (until) VALUES (unixepoch('2026-01-31'))", "this time is over"},
      {"UPDATE mails SET until = unixepoch('2127-01-31')", oneChange},
      {"UPDATE mails SET until = unixepoch('9999-12-31')", oneChange},
      {"UPDATE mails SET until = 0", oneChange},
      {"UPDATE mails SET gift = 1", "it needs an item"},
      {"UPDATE mails SET items = '1 2 100, 2 10001 3, 3 1210001 1, 4 150 1, 5 2 3'", oneChange},
      {"INSERT INTO mails (items) VALUES ('9 2 100')", "must be a type from 1 to 5"},
      {"UPDATE mails SET items = '1 2 100, 1 99999 100'", "no such currency"},
      {"UPDATE mails SET items = '1 10001 3'", "Players can't own Hero_Gold"},
      {"UPDATE mails SET items = '1 5 10001'", "Write a hero as"},
      {"UPDATE mails SET items = '1 10302 3'", "a relic as"},
      {"UPDATE mails SET items = '1 113 99'", "no such frame"},
      {"UPDATE mails SET items = '2 1 100'", "no such hero"},
      {"UPDATE mails SET items = '3 1 1'", "no such relic"},
      {"UPDATE mails SET items = '4 9999 1'", "no such product"},
      {"UPDATE mails SET items = '4 10000 1'", "no such product"},  // only for tests of the shop
      {"UPDATE mails SET items = '1 2 0'", "at least 1"},
      {"UPDATE mails SET items = '4 -1 0'", "set gift to 1"},
      {"UPDATE mails SET items = '4 -1 0', gift = 1", oneChange},  // lifts a lock
      {"UPDATE mails SET player = ''", "free all locked players"},
      {"UPDATE mails SET items = '4 -1 1', player = ''", "lock all players"},
      {"UPDATE mails SET items = '4 -1 1', player = " + player, oneChange},
      {"INSERT INTO switches VALUES ('SaveData', 'on')", "write a whole number"},
      {"INSERT INTO switches VALUES ('saveData', 0)", "no such feature flag"},
      {"INSERT INTO versions VALUES ('1.0.0', 'yes')", "write 1 if players must update"},
  };
  for (const auto& [sql, report] : cases)
    EXPECT_THAT(getOutput("--folder " + folder + " --sql \"" + sql + "\""), HasSubstr(report)) << sql;
  // One title is left, the first one, so the refused statements have neither added a mail nor
  // changed this one.
  EXPECT_EQ(getOutput("--folder " + folder + " --sql 'SELECT title FROM mails'"), "to all players\n");
  // Otherwise, cron would send a mail about each backup.
  EXPECT_EQ(getOutput("--folder " + folder + " --sql \"VACUUM INTO '" + GetDataPath("backup") + "'\""), "");
  EXPECT_EQ(Database(GetDataPath("backup")).Run("SELECT title FROM mails").size(), 1);
  const std::string otherHome = GetDataPath("other");
  // The program inherits this variable and derives its usual folder from it, so the test doesn't
  // touch the real one.
  setenv("XDG_DATA_HOME", otherHome.c_str(), 1);
  EXPECT_EQ(
      getOutput("--sql 'INSERT INTO mails (title) VALUES (1)'"),
      "There is no database in " + otherHome + "/hearth-and-horde/servers. Name the servers' folder with --folder.\n");
  // A mistyped or missing folder must not lead to a new, empty database that takes the mail and is
  // never read.
  EXPECT_FALSE(std::filesystem::exists(otherHome));
  // The variable belongs to the whole test program, so later tests would see it too.
  unsetenv("XDG_DATA_HOME");
  // No server can start in this folder. So the test also ends if the program accepts these options.
  EXPECT_THAT(getOutput("--folder /dev/null --play 1 --port 9997"), HasSubstr("can't be combined"));
}

// Some clients send single bytes slowly, which occupies their connections until the timeout.
TEST(ServerProgram, RespondsWhileOtherRequestsAreVerySlow) {
  GameServer server;
  // The limit of 0.3 seconds applies to a whole request. A client that sends a byte every 10
  // milliseconds must not extend it.
  const HttpServer httpServer(server, 0, 0.3);
  std::vector<std::jthread> threads;
  std::atomic<int> slowClients = 0;
  for (int i = 0; i < 20; ++i)
    threads.emplace_back([&] {
      const int connection = OpenConnection(GetPort(httpServer));
      // Counted after connecting, so the normal request below starts when all 20 slow clients are
      // there.
      ++slowClients;
      while (send(connection, "P", 1, MSG_NOSIGNAL) == 1) std::this_thread::sleep_for(std::chrono::milliseconds(10));
      close(connection);
    });
  while (slowClients < 20) std::this_thread::yield();
  httplib::Client client("127.0.0.1", GetPort(httpServer));
  const auto response = client.Post("/getGameEnv", httplib::Params{{"userID", ToBase64(MakeKey(1))}});
  EXPECT_TRUE(response && response->status == 200);
  threads.clear();  // waits until the server has closed their connections
}

// Another program changes the database for a long time.
TEST(ServerProgram, ReportsLateResponses) {
  const TemporaryFolders folders;
  LoggedErrors reports;
  GameServer server(GetDataPath("database"));
  auto httpServer = std::make_unique<HttpServer>(server, 0);
  httplib::Client client("127.0.0.1", GetPort(*httpServer));
  const auto sendRequest = [&client](int player) {
    return client.Post("/getGameEnv", httplib::Params{{"userID", ToBase64(MakeKey(player))}});
  };
  // A response in time causes no report, so the report below must come from the blocked request.
  EXPECT_TRUE(sendRequest(1));
  EXPECT_THAT(reports, testing::IsEmpty());
  {
    Database other(GetDataPath("database"));
    // Holds the database until the end of the block. It is declared after `other`, so it ends
    // before its connection closes.
    const Transaction transaction(other);
    // The client gives up after 100 milliseconds, while the server is still waiting for the
    // database.
    client.set_read_timeout(std::chrono::milliseconds(100));
    EXPECT_FALSE(sendRequest(2));
  }
  // Waits for the running request, so its report is written and its player is stored before the
  // checks.
  httpServer.reset();
  EXPECT_THAT(reports, testing::Contains(HasSubstr("too late")));
  EXPECT_EQ(server.database.Run("SELECT COUNT(*) FROM players")[0][0], "2");  // the late request still counts
}

// While --sql changes the database, all requests wait. Meanwhile, their time limit must not end, and if the server is
// told to end, it must still respond to them.
TEST(ServerProgram, LosesNoRequestsWhileTheDatabaseIsBlocked) {
  const TemporaryFolders folders;
  GameServer server(GetDataPath("database"));
  // The time limit is 1 second, which is shorter than the wait below.
  auto httpServer = std::make_unique<HttpServer>(server, 0, 1);
  const int port = GetPort(*httpServer);
  std::vector<int> connections(10);
  for (int& connection : connections) connection = OpenConnection(port);
  const std::string otherData(100'000, 'x');  // so that the server can't read a request at once
  // Declared after httpServer and so destroyed before it, which waits for the thread that still
  // uses the pointer.
  std::jthread ending;
  {
    Database other(GetDataPath("database"));
    const Transaction transaction(other);
    const auto sendRequest = [&](int connection) {
      SendForm(connection, "getGameEnv", {{"userID", ToBase64(MakeKey(1))}, {"other", otherData}});
    };
    for (const int connection : connections) sendRequest(connection);
    // Longer than the limit of 1 second. The first 10 requests are complete by then, so the time
    // that they wait for the database must not count.
    std::this_thread::sleep_for(std::chrono::milliseconds(1200));
    // These 20 requests arrive right before the end, so the server may not have read them
    // completely when it is told to stop.
    for (int i = 0; i < 20; ++i) sendRequest(connections.emplace_back(OpenConnection(port)));
    ending = std::jthread([&httpServer] { httpServer.reset(); });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));  // until the server is told to end
  }
  for (const int connection : connections) {
    char response[16] = "";
    // The first line of the response has 15 characters. MSG_WAITALL waits for all of them, and the
    // last byte of the buffer stays 0 to end the text.
    recv(connection, response, 15, MSG_WAITALL);
    EXPECT_STREQ(response, "HTTP/1.1 200 OK");
    close(connection);
  }
}

// The server must not run out of memory.
TEST(ServerProgram, ClosesConnectionsThatSendTooMuch) {
  constexpr ssize_t tooManyBytes = 32 << 20;
  GameServer server;
  const HttpServer httpServer(server, 0);
  const std::string form = "Content-Type: application/x-www-form-urlencoded\r\n", block(4096, 'x');
  // One request never ends its headers, the other never ends its body. There, 1000 is the size of
  // a chunk in hexadecimal, which is 4,096, the length of the block.
  for (const auto& [start, repeatedPart] :
       {std::pair("", "X: " + block + "\r\n"), {"Transfer-Encoding: chunked\r\n\r\n", "1000\r\n" + block + "\r\n"}}) {
    const int connection = OpenConnection(GetPort(httpServer));
    std::string text = "POST /getGameEnv HTTP/1.1\r\n" + form + start;
    ssize_t sentBytes = 0;
    for (ssize_t newBytes = 0;
         sentBytes < tooManyBytes && (newBytes = send(connection, text.data(), text.size(), MSG_NOSIGNAL)) > 0;
         text = repeatedPart)
      sentBytes += newBytes;
    close(connection);
    // The sending must have failed before 32 megabytes, which shows that the server has closed the
    // connection.
    EXPECT_LT(sentBytes, tooManyBytes) << repeatedPart.substr(0, 4);
  }
}

pid_t StartServer(const std::string& folder, int port) {
  // These texts are made before the fork, so that the child has little to do before it becomes the
  // server.
  const std::string program = std::filesystem::absolute("build/server"), portText = std::to_string(port);
  int output[2];  // nobody reads it, as if another program that stored the log had ended
  socketpair(AF_UNIX, SOCK_STREAM, 0, output);
  // With this end closed, each write of the server to its log fails.
  close(output[0]);
  const pid_t process = fork();
  if (process < 0) throw std::runtime_error("fork has failed");  // kill(-1) would end all programs of this user
  if (process == 0) {
    for (const int file : {STDOUT_FILENO, STDERR_FILENO}) dup2(output[1], file);
    execl(program.c_str(), program.c_str(), "--folder", folder.c_str(), "--port", portText.c_str(), nullptr);
    // Reached only if the program can't be started. The child must not return from here, or the
    // tests would run twice.
    _exit(1);
  }
  // The server has its own copies of this end.
  close(output[1]);
  return process;
}

TEST(ServerProgram, ContinuesIfNobodyReadsItsLog) {
  const TemporaryFolders folders;
  const int port = FindFreePort();
  const pid_t process = StartServer(GetDataPath("servers"), port);
  httplib::Client client("127.0.0.1", port);
  int responses = 0;
  // Tries for about 10 seconds, since the server needs a moment to start. The first response shows
  // that it writes to its broken log, the second that it has survived this.
  for (int tries = 0; tries < 1000 && responses < 2; ++tries) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    responses += bool(client.Post("/getGameEnv"));  // without a player, so the server writes an error to its log
  }
  EXPECT_EQ(responses, 2);
  kill(process, SIGKILL);
  // Collects the ended process, which would otherwise stay in the system's list.
  waitpid(process, nullptr, 0);
}

// Four players win points while the server is killed again and again. If a player gets no response, he requests his
// total. No point that was confirmed may be lost, and none may count twice.
TEST(ServerProgram, CountsEachPointOnceIfItIsKilledAtAnyMoment) {
  constexpr int kills = 12, players = 4;
  const TemporaryFolders folders;
  const std::string folder = GetDataPath("servers");
  const int port = FindFreePort();
  // Sends a request, and returns the player's total points, or nullopt if no response came.
  const auto requestTotal = [port](int player, const char* name, const char* score) -> std::optional<int64_t> {
    // A new client for each request, because the old connection may belong to a server that was
    // killed.
    httplib::Client client("127.0.0.1", port);
    const httplib::Params form{{"userID", ToBase64(MakeKey(player))}, {"weekNo", "0"}, {"score", score}};
    const auto response = client.Post(name, form);
    if (!response || response->status != 200 || !response->body.starts_with("1&")) return {};
    return std::atoll(response->body.substr(response->body.rfind('&') + 1).c_str());
  };

  std::atomic<bool> isOver = false;
  std::atomic<int> responses = 0, lostResponses = 0;
  // Each thread writes to its own element, and the test reads them after all threads have ended.
  // So they need no lock.
  int64_t scores[players] = {};
  const auto play = [&](int player) {
    int64_t& score = scores[player];
    while (!isOver) {
      const std::optional<int64_t> response = requestTotal(player, "/riftUpdateScore", "1");
      ++(response ? responses : lostResponses);
      std::optional<int64_t> total = response;
      // Without a response, the player can't know whether his point has counted. He asks for the
      // total until the next server answers, for about 10 seconds.
      for (int tries = 0; !total && tries < 1000; ++tries) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        total = requestTotal(player, "/riftGetMyRank", "");
      }
      if (!total) return (void)(ADD_FAILURE() << "The server hasn't started again");
      // With a score of 5 and a response, the total must be 6. Without a response, 5 and 6 are
      // both possible. 4 would be a lost point, and 7 one that counted twice.
      if (*total != score + 1 && (response || *total != score)) ADD_FAILURE() << score << " became " << *total;
      // Continues with the server's total, so the next round is checked against what is really
      // stored.
      score = *total;
    }
  };
  std::vector<std::jthread> threads;
  for (int player = 0; player < players; ++player) threads.emplace_back(play, player);
  pid_t process = StartServer(folder, port);
  const auto killServer = [&process] {
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);
  };
  for (int i = 0; i < kills; ++i) {
    const int responsesBefore = responses;
    // Waits for a response from the present server, so that each kill hits one that has already
    // counted points.
    for (int tries = 0; responses == responsesBefore && tries < 1000; ++tries)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    // The waits grow from 0 to 187 milliseconds, so the kills come at different moments of the
    // server's work.
    std::this_thread::sleep_for(std::chrono::milliseconds(17 * i));
    killServer();
    process = StartServer(folder, port);
  }
  // The last server still runs, so players who wait for their total can finish. It is killed after
  // their threads have ended.
  isOver = true;
  threads.clear();
  killServer();
  EXPECT_GT(responses, 0);
  // Without a lost response, the kills would not have tested anything.
  EXPECT_GT(lostResponses, 0);
  // Reads the file directly after the last kill, so the confirmed points must be on the disk and
  // not just in the server's memory.
  Database database(folder + "/database");
  for (int player = 0; player < players; ++player)
    EXPECT_EQ(database.Query("SELECT COALESCE(SUM(score), 0) FROM scores WHERE player = ?", MakeKey(player))[0][0],
              std::to_string(scores[player]));
}
}  // namespace
