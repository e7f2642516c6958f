#include "tools/server/game_server.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <sstream>
#include <stdexcept>

#include "engine/base/data.h"
#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/files/cipher.h"
#include "net/player_id.h"

namespace {
// What whoever runs the server may want to write into it. Players are found by the ID that their games show:
//   (SELECT key FROM players WHERE id = '...')
//   mails     player: one player's key, or nothing for everybody. items: "1 2 100, 2 10001 3" are 100 gems and three
//             cards of a hero, each with the numbers of MailItemType, of the thing, and how many. A gift (1) with one
//             item comes without a mail.
//   orders    takes something away from a player.
//   switches  BigQLog (percent of the rows that are kept), SaveData, SaveDataAuto (0: no copies, so mails and orders
//             stay open: the player may go on with an older one)
//   versions  needUpdate: 1 the player must update this version, 2 may
//   players   switchTo: the key of another player whose save this one is offered
//
// A column that names players, by key or ID, is called player, or UserKey: then their rows go when they are deleted.
constexpr const char* tables = R"(
CREATE TABLE IF NOT EXISTS players (
  key TEXT PRIMARY KEY, platform TEXT NOT NULL DEFAULT '', version TEXT NOT NULL DEFAULT '',
  device TEXT NOT NULL DEFAULT '', save BLOB NOT NULL DEFAULT '', supportSave BLOB NOT NULL DEFAULT '',
  profile TEXT NOT NULL DEFAULT '', switchTo TEXT NOT NULL DEFAULT '', came REAL NOT NULL);
CREATE INDEX IF NOT EXISTS newcomers ON players (came);
CREATE INDEX IF NOT EXISTS offeredSaves ON players (switchTo) WHERE switchTo <> '';
CREATE INDEX IF NOT EXISTS devices ON players (device);
CREATE TABLE IF NOT EXISTS accounts (
  type TEXT, id TEXT, player TEXT NOT NULL, email TEXT NOT NULL DEFAULT '', PRIMARY KEY (type, id));
CREATE INDEX IF NOT EXISTS accountsOf ON accounts (player);
CREATE TABLE IF NOT EXISTS deleted (player TEXT PRIMARY KEY);
CREATE TABLE IF NOT EXISTS mails (
  id INTEGER PRIMARY KEY AUTOINCREMENT, player TEXT NOT NULL DEFAULT '', title TEXT NOT NULL DEFAULT '',
  text TEXT NOT NULL DEFAULT '', items TEXT NOT NULL DEFAULT '', gift INTEGER NOT NULL DEFAULT 0,
  until INTEGER NOT NULL DEFAULT (unixepoch() + 30 * 86400));
CREATE INDEX IF NOT EXISTS mailsTo ON mails (player, until);
CREATE TABLE IF NOT EXISTS taken (player TEXT, mail INTEGER, PRIMARY KEY (player, mail));
CREATE TABLE IF NOT EXISTS orders (
  id INTEGER PRIMARY KEY AUTOINCREMENT, player TEXT NOT NULL, itemType INTEGER NOT NULL DEFAULT 1,
  itemNo INTEGER NOT NULL, amount INTEGER NOT NULL, done TEXT NOT NULL DEFAULT '');
CREATE INDEX IF NOT EXISTS ordersOf ON orders (player);
CREATE TABLE IF NOT EXISTS scores (
  board TEXT, week INTEGER, player TEXT, score INTEGER NOT NULL, time REAL NOT NULL, PRIMARY KEY (board, week, player));
CREATE INDEX IF NOT EXISTS ranks ON scores (board, week, score DESC, time, player);
CREATE INDEX IF NOT EXISTS weeksOf ON scores (player, board, week);
DROP INDEX IF EXISTS places;
DROP INDEX IF EXISTS scoresOf;
CREATE TABLE IF NOT EXISTS gains (
  player TEXT, no INTEGER, week INTEGER NOT NULL, points INTEGER NOT NULL, PRIMARY KEY (player, no));
CREATE TABLE IF NOT EXISTS claims (player TEXT, week INTEGER, PRIMARY KEY (player, week));
CREATE TABLE IF NOT EXISTS switches (name TEXT PRIMARY KEY, value INTEGER NOT NULL);
CREATE TABLE IF NOT EXISTS versions (version TEXT PRIMARY KEY, needUpdate INTEGER NOT NULL);
CREATE TABLE IF NOT EXISTS logs (
  id INTEGER PRIMARY KEY AUTOINCREMENT, player TEXT, type INTEGER, text TEXT, time INTEGER DEFAULT (unixepoch()));
CREATE INDEX IF NOT EXISTS logsOf ON logs (player);
)";

