#include "tools/server/game_server.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <limits>
#include <sstream>
#include <stdexcept>

#include "engine/base/data.h"
#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/files/cipher.h"
#include "net/player_id.h"
#include "net/rift_limits.h"

namespace {
// The tables that the owner of the server may want to change. Players are found by the ID that their game shows:
//   (SELECT key FROM players WHERE id = '...')
//   mails     player: the key of one player, or empty for a mail to all players. items: "1 2 100, 2 10001 3" means 100
//             gems and three cards of a hero. Each item has three numbers: its type, its id, and the amount.
//               type  id
//               1     a currency, from src/foundation/ids/currency_type.h. For stones of the rift, write the level
//                     instead of the amount: "1 502 3" is one stone of level 3
//               2     a hero, from src/foundation/ids/character_type.h
//               3     a relic: its "ID" in assets/tables/Table_Relic.json
//               4     a product, from the list at the top of src/tables/shop.h
//               5     a rank in the rift: see MailItemType in src/foundation/values/mail_records.h
//             If gift is 1 and there is one item, the player gets it directly, without a mail. If this item is
//             "4 -1 1", it locks him as a cheater, and "4 -1 0" lifts the lock. For these two, fill in the column
//             player. until: when the mail ends, such as unixepoch('2027-01-31'). 0 withdraws the mail.
//             The server sends a player's latest lock or pardon at each start of his game, even after the time in the
//             column until, because he could load a save from before the lock. So don't delete the row of this mail. To
//             free a locked player, send "4 -1 0". If you only withdraw the lock, it stays in his save.
//   orders    commands to remove an item from a player
//   switches  the feature flags. BigQLog: the percentage of analytics events that are sent. SaveData and SaveDataAuto:
//             whether saves are uploaded (1 or 0). Without uploads, mails and orders are never confirmed, because the
//             player could load an older save. UseFacebookLogin and UseGoogleLogin2: whether players can sign in with
//             these accounts (1 or 0), if their device supports them.
//   versions  needUpdate: 1 if players must update this version of the game, 2 if they may. It only works in
//             games that an app store has installed.
//   players   switchTo: the key of another player, whose save is offered to this player
//
// A column with the key or the ID of a player must have the name "player" or "UserKey". Only then are its rows deleted
// together with the player.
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

// These triggers refuse items and times that can't be read. Otherwise, players would claim a mistyped mail without its
// reward, or never see it. The triggers are temporary, because other programs that open the database don't have the
// functions that they call.
constexpr const char* triggers = R"(
CREATE TEMP TRIGGER newMail BEFORE INSERT ON mails BEGIN SELECT CheckItems(NEW.items), CheckEndTime(NEW.until); END;
CREATE TEMP TRIGGER changedItems BEFORE UPDATE OF items ON mails BEGIN SELECT CheckItems(NEW.items); END;
CREATE TEMP TRIGGER changedEndTime BEFORE UPDATE OF until ON mails BEGIN SELECT CheckEndTime(NEW.until); END;
CREATE TEMP TRIGGER newOrder BEFORE INSERT ON orders
  BEGIN SELECT CheckOrder(NEW.itemType || ' ' || NEW.itemNo || ' ' || NEW.amount); END;
CREATE TEMP TRIGGER changedOrder BEFORE UPDATE OF itemType, itemNo, amount ON orders
  BEGIN SELECT CheckOrder(NEW.itemType || ' ' || NEW.itemNo || ' ' || NEW.amount); END;
)";

// Columns that were added later, so older databases lack them.
//   players   id: the player's public ID. heir: the key that the same person uses now instead of this one.
//             supportTurn: the sequence number of the save that was sent to the support team
//   both      turn: the latest sequence number that was sent in a response; changed: that of the latest change
constexpr std::pair<const char*, const char*> addedColumns[] = {{"players", "id TEXT NOT NULL DEFAULT ''"},
                                                                {"players", "heir TEXT NOT NULL DEFAULT ''"},
                                                                {"players", "turn INTEGER NOT NULL DEFAULT 0"},
                                                                {"players", "changed INTEGER NOT NULL DEFAULT 0"},
                                                                {"players", "supportTurn INTEGER NOT NULL DEFAULT 0"},
                                                                {"accounts", "turn INTEGER NOT NULL DEFAULT 0"},
                                                                {"accounts", "changed INTEGER NOT NULL DEFAULT 0"}};

