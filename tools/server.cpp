// The game's servers for this computer. Use them to test how several players play together. --help explains the
// options.
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <strings.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <filesystem>

#include "engine/base/encoding.h"
#include "engine/files/assets.h"
#include "engine/files/cipher.h"
#include "engine/files/folders.h"
#include "foundation/runtime/game_settings.h"
#include "tools/server/game_server.h"
#include "tools/server/http_server.h"
#include "tools/server/operator_checks.h"

namespace {
// The delimiter HELP is needed because the text itself contains a parenthesis followed by a
// quotation mark, which would end a plain raw string. Print the text as an argument, not as the
// format, because its braces would count as fields.
constexpr const char* help =
    R"HELP(Type these commands in the folder of the project.

build/server                runs the servers until you end this program. Games on this computer use them if their
                            setting "testMode" is true.
build/server --play COPIES  also starts this number of games, each with its own player
build/server --sql "..."    reads or changes the database, also while the servers run
--folder FOLDER             the folder for all data. Default: ~/.local/share/hearth-and-horde/servers
--port PORT                 uses only this port, instead of 9998 and 9999. Not possible with --play

To send mails:
- This sends a mail with 100 gems to all players:
    build/server --sql "INSERT INTO mails (title, items) VALUES ('Hello', '1 2 100')"
- This sends it to one player. His game shows his ID in the settings, under "Account":
    build/server --sql "INSERT INTO mails (player, title, items)
      VALUES ((SELECT key FROM players WHERE id = '...'), 'Hello', '1 2 100')"
- The numbers are explained at the top of tools/server/game_server.cpp. They can also lock a cheater.
- Games can't show emojis or letters such as é.

To remove a player from the leaderboards, after you have locked him as a cheater:
    build/server --sql "DELETE FROM scores WHERE player = (SELECT key FROM players WHERE id = '...')"
- If he isn't locked, his game sends his floors in the tower again.

To make a backup, also while the servers run:
    mkdir -p ~/backups
    build/server --sql "VACUUM INTO '$HOME/backups/$(date -I)'"
    cp ~/.local/share/hearth-and-horde/servers/settings.json ~/backups
- The second command writes a new file, which is named after the day. Don't copy the database file instead: the copy may
  be damaged. settings.json never changes.
- Also save the folder PACKS (see below), if you have one: build/pack compares new packs with the earlier ones.
- To restore a backup, end the servers and rename their folder. A new computer doesn't have this folder yet. Put both
  files into a new folder with the old name, and name the file with the date "database". Replace the date:
    mv ~/.local/share/hearth-and-horde/servers ~/old-servers-$(date +%s)
    mkdir -p ~/.local/share/hearth-and-horde/servers
    cp ~/backups/settings.json ~/.local/share/hearth-and-horde/servers
    cp ~/backups/2027-01-04 ~/.local/share/hearth-and-horde/servers/database

To run the servers for other computers:
- The servers also read assets/. So copy the whole folder of the project, not only the program.
- If they run as a service of another user, their data is in his home folder. They print its path when they start. Add
  it to each command, or the command uses your own database: build/server --folder FOLDER --sql "..."
- They need a web server on this computer, which accepts https. This example is for nginx. Replace PACKS with the folder
  that you give to build/pack as HOST, for example /srv/packs. Don't use a home folder, because nginx can't read most of
  them.
    server {
      listen 443 ssl;
      ssl_certificate /etc/ssl/diner.crt;
      ssl_certificate_key /etc/ssl/private/diner.key;
      client_max_body_size 7m;
      proxy_ignore_client_abort on;  # also forwards the last request of a game that was just closed
      location / { proxy_pass http://127.0.0.1:9999; }
      location /aos/ { root PACKS; }
    }
- Each game needs these lines in ~/.local/share/hearth-and-horde/settings.json. A new game doesn't have this file yet:
  create it. If it exists, remove "testMode", and keep the other lines: they can be the player's account and the key of
  his backups.
    {
      "address": "https://diner.example", "addressData": "https://diner.example",
      "serverAddress": "https://diner.example", "serverAddressRank": "https://diner.example",
      "bundleInfoURL": "https://diner.example", "encryptKey": "...", "saveServerKey": "..."
    }
  Copy the values of encryptKey and saveServerKey from settings.json in the servers' folder. Don't copy its
  gamesServiceAccount: all players would share one save.
- If the certificate is from your own authority, install the authority on the players' computers, too.
- While --sql changes something, players get no response. So split large changes into small steps.
- The servers accept a hundred new players a minute. They report here if they refuse players or respond too late.
- The database can't become larger than 20 GB.
)HELP";

// Creates the settings with the keys that the servers and all games share, if they don't exist yet. Returns their path.
std::string GetOrAddSettings(const std::string& folder) {
  // Existing values are kept, because the games have copies of them: a new key here would no
  // longer match theirs. Run calls this before StartGame, which copies the file.
  const std::string path = folder + "/settings.json";
  Settings settings;
  settings.Open(path);
  using namespace GameSettings;
  for (const auto* secret : {&encryptKey, &saveServerKey, &gamesServiceAccount, &warehouseKey})
    if (!settings.Has(secret->name))
      settings.AddMissingSetting(secret->name, ToBase64(GenerateRandomBytes(24)));  // 32 characters
  return path;
}

// Starts one game as a child process and returns its process ID, or -1 if fork fails. The child
// never returns from here: it either becomes the game or exits. The same number leads to the same
// folder each time, so copy 1 finds its earlier data again.
pid_t StartGame(const std::string& folder, int number) {
  const std::string dataFolder = fmt::format("{}/copy{}", folder, number);
  const std::string settingsFile = dataFolder + "/hearth-and-horde/settings.json";
  MakeFolder(dataFolder + "/hearth-and-horde");
  // Only the first start writes the settings. Later starts must keep the file, because the game
  // may have stored its own values there.
  if (!std::filesystem::exists(settingsFile)) {
    std::string text = ReadFile(folder + "/settings.json").value_or("{}");
    // Goes directly behind the opening brace. The comma at the end is right because the keys from
    // GetOrAddSettings follow.
    text.insert(text.find('{') + 1, "\n  \"testMode\": true,");
    WriteFile(settingsFile, text);
  }
  // The game is expected beside this program, whatever the current folder is. The link
  // /proc/self/exe is specific to Linux.
  const std::string game = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "hearth";
  const pid_t process = fork();
  if (process != 0) return process;
  // Runs only in the child, so the servers' own environment stays as it is. The two variables give
  // each copy its own data and cache, which is what makes it a separate player.
  setenv("XDG_DATA_HOME", dataFolder.c_str(), 1);
  setenv("XDG_CACHE_HOME", (dataFolder + "/cache").c_str(), 1);
  // Returns only if the game could not be started, so the lines below need no condition.
  execl(game.c_str(), game.c_str(), nullptr);
  fmt::print(stderr, "{} can't be started: {}\n", game, std::strerror(errno));
  // Unlike exit, this doesn't run the exit handlers or flush the output buffers that the child
  // inherited from the servers.
  _exit(1);
}

// Returns the exit code, so that callers can report a problem and end with one statement.
int Fail(std::string_view reason) {
  fmt::print(stderr, "{}\n", reason);
  return 1;
}

int FailToOpenPort(const HttpServer& httpServer) {
  return Fail(httpServer.Error() == EADDRINUSE
                  ? "The port is used by another program. Are the servers running already?"
                  : fmt::format("The port can't be opened: {}", std::strerror(httpServer.Error())));
}

void RunSql(Database& database, const std::string& folder, const std::string& sql) {
  AddOperatorChecks(database);
  // The counter covers the whole connection, so only the difference belongs to this command.
  const int changesBefore = database.TotalChanges();
  const std::vector<Database::Row> rows = database.Run(sql);
  for (const Database::Row& row : rows) fmt::print("{}\n", fmt::join(row, "\t"));
  // A backup prints nothing, because cron sends a mail about each output.
  const bool isBackup = strncasecmp(sql.c_str(), "VACUUM", 6) == 0;
  // This isn't written to the standard output, because scripts read the rows there.
  if (rows.empty() && !isBackup)
    fmt::print(stderr, "Done in {}. Changed rows: {}\n", folder, database.TotalChanges() - changesBefore);
}

// Reads the options, then either runs one SQL command and returns, or opens the ports, starts the
// games and waits. The return value is the exit code of the program. Cheap checks come first, so
// that a wrong option changes nothing on the disk.
int Run(int count, char** arguments) {
  // Must come before the first file is made. New files get at most the mode 600 and new folders
  // 700. Started games inherit this.
  umask(077);  // all files that this program writes may contain keys, also backups
  std::string folder, sql;
  // A port of -1 means that none was given. Then both standard ports are opened.
  int gameCount = 0, port = -1;
  // Options come in pairs of a name and a value, so the loop advances by two. Without arguments it
  // doesn't run at all, and the servers start with the defaults.
  for (int i = 1; i < count; i += 2) {
    const std::string option = arguments[i];
    const char* value = i + 1 < count ? arguments[i + 1] : "";
    // An option without a value ends here, also --help, which is the only one that counts as a
    // success: the comparison gives exit code 0 for it and 1 for the others. An empty value, as in
    // --sql "", is treated the same way.
    if (!*value) return fmt::print("{}", help), option != "--help";
    // The path is made absolute because StartGame passes it on in XDG_DATA_HOME, where relative
    // paths are not valid. For --port, the number is converted back to text and compared, so "80x"
    // is refused: it is read as 80, which differs.
    if (option == "--folder")
      folder = std::filesystem::absolute(value);
    else if (option == "--sql")
      sql = value;
    else if (option == "--port" && std::to_string(std::atoi(value)) == value && std::atoi(value) <= 65535)
      port = std::atoi(value);
    // Each game needs memory and processor time.
    else if (option == "--play" && std::atoi(value) > 0 && std::atoi(value) <= 20)
      gameCount = std::atoi(value);
    else
      return Fail(help);
  }
  if (gameCount > 0 && port >= 0)
    return Fail("--play can't be combined with --port: the games find the servers only at the ports 9998 and 9999.");
  if (folder.empty()) folder = GetDataFolder() + "/servers";
  // Must come before MakeFolder and GameServer. Otherwise a mistyped folder would be created, and
  // the command would not be told that it has the wrong place.
  if (!sql.empty() && !std::filesystem::exists(folder + "/database"))
    return Fail(fmt::format("There is no database in {}. Name the servers' folder with --folder.", folder));
  // MakeFolder returns the reason of a failure, or an empty text if all went well.
  if (const std::string error = MakeFolder(folder); !error.empty()) return Fail(folder + ": " + error);

  GameServer server(folder + "/database");
  // Returns before a port is opened, so the command doesn't compete with running servers for their
  // ports.
  if (!sql.empty()) return RunSql(server.database, folder, sql), 0;
  Settings settings;
  settings.Open(GetOrAddSettings(folder));
  // Set before the HTTP servers exist, so that no request can arrive without the key.
  server.warehouseKey = settings.Value(GameSettings::warehouseKey);
  // No floors means that the table wasn't read, so the program ends here instead of serving
  // players without it.
  if (server.GetFloorCount() == 0)
    return Fail(fmt::format("The servers can't read {}. Copy the whole folder of the project, not only the program.",
                            AssetPath("tables/Table_Dungeon.json")));
  // Declared after `server`, to which it is connected, so it is destroyed first on each way out of
  // the function.
  const HttpServer httpServer(server, port < 0 ? 9999 : port);
  if (!httpServer.IsOpen()) return FailToOpenPort(httpServer);
  // Both ports lead to the same GameServer, so players on either one share its data. With --port,
  // the pointer stays empty and the check below is skipped.
  const auto secondHttpServer = port < 0 ? std::make_unique<HttpServer>(server, 9998) : nullptr;
  if (secondHttpServer && !secondHttpServer->IsOpen()) return FailToOpenPort(*secondHttpServer);
  fmt::print("{}\nThe data is in {}\n", httpServer.Address(), folder);
  // If the output goes to a file or a pipe, it is buffered, and the address would not appear while
  // the program waits below.
  std::fflush(stdout);

  // The games start only after the ports are open, so that they find the servers at once.
  for (int i = 1; i <= gameCount; ++i) StartGame(folder, i);
  // Without games, the program sleeps until a signal ends it. With games, the loop below collects
  // each one that ends. When no child is left, wait returns -1, and the servers end together with
  // the last game.
  if (gameCount == 0) pause();
  while (wait(nullptr) > 0) continue;
  return 0;
}
}  // namespace

// Exceptions from the database, the file system or other calls in Run end up here, so the user
// sees the reason and scripts get exit code 1.
int main(int count, char** arguments) {
  try {
    return Run(count, arguments);
  } catch (const std::exception& error) {
    return Fail(error.what());
  }
}