// Columns that older databases lack.
//   players   id: what people call him. heir: for whom he was given up, by the same person
//             supportTurn: with which the copy for the support came
//   both      turn: the number that was told last to somebody who asked; changed: that of the latest change
constexpr std::pair<const char*, const char*> laterColumns[] = {{"players", "id TEXT NOT NULL DEFAULT ''"},
                                                                {"players", "heir TEXT NOT NULL DEFAULT ''"},
                                                                {"players", "turn INTEGER NOT NULL DEFAULT 0"},
                                                                {"players", "changed INTEGER NOT NULL DEFAULT 0"},
                                                                {"players", "supportTurn INTEGER NOT NULL DEFAULT 0"},
                                                                {"accounts", "turn INTEGER NOT NULL DEFAULT 0"},
                                                                {"accounts", "changed INTEGER NOT NULL DEFAULT 0"}};

// Rows about how the game is played: their tables, with their columns in order.
const std::string totals =
    "Lv, UseEnergy, UseCrystal, UseGem, UseGold, GetEnergy, GetCrystal, GetGem, GetGold, UseCrystalTicket, "
    "GetCrystalTicket, Platform, Country, Version, InstallVersion, InstallTime, Playday, BuyInApp, ShowRV, ABType";
const std::map<std::string, std::string> rowTables = {
    {"Log_GameEvent",
     "UserKey, EventName, Param01, Param02, Param03, Param04, Param05, Param06, Platform, Version, Playday, Country, "
     "InstallVersion, InstallTime, BuyInApp, ABType"},
    {"Log_LevelInfo", "UserKey, " + totals},
    {"Log_StageInfo", "UserKey, StageNo, StageType, State, " + totals},
    {"Log_GemEvent",
     "UserKey, EventName, PrevAmount, AfterAmount, Platform, Country, Version, InstallVersion, InstallTime, Playday, "
     "ABType"},
    {"Log_ResEvent",
     "UserKey, ResType, EventName, PrevAmount, AfterAmount, Platform, Country, Version, InstallVersion, InstallTime, "
     "Playday, ABType, ShopABType"},
    {"Log_LoginInfo",
     "UserKey, Platform, Version, Lv, Energy, Crystal, Gem, Gold, UseEnergy, UseCrystal, UseGem, UseGold, GetEnergy, "
     "GetCrystal, GetGem, GetGold, CrystalTicket, UseCrystalTicket, GetCrystalTicket, Playday, BuyInApp, ShowRV, "
     "ABType"},
};

constexpr const char *good = "1", *refused = "0";
constexpr size_t longestProfile = 4'000, longestLog = 2'000, longestHeader = 8'000;  // bytes
constexpr int placesOnAPage = 50, mostItems = 20, keptLogs = 100'000;
constexpr double weekLength = 7 * 86400;

// They wait for no disk, since the next start says it all again.
constexpr std::string_view passing[] = {"getGameEnv", "connectPlatformUser", "updateuserinfo", "sendLog", "insertRow"};

int64_t ToNumber(std::string_view text) {
  int64_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size() ? number : 0;
}

// A text between fields: the sign that parts them can't be in it.
std::string Field(std::string text) {
  for (size_t at = 0; (at = text.find('&', at)) != std::string::npos;) text.replace(at, 1, "＆");
  return text;
}

bool LooksLikeKey(const std::string& key) {
  return key.size() == 22 &&
         std::ranges::all_of(key, [](unsigned char letter) { return std::isalnum(letter) || letter == '_'; });
}