// The tables of analytics events, with their columns in the order in which they are inserted.
const std::string totalColumns =
    "Lv, UseEnergy, UseCrystal, UseGem, UseGold, GetEnergy, GetCrystal, GetGem, GetGold, UseCrystalTicket, "
    "GetCrystalTicket, Platform, Country, Version, InstallVersion, InstallTime, Playday, BuyInApp, ShowRV, ABType";
const std::map<std::string, std::string> analyticsTables = {
    {"Log_GameEvent",
     "UserKey, EventName, Param01, Param02, Param03, Param04, Param05, Param06, Platform, Version, Playday, Country, "
     "InstallVersion, InstallTime, BuyInApp, ABType"},
    {"Log_LevelInfo", "UserKey, " + totalColumns},
    {"Log_StageInfo", "UserKey, StageNo, StageType, State, " + totalColumns},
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

constexpr const char *accepted = "1", *refused = "0";
// The number of the mail that last locked a player as a cheater, or lifted his lock.
constexpr const char* latestLockOrPardon =
    "(SELECT MAX(id) FROM mails WHERE player = ? AND gift = 1 AND until > 0 AND "
    "REPLACE(items, ' ', '') IN ('4-11', '4-10'))";
constexpr size_t maxProfileBytes = 4'000, maxLogBytes = 2'000, maxHeaderBytes = 8'000, maxItems = 20;
constexpr int ranksPerPage = 50, maxLogs = 100'000;
constexpr double weekLength = 7 * 86400;

// These requests don't wait until their changes are on the disk, because the game repeats them at its next start.
constexpr std::string_view fastRequests[] = {"getGameEnv", "connectPlatformUser", "updateuserinfo", "sendLog",
                                             "insertRow"};

int64_t ToNumber(std::string_view text) {
  int64_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size() ? number : 0;
}

// Replaces the separator of fields in a text by a similar character.
std::string EscapeField(std::string text) {
  for (size_t position = 0; (position = text.find('&', position)) != std::string::npos;)
    text.replace(position, 1, "＆");
  return text;
}

bool HasKeyFormat(const std::string& key) {
  return key.size() == 22 &&
         std::ranges::all_of(key, [](unsigned char character) { return std::isalnum(character) || character == '_'; });
}

// Converts "1 2 100, 2 10001 3" to texts with three fields for each item. Returns null if an item can't be read, or if
// there are too many.
std::optional<std::vector<std::string>> ParseItems(const std::string& text) {
  std::vector<std::string> items;
  std::istringstream list(text);
  for (std::string item; std::getline(list, item, ',');) {
    std::istringstream numbers(item);
    int type = 0, no = 0, amount = 0;
    const bool isReadable = numbers >> type >> no >> amount && (numbers >> std::ws).eof();
    if (!isReadable || items.size() == maxItems) return std::nullopt;
    items.push_back(fmt::format("{}&{}&{}", type, no, amount));
  }
  return items;
}

void CheckItems(const std::string& text) {
  if (ParseItems(text)) return;
  throw std::runtime_error(fmt::format(
      "The items \"{}\" can't be read. Write three whole numbers for each item: its type, its id, the amount. "
      "For example, \"1 2 100, 2 10001 3\" means 100 gems and three cards of a hero. A mail has at most {} items, and "
      "no number may be above {}.",
      text, maxItems, std::numeric_limits<int>::max()));
}

void CheckOrder(const std::string& item) {
  CheckItems(item);
  if (ParseItems(item)->size() != 1)
    throw std::runtime_error(
        fmt::format("An order removes exactly one item, not \"{}\". Write one order for each item.", item));
}

void CheckEndTime(const std::string& text) {
  // Smaller numbers are mistyped dates: without quotes, 2027-01-31 is 1995. The game can't read times after the year
  // 9999.
  constexpr double minSeconds = 1e9, maxSeconds = 253'402'300'799;
  double seconds = -1;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), seconds);
  const bool isNumber = error == std::errc() && end == text.data() + text.size();
  if (isNumber && (seconds == 0 || (seconds >= minSeconds && seconds <= maxSeconds))) return;
  throw std::runtime_error(fmt::format("A mail can't end at \"{}\". Write the time as unixepoch('2027-01-31').", text));
}

// The number of entries, followed by the entries.
std::string JoinWithCount(const std::vector<std::string>& entries) {
  std::string text = std::to_string(entries.size());
  for (const std::string& entry : entries) text += "&" + entry;
  return text;
}
}  // namespace