// "1 2 100, 2 10001 3" as three fields an item. What can't be read is left out.
std::vector<std::string> Items(const std::string& text) {
  std::vector<std::string> items;
  for (size_t at = 0; at < text.size() && int(items.size()) < mostItems;) {
    const size_t end = std::min(text.find(',', at), text.size());
    int type = 0, no = 0, amount = 0;
    if (std::sscanf(text.substr(at, end - at).c_str(), "%d %d %d", &type, &no, &amount) == 3)
      items.push_back(fmt::format("{}&{}&{}", type, no, amount));
    at = end + 1;
  }
  return items;
}

std::string Counted(const std::vector<std::string>& entries) {
  std::string text = std::to_string(entries.size());
  for (const std::string& entry : entries) text += "&" + entry;
  return text;
}
}  // namespace

#define FUNCTION(name) {#name, &GameServer::name},
const std::map<std::string, GameServer::Function> GameServer::functions = {SERVER_QUESTIONS(FUNCTION)};
#undef FUNCTION

double GameServer::SystemTime() {
  using namespace std::chrono;
  return duration<double>(system_clock::now().time_since_epoch()).count();
}

GameServer::GameServer(const std::string& path, std::function<double()> clock)
    : clock(std::move(clock)), database(path) {
  database.Run("PRAGMA max_page_count = 5000000");  // 20 GB: no stranger fills the whole disk
  database.Run(tables);
  for (const auto& [table, columns] : rowTables) {
    database.Run(fmt::format("CREATE TABLE IF NOT EXISTS {} ({})", table, columns));
    database.Run(fmt::format("CREATE INDEX IF NOT EXISTS {0}Of ON {0} (UserKey)", table));
  }
  BringUpToDate();
  const auto file = DataFile::Load(AssetPath("tables/Table_Dungeon.json"));
  const DataNode* floors = file && file->Root() ? file->Root()->Find("DungeonData_InfinityTower") : nullptr;
  lastFloor_ = floors ? int(floors->Count()) : 0;
}

void GameServer::BringUpToDate() {
  Transaction transaction(database);
  for (const auto& [table, column] : laterColumns) {
    const std::string name = column;
    if (database.Query("SELECT 1 FROM pragma_table_info(?) WHERE name = ?", table, name.substr(0, name.find(' ')))
            .empty())
      database.Run(fmt::format("ALTER TABLE {} ADD COLUMN {}", table, column));
  }
  database.Run(
      "CREATE INDEX IF NOT EXISTS called ON players (id);"
      "CREATE INDEX IF NOT EXISTS givenUp ON players (heir) WHERE heir <> ''");
  for (const auto& player : database.Run("SELECT key FROM players WHERE id = ''")) {
    const std::string id = PlayerIDOf(player[0]);
    database.Query("UPDATE players SET id = ? WHERE key = ?", id, player[0]);
    database.Query("UPDATE logs SET player = ? WHERE player = ?", id, player[0]);
    for (const auto& [table, columns] : rowTables)
      database.Query(fmt::format("UPDATE {} SET UserKey = ? WHERE UserKey = ?", table), id, player[0]);
  }
  // Levels were texts once, so that 100 came before 25.
  if (database.Run("PRAGMA user_version")[0][0] == "0") {
    for (const auto& [table, columns] : rowTables)
      if (columns.find(" Lv,") != std::string::npos)
        database.Run(fmt::format("UPDATE {} SET Lv = CAST(Lv AS INTEGER)", table));
    database.Run("PRAGMA user_version = 1");
  }
  // Games know by its number what they have had. Where a backup was brought back, or all begins anew, numbers that were
  // given since must not come again: so they run ahead with the time, a second each.
  constexpr int64_t first = 1'767'225'600;  // 2026
  for (const char* table : {"mails", "orders"}) {
    database.Query("INSERT INTO sqlite_sequence SELECT ?, 0 WHERE ? NOT IN (SELECT name FROM sqlite_sequence)", table,
                   table);
    database.Query("UPDATE sqlite_sequence SET seq = MAX(seq, ?) WHERE name = ?", int64_t(clock()) - first, table);
  }
  transaction.Commit();
}