#define FUNCTION(name) {#name, &GameServer::name},
const std::map<std::string, GameServer::Function> GameServer::functions = {SERVER_ENDPOINTS(FUNCTION)};
#undef FUNCTION

double GameServer::SystemTime() {
  using namespace std::chrono;
  return duration<double>(system_clock::now().time_since_epoch()).count();
}

GameServer::GameServer(const std::string& path, std::function<double()> clock)
    : clock(std::move(clock)), database(path) {
  database.Run("PRAGMA max_page_count = 5000000");  // 20 GB, so that requests can't fill the whole disk
  database.Run(tables);
  for (const auto& [table, columns] : analyticsTables) {
    database.Run(fmt::format("CREATE TABLE IF NOT EXISTS {} ({})", table, columns));
    database.Run(fmt::format("CREATE INDEX IF NOT EXISTS {0}Of ON {0} (UserKey)", table));
  }
  UpdateTables();
  database.AddCheck("CheckItems", CheckItems);
  database.AddCheck("CheckOrder", CheckOrder);
  database.AddCheck("CheckEndTime", CheckEndTime);
  database.Run(triggers);
  for (const auto& mail : database.Query("SELECT id, items FROM mails WHERE until > ?", this->clock()))
    if (!ParseItems(mail[1]))  // written by an older server or another program, without the triggers
      LogError("Players don't get mail {}, because its items \"{}\" can't be read", mail[0], mail[1]);
}

void GameServer::UpdateTables() {
  Transaction transaction(database);
  for (const auto& [table, column] : addedColumns) {
    const std::string name = column;
    if (database.Query("SELECT 1 FROM pragma_table_info(?) WHERE name = ?", table, name.substr(0, name.find(' ')))
            .empty())
      database.Run(fmt::format("ALTER TABLE {} ADD COLUMN {}", table, column));
  }
  database.Run(
      "CREATE INDEX IF NOT EXISTS called ON players (id);"
      "CREATE INDEX IF NOT EXISTS givenUp ON players (heir) WHERE heir <> ''");
  for (const auto& player : database.Run("SELECT key FROM players WHERE id = ''")) {
    const std::string id = GetPublicPlayerId(player[0]);
    database.Query("UPDATE players SET id = ? WHERE key = ?", id, player[0]);
    database.Query("UPDATE logs SET player = ? WHERE player = ?", id, player[0]);
    for (const auto& [table, columns] : analyticsTables)
      database.Query(fmt::format("UPDATE {} SET UserKey = ? WHERE UserKey = ?", table), id, player[0]);
  }
  // Older versions of the server stored levels as texts, which are sorted wrongly: 100 before 25.
  if (database.Run("PRAGMA user_version")[0][0] == "0") {
    for (const auto& [table, columns] : analyticsTables)
      if (columns.find(" Lv,") != std::string::npos)
        database.Run(fmt::format("UPDATE {} SET Lv = CAST(Lv AS INTEGER)", table));
    database.Run("PRAGMA user_version = 1");
  }
  // Games remember the numbers of the mails and commands that they have received. So no number may be used twice, even
  // if a backup was restored or the database was deleted: new numbers start at the seconds since the beginning of 2026.
  constexpr int64_t start2026 = 1'767'225'600;
  for (const char* table : {"mails", "orders"}) {
    database.Query("INSERT INTO sqlite_sequence SELECT ?, 0 WHERE ? NOT IN (SELECT name FROM sqlite_sequence)", table,
                   table);
    database.Query("UPDATE sqlite_sequence SET seq = MAX(seq, ?) WHERE name = ?", int64_t(clock()) - start2026, table);
  }
  transaction.Commit();
}

std::optional<std::string> GameServer::HandleRequest(const std::string& name, const Form& form,
                                                     const std::string& file) {
  const auto found = functions.find(name);
  if (found == functions.end()) return std::nullopt;
  const std::lock_guard lock(mutex_);
  try {
    Transaction transaction(database, std::ranges::find(fastRequests, name) == std::end(fastRequests));
    std::string response = (this->*found->second)({form, file});
    transaction.Commit();
    return response;
  } catch (const std::exception& error) {
    LogError("{}: {}", name, error.what());
    return std::nullopt;
  }
}

// ---- the fields of a request ----