std::optional<std::string> GameServer::HandleRequest(const std::string& question, const Form& form,
                                                     const std::string& file) {
  const auto found = functions.find(question);
  if (found == functions.end()) return std::nullopt;
  const std::lock_guard lock(mutex_);
  try {
    Transaction transaction(database, std::ranges::find(passing, question) == std::end(passing));
    std::string answer = (this->*found->second)({form, file});
    transaction.Commit();
    return answer;
  } catch (const std::exception& error) {
    LogError("{}: {}", question, error.what());
    return std::nullopt;
  }
}

// ---- what a question holds ----

std::string GameServer::Call::Text(const char* field, size_t longest) const {
  const auto found = form.find(field);
  return found != form.end() && found->second.size() <= longest ? found->second : "";
}
std::string GameServer::Call::Decoded(const char* field, size_t longest) const {
  const std::string text = FromBase64(Text(field, longest * 2)).value_or("");
  return text.size() <= longest ? text : "";
}
int64_t GameServer::Call::Number(const char* field) const { return ToNumber(Text(field)); }
bool GameServer::Call::IsOlderThan(const std::string& changed) const {
  return !Text("Turn:").empty() && Number("Turn:") < ToNumber(changed);  // some games say none
}

std::string GameServer::Player(const Call& call, const char* field) { return TakeIn(call.Decoded(field)); }

// Nobody comes back who was deleted, though another device of his may not know it yet.
bool GameServer::IsDeleted(const std::string& key) {
  return !database.Query("SELECT 1 FROM deleted WHERE player = ?", Sha256(key)).empty();
}
bool GameServer::IsKey(const std::string& key) { return LooksLikeKey(key) && !IsDeleted(key); }

std::string GameServer::TakeIn(const std::string& key) {
  if (!IsKey(key)) throw std::runtime_error("this is no player");
  if (!database.Query("SELECT 1 FROM players WHERE key = ?", key).empty()) return key;
  const int64_t now = int64_t(clock());  // somebody may have come later, by a clock that ran ahead
  const auto newcomers = database.Query("SELECT COUNT(*) FROM players WHERE came > ? AND came <= ?", now - 60, now);
  if (ToNumber(newcomers[0][0]) >= newPlayersAMinute) throw std::runtime_error("there are too many new players");
  database.Query("INSERT INTO players (key, id, came) VALUES (?, ?, ?)", key, PlayerIDOf(key), now);
  return key;
}

// ---- the start, mails and orders ----

std::string GameServer::initGameCheck(const Call& call) {
  if (IsDeleted(call.Decoded("userID"))) return "410";  // as on the web
  const std::string player = Player(call);
  const int64_t now = int64_t(clock());
  const auto update = database.Query("SELECT needUpdate FROM versions WHERE version = ?", call.Text("version"));
  std::vector<std::string> switches, mails, orders, gifts;
  for (const auto& row : database.Run("SELECT name, value FROM switches"))
    switches.push_back(Field(row[0]) + "&" + row[1]);
  for (const auto& row : database.Query("SELECT id, player <> '', title, text, until * 1000, items, gift FROM mails "
                                        "WHERE player IN ('', ?) AND until > ? AND NOT EXISTS "
                                        "(SELECT 1 FROM taken WHERE player = ? AND mail = id) ORDER BY id",
                                        player, now, player)) {
    const std::vector<std::string> items = Items(row[5]);
    if (row[6] != "1" || items.size() > 1)  // a gift without a mail is one thing
      mails.push_back(
          fmt::format("{}&{}&{}&{}&{}&{}", row[1], row[0], Field(row[2]), Field(row[3]), row[4], Counted(items)));
    else if (!items.empty())
      gifts.push_back(row[0] + "&" + items[0]);
  }
  for (const auto& row : database.Query(
           "SELECT id, itemType, itemNo, amount FROM orders WHERE player = ? AND done = '' ORDER BY id", player))
    orders.push_back(fmt::format("{}", fmt::join(row, "&")));
  const std::string other = database.Query("SELECT switchTo FROM players WHERE key = ?", player)[0][0];
  return fmt::format("1&{}&&{}&{}&{}&{}&{}&{}", update.empty() ? "0" : update[0][0], now * 1000, Counted(switches),
                     Counted(mails), Counted(orders), other.empty() ? "0" : "1&" + Field(other), Counted(gifts));
}