std::string GameServer::Request::Text(const char* field, size_t maxLength) const {
  const auto found = form.find(field);
  return found != form.end() && found->second.size() <= maxLength ? found->second : "";
}
std::string GameServer::Request::Decoded(const char* field, size_t maxLength) const {
  const std::string text = FromBase64(Text(field, maxLength * 2)).value_or("");
  return text.size() <= maxLength ? text : "";
}
int64_t GameServer::Request::Number(const char* field) const { return ToNumber(Text(field)); }
bool GameServer::Request::IsOlderThan(const std::string& changed) const {
  return !Text("Turn:").empty() && Number("Turn:") < ToNumber(changed);  // some games don't send it
}

std::string GameServer::GetOrAddPlayer(const Request& request, const char* field) {
  return GetOrAddPlayer(request.Decoded(field));
}

// The server refuses deleted players, because another device of theirs may not know it yet. Only the hash of a deleted
// key is stored.
bool GameServer::IsDeleted(const std::string& key) {
  return !database.Query("SELECT 1 FROM deleted WHERE player = ?", GetSha256Hex(key)).empty();
}
bool GameServer::IsKey(const std::string& key) { return HasKeyFormat(key) && !IsDeleted(key); }

std::string GameServer::GetOrAddPlayer(const std::string& key) {
  if (!IsKey(key)) throw std::runtime_error("The key of the player is not valid");
  if (!database.Query("SELECT 1 FROM players WHERE key = ?", key).empty()) return key;
  const int64_t now = int64_t(clock());  // excludes players that were added while the clock was wrong and ahead
  const auto newPlayers = database.Query("SELECT COUNT(*) FROM players WHERE came > ? AND came <= ?", now - 60, now);
  if (ToNumber(newPlayers[0][0]) >= maxNewPlayersPerMinute) throw std::runtime_error("There are too many new players");
  database.Query("INSERT INTO players (key, id, came) VALUES (?, ?, ?)", key, GetPublicPlayerId(key), now);
  return key;
}

// ---- start check, mails and commands ----

std::string GameServer::initGameCheck(const Request& request) {
  if (IsDeleted(request.Decoded("userID"))) return "410";  // the HTTP status code "Gone"
  const std::string player = GetOrAddPlayer(request);
  const int64_t now = int64_t(clock());
  const auto update = database.Query("SELECT needUpdate FROM versions WHERE version = ?", request.Text("version"));
  std::vector<std::string> featureFlags, mails, commands, directRewards;
  for (const auto& row : database.Run("SELECT name, value FROM switches"))
    featureFlags.push_back(EscapeField(row[0]) + "&" + row[1]);
  // The player's latest lock or pardon is always sent. Earlier ones are not, because an old lock could lock a pardoned
  // player again.
  for (const auto& row :
       database.Query(fmt::format("SELECT id, player <> '', title, text, until * 1000, items, gift FROM mails "
                                  "WHERE (player IN ('', ?) AND until > ? AND NOT EXISTS "
                                  "(SELECT 1 FROM taken WHERE player = ? AND mail = id)) OR id = {} ORDER BY id",
                                  latestLockOrPardon),
                      player, now, player, player)) {
    const auto items = ParseItems(row[5]);  // if it is null, players get this mail when its items are corrected
    if (!items) continue;
    if (row[6] != "1" || items->size() > 1)  // direct rewards have only one item
      mails.push_back(fmt::format("{}&{}&{}&{}&{}&{}", row[1], row[0], EscapeField(row[2]), EscapeField(row[3]), row[4],
                                  JoinWithCount(*items)));
    else if (!items->empty())
      directRewards.push_back(row[0] + "&" + items->front());
  }
  for (const auto& row : database.Query(
           "SELECT id, itemType, itemNo, amount FROM orders WHERE player = ? AND done = '' ORDER BY id", player))
    commands.push_back(fmt::format("{}", fmt::join(row, "&")));
  const std::string other = database.Query("SELECT switchTo FROM players WHERE key = ?", player)[0][0];
  return fmt::format("1&{}&&{}&{}&{}&{}&{}&{}", update.empty() ? "0" : update[0][0], now * 1000,
                     JoinWithCount(featureFlags), JoinWithCount(mails), JoinWithCount(commands),
                     other.empty() ? "0" : "1&" + EscapeField(other), JoinWithCount(directRewards));
}

std::string GameServer::recvCompleteReward(const Request& request) {
  const std::string player = GetOrAddPlayer(request);
  const int64_t mail = request.Number("rewardIndex");
  if (database.Query("SELECT 1 FROM mails WHERE id = ? AND player IN ('', ?)", mail, player).empty()) return refused;
  database.Query("INSERT OR IGNORE INTO taken VALUES (?, ?)", player, mail);
  return accepted;
}