std::string GameServer::recvCompleteReward(const Call& call) {
  const std::string player = Player(call);
  const int64_t mail = call.Number("rewardIndex");
  if (database.Query("SELECT 1 FROM mails WHERE id = ? AND player IN ('', ?)", mail, player).empty()) return refused;
  database.Query("INSERT OR IGNORE INTO taken VALUES (?, ?)", player, mail);
  return good;
}

std::string GameServer::recvCompleteRemove(const Call& call) {
  const std::string player = Player(call);
  const std::string done = call.Text("removeInfo");
  database.Query("UPDATE orders SET done = ? WHERE id = ? AND player = ?", done.empty() ? "-" : done,
                 call.Number("Idx"), player);
  return database.Changes() ? good : refused;
}

// ---- devices and accounts ----

std::string GameServer::getGameEnv(const Call& call) {
  if (IsDeleted(call.Decoded("userID"))) return refused;
  const auto row = database.Query(
      "UPDATE players SET turn = turn + 1 WHERE key = ? RETURNING platform, version, device, turn", Player(call))[0];
  return fmt::format("{}&{}&{}&{}&{}", row[2].empty() ? refused : good, Field(row[0]), Field(row[1]), Field(row[2]),
                     row[3]);
}

std::string GameServer::updateGameEnv(const Call& call) {
  const std::string player = Player(call), device = call.Text("saveinfo");
  if (call.IsOlderThan(database.Query("SELECT changed FROM players WHERE key = ?", player)[0][0])) return refused;
  // A device has one diner: the one that it had before was given up for this one.
  if (!device.empty())
    database.Query("UPDATE players SET heir = ? WHERE device = ? AND key <> ?", player, device, player);
  database.Query(
      "UPDATE players SET platform = ?, version = ?, device = ?, heir = '', changed = MAX(changed, MIN(?, turn)) WHERE "
      "key = ?",
      call.Text("platform"), call.Text("version"), device, call.Number("Turn:"), player);
  return good;
}

// An account belongs to the player who names it first. Others are told who that is, since only his devices know its id.
// When he names it again, nobody who asked before him leads it elsewhere.
std::string GameServer::connectPlatformUser(const Call& call) {
  const std::string player = Player(call), id = call.Text("platformUserID", 200), type = call.Text("platformType");
  if (id.empty() || type.empty()) return refused;
  database.Query("INSERT OR IGNORE INTO accounts (type, id, player) VALUES (?, ?, ?)", type, id, player);
  const auto row = database.Query(
      "UPDATE accounts SET turn = turn + 1, changed = CASE player WHEN ? THEN turn + 1 ELSE changed END "
      "WHERE type = ? AND id = ? RETURNING player, turn",
      player, type, id)[0];
  return fmt::format("1&{}&{}&{}&{}", row[0] == player ? 1 : 2, Field(type), row[0], row[1]);
}

std::string GameServer::updatePlatformUserInfo(const Call& call) {
  const std::string id = call.Text("platformUserID", 200), type = call.Text("platformType");
  if (id.empty() || type.empty()) return refused;
  const std::string player = Player(call, "userIDNew");
  const auto before = database.Query("SELECT player, changed FROM accounts WHERE type = ? AND id = ?", type, id);
  if (!before.empty() && call.IsOlderThan(before[0][1])) return refused;
  database.Query(
      "INSERT INTO accounts (type, id, player) VALUES (?, ?, ?) "
      "ON CONFLICT DO UPDATE SET player = excluded.player, changed = MAX(changed, MIN(?, turn))",
      type, id, player, call.Number("Turn:"));
  if (!before.empty()) database.Query("UPDATE players SET heir = ? WHERE key = ?", player, before[0][0]);
  database.Query("UPDATE players SET heir = '' WHERE key = ?", player);
  return good;
}

std::string GameServer::updatePlatformUserInfo2(const Call& call) {
  database.Query("UPDATE accounts SET email = ? WHERE id = ?", call.Decoded("email"), call.Text("platformUserID", 200));
  return database.Changes() ? good : refused;
}