std::string GameServer::recvCompleteRemove(const Request& request) {
  const std::string player = GetOrAddPlayer(request);
  const std::string result = request.Text("removeInfo");
  database.Query("UPDATE orders SET done = ? WHERE id = ? AND player = ?", result.empty() ? "-" : result,
                 request.Number("Idx"), player);
  return database.Changes() ? accepted : refused;
}

// ---- devices and accounts ----

std::string GameServer::getGameEnv(const Request& request) {
  if (IsDeleted(request.Decoded("userID"))) return refused;
  const auto row =
      database.Query("UPDATE players SET turn = turn + 1 WHERE key = ? RETURNING platform, version, device, turn",
                     GetOrAddPlayer(request))[0];
  return fmt::format("{}&{}&{}&{}&{}", row[2].empty() ? refused : accepted, EscapeField(row[0]), EscapeField(row[1]),
                     EscapeField(row[2]), row[3]);
}

std::string GameServer::updateGameEnv(const Request& request) {
  const std::string player = GetOrAddPlayer(request), device = request.Text("saveinfo");
  if (request.IsOlderThan(database.Query("SELECT changed FROM players WHERE key = ?", player)[0][0])) return refused;
  // A device has only one player. If it had another one before, that player was given up for this one.
  if (!device.empty())
    database.Query("UPDATE players SET heir = ? WHERE device = ? AND key <> ?", player, device, player);
  database.Query(
      "UPDATE players SET platform = ?, version = ?, device = ?, heir = '', changed = MAX(changed, MIN(?, turn)) WHERE "
      "key = ?",
      request.Text("platform"), request.Text("version"), device, request.Number("Turn:"), player);
  return accepted;
}

// An account belongs to the first player who sends its id. Other players who send this id receive the owner's key. This
// is safe, because only the owner's devices know the id. After the owner has sent the id again, older requests to move
// the account are refused.
std::string GameServer::connectPlatformUser(const Request& request) {
  const std::string player = GetOrAddPlayer(request), id = request.Text("platformUserID", 200),
                    type = request.Text("platformType");
  if (id.empty() || type.empty()) return refused;
  database.Query("INSERT OR IGNORE INTO accounts (type, id, player) VALUES (?, ?, ?)", type, id, player);
  const auto row = database.Query(
      "UPDATE accounts SET turn = turn + 1, changed = CASE player WHEN ? THEN turn + 1 ELSE changed END "
      "WHERE type = ? AND id = ? RETURNING player, turn",
      player, type, id)[0];
  return fmt::format("1&{}&{}&{}&{}", row[0] == player ? 1 : 2, EscapeField(type), row[0], row[1]);
}

std::string GameServer::updatePlatformUserInfo(const Request& request) {
  const std::string id = request.Text("platformUserID", 200), type = request.Text("platformType");
  if (id.empty() || type.empty()) return refused;
  const std::string player = GetOrAddPlayer(request, "userIDNew");
  const auto previous = database.Query("SELECT player, changed FROM accounts WHERE type = ? AND id = ?", type, id);
  if (!previous.empty() && request.IsOlderThan(previous[0][1])) return refused;
  database.Query(
      "INSERT INTO accounts (type, id, player) VALUES (?, ?, ?) "
      "ON CONFLICT DO UPDATE SET player = excluded.player, changed = MAX(changed, MIN(?, turn))",
      type, id, player, request.Number("Turn:"));
  if (!previous.empty()) database.Query("UPDATE players SET heir = ? WHERE key = ?", player, previous[0][0]);
  database.Query("UPDATE players SET heir = '' WHERE key = ?", player);
  return accepted;
}

std::string GameServer::updatePlatformUserInfo2(const Request& request) {
  database.Query("UPDATE accounts SET email = ? WHERE id = ?", request.Decoded("email"),
                 request.Text("platformUserID", 200));
  return database.Changes() ? accepted : refused;
}

// Deletes everything about the player, except the hash of his key. Also deletes older players of the same person that
// this player has replaced, unless an account still belongs to them.
std::string GameServer::deletePlatformUserID(const Request& request) {
  const std::string player = request.Decoded("userID"), id = GetPublicPlayerId(player);
  if (!HasKeyFormat(player)) return refused;
  const auto changed = database.Query("SELECT changed FROM players WHERE key = ?", player);
  if (!changed.empty() && request.IsOlderThan(changed[0][0])) return refused;
  database.Query("INSERT OR IGNORE INTO deleted SELECT ? FROM players WHERE key = ?", GetSha256Hex(player), player);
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
  return accepted;
}