// Nothing of a player stays behind but the mark that he is gone, which doesn't tell who he was. With him go the diners
// that he gave up for this one, unless an account still leads there.
std::string GameServer::deletePlatformUserID(const Call& call) {
  const std::string player = call.Decoded("userID"), id = PlayerIDOf(player);
  if (!LooksLikeKey(player)) return refused;
  const auto changed = database.Query("SELECT changed FROM players WHERE key = ?", player);
  if (!changed.empty() && call.IsOlderThan(changed[0][0])) return refused;
  database.Query("INSERT OR IGNORE INTO deleted SELECT ? FROM players WHERE key = ?", Sha256(player), player);
  for (const auto& column : database.Run("SELECT tables.name, columns.name FROM sqlite_schema AS tables "
                                         "JOIN pragma_table_info(tables.name) AS columns "
                                         "WHERE tables.type = 'table' AND columns.name IN ('player', 'UserKey')"))
    database.Query(fmt::format("DELETE FROM \"{}\" WHERE \"{}\" IN (?, ?)", column[0], column[1]), player, id);
  database.Query("UPDATE players SET switchTo = '' WHERE switchTo = ? AND switchTo <> ''", player);
  database.Query("DELETE FROM players WHERE key = ?", player);
  for (const auto& row : database.Query("SELECT key FROM players WHERE heir = ? AND heir <> '' AND key NOT IN "
                                        "(SELECT player FROM accounts)",
                                        player))
    deletePlatformUserID({{{"userID", ToBase64(row[0])}}, ""});
  database.Query("UPDATE players SET heir = '' WHERE heir = ? AND heir <> ''", player);
  return good;
}

std::string GameServer::recoverComplete(const Call& call) {
  database.Query("UPDATE players SET switchTo = '' WHERE key = ?", Player(call));
  return good;
}

// ---- saves ----

std::string GameServer::saveUserData(const Call& call) {
  const std::string player = Player(call, "userKey");
  const bool isWhole = int64_t(call.file.size()) == call.Number("fileLength") && Crc16(call.file) == call.Number("crc");
  if (!isWhole || call.file.empty() || call.file.size() > longestSave) return refused;
  // What somebody sends along with a question for help isn't the save that his other devices are offered, so neither
  // keeps the other out.
  const bool isForSupport = call.Number("saveOption") == 1;
  const char *column = isForSupport ? "supportSave" : "save", *changed = isForSupport ? "supportTurn" : "changed";
  const auto last = database.Query(fmt::format("SELECT {} FROM players WHERE key = ?", changed), player);
  if (call.IsOlderThan(last[0][0])) return refused;
  database.Query(fmt::format("UPDATE players SET {0} = ?, {1} = MAX({1}, MIN(?, turn)) WHERE key = ?", column, changed),
                 call.file, call.Number("Turn:"), player);
  return good;
}

std::string GameServer::loadUserData(const Call& call) {
  const auto rows = database.Query("SELECT save FROM players WHERE key = ?", call.Decoded("userKey"));
  return rows.empty() || rows[0][0].empty() ? refused : "1&" + ToBase64(rows[0][0]);
}

// ---- what people want to know of the game ----

std::string GameServer::sendLog(const Call& call) {
  const std::string text = call.Decoded("data", longestLog), player = call.Decoded("userID");
  if (!IsKey(player)) return refused;
  database.Query("INSERT INTO logs (player, type, text) VALUES (?, ?, ?)", PlayerIDOf(player), call.Number("type"),
                 text.substr(std::min(text.find('_'), text.size())));  // his ID stands before
  database.Query("DELETE FROM logs WHERE id <= (SELECT MAX(id) FROM logs) - ?", keptLogs);
  return good;
}

std::string GameServer::insertRow(const Call& call) {
  const auto table = rowTables.find(call.Text("table"));
  const auto percent = database.Run("SELECT value FROM switches WHERE name = 'BigQLog' AND value > 0");
  if (warehouseKey.empty() || call.Text("credential") != warehouseKey || table == rowTables.end() || percent.empty())
    return refused;
  Database::Row values, places;
  for (const auto& column : database.Query("SELECT name FROM pragma_table_info(?)", table->first)) {
    values.push_back(call.Text(column[0].c_str()));
    places.push_back(column[0] == "Lv" ? "CAST(? AS INTEGER)" : "?");
  }
  if (database.Query("SELECT 1 FROM players WHERE id = ?", values[0]).empty()) return refused;
  database.Query(fmt::format("INSERT INTO {} VALUES ({})", table->first, fmt::join(places, ", ")), values);
  return good;
}

// ---- boards ----

std::string GameServer::updateuserinfo(const Call& call) {
  const std::string profile = call.Text("userInfo", longestProfile);
  const std::optional<std::string> zipped = FromBase64(profile);
  if (!zipped || !Ungzip(*zipped, longestProfile)) return refused;
  database.Query("UPDATE players SET profile = ? WHERE key = ?", profile, Player(call));
  return good;
}

std::string GameServer::RankEntry::Text() const { return fmt::format("1&{}&{}", rank, score); }

// Equal scores rank by who came first.
GameServer::RankEntry GameServer::Find(const std::string& board, int week, const std::string& player) {
  const auto own = database.Query(
      "SELECT score, (SELECT COUNT(*) FROM scores WHERE board = own.board AND week = own.week AND score > own.score) + "
      "(SELECT COUNT(*) FROM scores WHERE board = own.board AND week = own.week AND score = own.score AND "
      "(time, player) < (own.time, own.player)) "
      "FROM scores AS own WHERE board = ? AND week = ? AND player = ? AND score > 0",
      board, week, player);
  return own.empty() ? RankEntry() : RankEntry{ToNumber(own[0][1]) + 1, ToNumber(own[0][0])};
}

std::string GameServer::AddScore(const std::string& board, int week, const std::string& player, int64_t gain) {
  if (gain > 0)  // else he keeps his place among equals
    database.Query(
        "INSERT INTO scores VALUES (?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET "
        "score = score + excluded.score, time = excluded.time",
        board, week, player, gain, clock());
  return Find(board, week, player).Text();
}

std::string GameServer::List(const std::string& board, int week, const std::string& player, int64_t first,
                             int64_t count) {
  std::vector<std::string> entries;
  const std::string order = "ORDER BY score DESC, time, player";  // twice, as only those on the page are looked up
  for (const auto& row : database.Query(
           fmt::format("SELECT player, score, profile FROM (SELECT * FROM scores WHERE board = ? AND week = ? AND "
                       "score > 0 {0} LIMIT ? OFFSET ?) JOIN players ON key = player {0}",
                       order),
           board, week, std::clamp<int64_t>(count, 0, placesOnAPage), first))
    entries.push_back(fmt::format("{}&{}&{}&{}", row[0] == player ? player : PlayerIDOf(row[0]),
                                  first + int64_t(entries.size()) + 1, row[1], row[2]));
  return Counted(entries);
}

// ---- the rift ----

// Weeks go from Monday to Monday in UTC, and are numbered as in a game that is alone. The last minutes of each are for
// its result.
GameServer::Week GameServer::PresentWeek() const {
  constexpr double first = 1'767'571'200, resultAwaited = 600, nextAwaited = 300;
  const int number = std::max(0, int((clock() - first) / weekLength)) + 1;
  const double end = first + number * weekLength, left = end - clock();
  if (left > resultAwaited) return {number, 1, end - resultAwaited};
  if (left > nextAwaited) return {number, 2, end - nextAwaited};
  return {number, 3, end};
}

std::string GameServer::riftGetRankState(const Call& call) {
  const std::string player = Player(call);
  const Week week = PresentWeek();
  const auto waiting = database.Query(
      "SELECT week FROM scores WHERE board = 'rift' AND player = ? AND week < ? AND score > 0 AND NOT EXISTS "
      "(SELECT 1 FROM claims WHERE player = scores.player AND week = scores.week) ORDER BY week DESC LIMIT 1",
      player, week.number);
  const int last = waiting.empty() ? 0 : int(ToNumber(waiting[0][0]));
  const RankEntry place = Find("rift", last, player);
  return fmt::format(
      R"(1&{:.0f}&{{"weekNo":{},"weekState":{},"endTime":{:.1f},"prevWeekNo":{},"prevWeekRank":{},"prevWeekGrade":0,"prevWeekScore":{}}})",
      clock() * 1000, week.number, week.state, week.end, last, place.rank, place.score);
}