std::string GameServer::recoverComplete(const Request& request) {
  database.Query("UPDATE players SET switchTo = '' WHERE key = ?", GetOrAddPlayer(request));
  return accepted;
}

// ---- saves ----

std::string GameServer::saveUserData(const Request& request) {
  const std::string player = GetOrAddPlayer(request, "userKey");
  const bool isComplete =
      int64_t(request.file.size()) == request.Number("fileLength") && Crc16(request.file) == request.Number("crc");
  if (!isComplete || request.file.empty() || request.file.size() > maxSaveBytes) return refused;
  // A save for the support team is stored separately, because the player's other devices must not load it. So the two
  // kinds of saves also have separate sequence numbers.
  const bool isForSupport = request.Number("saveOption") == 1;
  const char *column = isForSupport ? "supportSave" : "save", *changed = isForSupport ? "supportTurn" : "changed";
  const auto lastChange = database.Query(fmt::format("SELECT {} FROM players WHERE key = ?", changed), player);
  if (request.IsOlderThan(lastChange[0][0])) return refused;
  database.Query(fmt::format("UPDATE players SET {0} = ?, {1} = MAX({1}, MIN(?, turn)) WHERE key = ?", column, changed),
                 request.file, request.Number("Turn:"), player);
  return accepted;
}

std::string GameServer::loadUserData(const Request& request) {
  const auto rows = database.Query("SELECT save FROM players WHERE key = ?", request.Decoded("userKey"));
  return rows.empty() || rows[0][0].empty() ? refused : "1&" + ToBase64(rows[0][0]);
}

// ---- logs and analytics ----

std::string GameServer::sendLog(const Request& request) {
  const std::string text = request.Decoded("data", maxLogBytes), player = request.Decoded("userID");
  if (!IsKey(player)) return refused;
  database.Query("INSERT INTO logs (player, type, text) VALUES (?, ?, ?)", GetPublicPlayerId(player),
                 request.Number("type"),
                 // The text begins with the player's ID, which is stored in a column of its own.
                 text.substr(std::min(text.find('_'), text.size())));
  database.Query("DELETE FROM logs WHERE id <= (SELECT MAX(id) FROM logs) - ?", maxLogs);
  return accepted;
}

std::string GameServer::insertRow(const Request& request) {
  const auto table = analyticsTables.find(request.Text("table"));
  const auto percent = database.Run("SELECT value FROM switches WHERE name = 'BigQLog' AND value > 0");
  if (warehouseKey.empty() || request.Text("credential") != warehouseKey || table == analyticsTables.end() ||
      percent.empty())
    return refused;
  Database::Row values, placeholders;
  for (const auto& column : database.Query("SELECT name FROM pragma_table_info(?)", table->first)) {
    values.push_back(request.Text(column[0].c_str()));
    placeholders.push_back(column[0] == "Lv" ? "CAST(? AS INTEGER)" : "?");
  }
  if (database.Query("SELECT 1 FROM players WHERE id = ?", values[0]).empty()) return refused;
  database.Query(fmt::format("INSERT INTO {} VALUES ({})", table->first, fmt::join(placeholders, ", ")), values);
  return accepted;
}

// ---- leaderboards ----

std::string GameServer::updateuserinfo(const Request& request) {
  const std::string profile = request.Text("userInfo", maxProfileBytes);
  const std::optional<std::string> zipped = FromBase64(profile);
  if (!zipped || !Ungzip(*zipped, maxProfileBytes)) return refused;
  database.Query("UPDATE players SET profile = ? WHERE key = ?", profile, GetOrAddPlayer(request));
  return accepted;
}

std::string GameServer::RankEntry::ToResponse() const { return fmt::format("1&{}&{}", rank, score); }

// If players have the same score, the one who reached it first is ranked higher.
GameServer::RankEntry GameServer::FindRank(const std::string& board, int week, const std::string& player) {
  const auto row = database.Query(
      "SELECT score, (SELECT COUNT(*) FROM scores WHERE board = own.board AND week = own.week AND score > own.score) + "
      "(SELECT COUNT(*) FROM scores WHERE board = own.board AND week = own.week AND score = own.score AND "
      "(time, player) < (own.time, own.player)) "
      "FROM scores AS own WHERE board = ? AND week = ? AND player = ? AND score > 0",
      board, week, player);
  return row.empty() ? RankEntry() : RankEntry{ToNumber(row[0][1]) + 1, ToNumber(row[0][0])};
}

bool GameServer::IsLocked(const std::string& player) {
  return !database
              .Query(fmt::format("SELECT 1 FROM mails WHERE id = {} AND REPLACE(items, ' ', '') = '4-11'",
                                 latestLockOrPardon),
                     player)
              .empty();
}

// Callers must refuse locked players. The operator may have removed them from the leaderboards, and their games send
// all scores again until they receive the lock.
std::string GameServer::AddScore(const std::string& board, int week, const std::string& player, int64_t points) {
  if (points > 0)  // with 0 points, the player keeps his rank among players with the same score
    database.Query(
        "INSERT INTO scores VALUES (?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET "
        "score = score + excluded.score, time = excluded.time",
        board, week, player, points, clock());
  return FindRank(board, week, player).ToResponse();
}

std::string GameServer::MakeRankList(const std::string& board, int week, const std::string& player, int64_t first,
                                     int64_t count) {
  std::vector<std::string> entries;
  // The inner query is also sorted, so that the database only reads the profiles of this page.
  const std::string order = "ORDER BY score DESC, time, player";
  for (const auto& row : database.Query(
           fmt::format("SELECT player, score, profile FROM (SELECT * FROM scores WHERE board = ? AND week = ? AND "
                       "score > 0 {0} LIMIT ? OFFSET ?) JOIN players ON key = player {0}",
                       order),
           board, week, std::clamp<int64_t>(count, 0, ranksPerPage), first))
    entries.push_back(fmt::format("{}&{}&{}&{}", row[0] == player ? player : GetPublicPlayerId(row[0]),
                                  first + int64_t(entries.size()) + 1, row[1], row[2]));
  return JoinWithCount(entries);
}

// ---- the rift ----

// The rift's weeks begin on Monday at 00:00 UTC, and have the same numbers as in games without a server. In the last
// minutes of each week, first its ranks are calculated, and then the next week is awaited.
GameServer::Week GameServer::GetPresentWeek() const {
  constexpr double firstWeekStart = 1'767'571'200, rankingSeconds = 600, pauseSeconds = 300;
  const int number = std::max(0, int((clock() - firstWeekStart) / weekLength)) + 1;
  const double end = firstWeekStart + number * weekLength, remainingSeconds = end - clock();
  if (remainingSeconds > rankingSeconds) return {number, RiftWeekState::Running, end - rankingSeconds};
  if (remainingSeconds > pauseSeconds) return {number, RiftWeekState::Ranking, end - pauseSeconds};
  return {number, RiftWeekState::Pause, end};
}

std::string GameServer::riftGetRankState(const Request& request) {
  const std::string player = GetOrAddPlayer(request);
  const Week week = GetPresentWeek();
  const auto unclaimed = database.Query(
      "SELECT week FROM scores WHERE board = 'rift' AND player = ? AND week < ? AND score > 0 AND NOT EXISTS "
      "(SELECT 1 FROM claims WHERE player = scores.player AND week = scores.week) ORDER BY week DESC LIMIT 1",
      player, week.number);
  const int unclaimedWeek = unclaimed.empty() ? 0 : int(ToNumber(unclaimed[0][0]));
  const RankEntry rankEntry = FindRank("rift", unclaimedWeek, player);
  return fmt::format(
      R"(1&{:.0f}&{{"weekNo":{},"weekState":{},"endTime":{:.1f},"prevWeekNo":{},"prevWeekRank":{},"prevWeekGrade":0,"prevWeekScore":{}}})",
      clock() * 1000, week.number, week.state, week.end, unclaimedWeek, rankEntry.rank, rankEntry.score);
}

std::string GameServer::riftCompleteRankReward(const Request& request) {
  const std::string player = GetOrAddPlayer(request);
  const int week = int(request.Number("weekNo"));
  if (week >= GetPresentWeek().number || FindRank("rift", week, player).rank == 0) return refused;
  database.Query("INSERT OR IGNORE INTO claims VALUES (?, ?)", player, week);
  return database.Changes() ? accepted : refused;
}