std::string GameServer::riftCompleteRankReward(const Call& call) {
  const std::string player = Player(call);
  const int week = int(call.Number("weekNo"));
  if (week >= PresentWeek().number || Find("rift", week, player).rank == 0) return refused;
  database.Query("INSERT OR IGNORE INTO claims VALUES (?, ?)", player, week);
  return database.Changes() ? good : refused;
}

std::string GameServer::riftUpdateScore(const Call& call) {
  constexpr double mostASecond = 2'000, longestBattle = 300;  // points that battles can give
  const std::string player = Player(call);
  const Week present = PresentWeek();
  int64_t asked = call.Number("weekNo"), gain = call.Number("score");
  std::map<int64_t, int64_t> gains;  // by number: what each has brought until now
  if (std::istringstream won(call.Text("Won:", longestHeader)); won >> asked) {
    for (int64_t no = 0, points = 0; won >> no >> points;) gains[no] = std::clamp<int64_t>(points, 0, 1e12);
    gain = 0;
  }
  for (const auto& [no, points] : gains) {
    const auto known = database.Query("SELECT MAX(points) FROM gains WHERE player = ? AND no = ?", player, no);
    gain += std::max<int64_t>(points - ToNumber(known[0][0]), 0);
  }
  const int64_t week = asked ? asked : present.number;  // 0: his game doesn't know the weeks yet
  if (week < present.number || present.state == 3) return "-1";
  const auto last = database.Query("SELECT ? - time FROM scores WHERE board = 'rift' AND week = ? AND player = ?",
                                   clock(), week, player);
  double since = last.empty() ? longestBattle : std::strtod(last[0][0].c_str(), nullptr);
  if (since < 0) since = longestBattle;  // the clock ran ahead then
  if (week != present.number || gain < 0 || double(gain) > mostASecond * std::min(since, longestBattle)) return refused;
  database.Query("DELETE FROM gains WHERE player = ? AND week < ?", player, week);
  for (const auto& [no, points] : gains)
    database.Query("INSERT INTO gains VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE SET points = MAX(points, ?)", player,
                   no, week, points, points);
  return AddScore("rift", int(week), player, gain);
}

// What he has won until now is a part of the total, so that his game can tell that it was counted.
std::string GameServer::riftGetMyRank(const Call& call) {
  if (!call.Text("Won:", longestHeader).empty() && riftUpdateScore(call) == refused) return refused;
  return Find("rift", PresentWeek().number, Player(call)).Text();
}
std::string GameServer::riftGetRankListPage(const Call& call) {
  const int64_t page = std::clamp<int64_t>(call.Number("page"), 0, 1'000'000);
  return fmt::format("1&{}&{}", page,
                     List("rift", PresentWeek().number, Player(call), page * placesOnAPage, placesOnAPage));
}
std::string GameServer::riftGetRankListCount(const Call& call) {
  return "1&" + List("rift", PresentWeek().number, Player(call), 0, call.Number("count"));
}

// ---- the tower ----

std::string GameServer::updateRankScore(const Call& call) {
  const std::string player = Player(call), board = call.Text("rankBoard");
  const int64_t gain = call.Number("score");
  if (board != "infinityTower" || gain < 0) return refused;
  const int64_t won = call.Text("Won:").empty() ? lastFloor_ : std::min<int64_t>(call.Number("Won:"), lastFloor_);
  return AddScore(board, 0, player, std::clamp<int64_t>(won - Find(board, 0, player).score, 0, gain));
}

std::string GameServer::getMyRank(const Call& call) { return Find(call.Text("rankBoard"), 0, Player(call)).Text(); }

std::string GameServer::getRankListPage(const Call& call) {
  const int64_t page = std::clamp<int64_t>(call.Number("page"), 0, 1'000'000);
  return fmt::format("1&{}&{}", page,
                     List(call.Text("rankBoard"), 0, Player(call), page * placesOnAPage, placesOnAPage));
}
std::string GameServer::getRankListCount(const Call& call) {
  return "1&" + List(call.Text("rankBoard"), 0, Player(call), 0, call.Number("count"));
}