std::string GameServer::riftUpdateScore(const Request& request) {
  using namespace RiftLimits;
  const std::string player = GetOrAddPlayer(request);
  if (IsLocked(player)) return refused;
  const Week presentWeek = GetPresentWeek();
  int64_t requestedWeek = request.Number("weekNo"), points = request.Number("score");
  std::map<int64_t, int64_t> battlePoints;  // the points of each battle until now, by its number
  if (std::istringstream won(request.Text("Won:", maxHeaderBytes)); won >> requestedWeek) {
    for (int64_t no = 0, pointsOfBattle = 0; won >> no >> pointsOfBattle;)
      battlePoints[no] = std::clamp<int64_t>(pointsOfBattle, 0, 1e12);
    points = 0;
  }
  for (const auto& [no, pointsOfBattle] : battlePoints) {
    const auto countedPoints = database.Query("SELECT MAX(points) FROM gains WHERE player = ? AND no = ?", player, no);
    points += std::max<int64_t>(pointsOfBattle - ToNumber(countedPoints[0][0]), 0);
  }
  // `requestedWeek` is 0 if the game doesn't know the present week yet.
  const int64_t week = requestedWeek ? requestedWeek : presentWeek.number;
  if (week < presentWeek.number || presentWeek.state == RiftWeekState::Pause) return "-1";
  const auto last = database.Query("SELECT ? - time FROM scores WHERE board = 'rift' AND week = ? AND player = ?",
                                   clock(), week, player);
  double secondsSinceLast = last.empty() ? maxCountedSeconds : std::strtod(last[0][0].c_str(), nullptr);
  if (secondsSinceLast < 0) secondsSinceLast = maxCountedSeconds;  // the clock was ahead at that time
  if (week != presentWeek.number || points < 0 ||
      double(points) > maxPointsPerSecond * std::min<double>(secondsSinceLast, maxCountedSeconds))
    return refused;
  database.Query("DELETE FROM gains WHERE player = ? AND week < ?", player, week);
  for (const auto& [no, pointsOfBattle] : battlePoints)
    database.Query("INSERT INTO gains VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE SET points = MAX(points, ?)", player,
                   no, week, pointsOfBattle, pointsOfBattle);
  return AddScore("rift", int(week), player, points);
}

// First adds all points that the game has won until now. So the game can see from the total that they were counted.
std::string GameServer::riftGetMyRank(const Request& request) {
  if (!request.Text("Won:", maxHeaderBytes).empty() && riftUpdateScore(request) == refused) return refused;
  return FindRank("rift", GetPresentWeek().number, GetOrAddPlayer(request)).ToResponse();
}
std::string GameServer::riftGetRankListPage(const Request& request) {
  const int64_t page = std::clamp<int64_t>(request.Number("page"), 0, 1'000'000);
  return fmt::format(
      "1&{}&{}", page,
      MakeRankList("rift", GetPresentWeek().number, GetOrAddPlayer(request), page * ranksPerPage, ranksPerPage));
}
std::string GameServer::riftGetRankListCount(const Request& request) {
  return "1&" + MakeRankList("rift", GetPresentWeek().number, GetOrAddPlayer(request), 0, request.Number("count"));
}

// ---- the tower ----

int GameServer::GetFloorCount() {
  if (floorCount_ > 0) return floorCount_;
  const auto file = DataFile::Load(AssetPath("tables/Table_Dungeon.json"));
  const DataNode* floors = file && file->Root() ? file->Root()->Find("DungeonData_InfinityTower") : nullptr;
  return floorCount_ = floors ? int(floors->CountChildren()) : 0;
}

std::string GameServer::updateRankScore(const Request& request) {
  const std::string player = GetOrAddPlayer(request), board = request.Text("rankBoard");
  const int64_t floors = request.Number("score");
  if (board != "infinityTower" || floors < 0 || IsLocked(player)) return refused;
  const int64_t clearedFloors =
      request.Text("Won:").empty() ? GetFloorCount() : std::min<int64_t>(request.Number("Won:"), GetFloorCount());
  return AddScore(board, 0, player, std::clamp<int64_t>(clearedFloors - FindRank(board, 0, player).score, 0, floors));
}

std::string GameServer::getMyRank(const Request& request) {
  return FindRank(request.Text("rankBoard"), 0, GetOrAddPlayer(request)).ToResponse();
}

std::string GameServer::getRankListPage(const Request& request) {
  const int64_t page = std::clamp<int64_t>(request.Number("page"), 0, 1'000'000);
  return fmt::format(
      "1&{}&{}", page,
      MakeRankList(request.Text("rankBoard"), 0, GetOrAddPlayer(request), page * ranksPerPage, ranksPerPage));
}
std::string GameServer::getRankListCount(const Request& request) {
  return "1&" + MakeRankList(request.Text("rankBoard"), 0, GetOrAddPlayer(request), 0, request.Number("count"));
}
