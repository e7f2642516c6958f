// The game's servers on this computer, for trying out what two players do together. Run it with --help to learn how.
#include <fcntl.h>
#include <fmt/format.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <exception>
#include <filesystem>

#include "engine/base/encoding.h"
#include "engine/files/cipher.h"
#include "engine/files/folders.h"
#include "foundation/runtime/game_settings.h"
#include "tools/server/door.h"
#include "tools/server/game_server.h"

namespace {
constexpr const char* help =
    R"HELP(server                 answers games on this computer whose setting "testMode" is true, until it is ended
server --play COPIES   does so, and starts copies of the game, each with a player of its own
server --sql "..."     reads or changes what the server knows, also while it runs; a mail with 100 gems to everybody:
                         server --sql "INSERT INTO mails (title, items) VALUES ('Hello', '1 2 100')"
                       one player is (SELECT key FROM players WHERE id = '...'), with the ID that his game shows
--folder FOLDER        where it keeps everything, instead of "servers" beside the player's own data
--port PORT            answers all questions there, instead of at 9998 and 9999

To keep it running for others:
- Other computers need a web server here that speaks https, and passes questions of up to 7 MB on to it.
- A copy of its folder may be damaged. A backup is settings.json, which stays the same, and the new file that this
  writes:
    server --sql "VACUUM INTO '/backups/2027-01-04'"
  To bring it back, end the server, and put both into a new folder, this file as "database".
- While --sql changes something, nobody is answered: change much in small steps.
- A hundred new players a minute are let in. The others, and all who wait in vain, are reported here.
- The database takes 20 GB at most.
)HELP";

// Secrets that the servers and all copies share. They are made once.
std::string MakeSettings(const std::string& folder) {
  const std::string path = folder + "/settings.json";
  Settings settings;
  settings.Open(path);
  using namespace GameSettings;
  for (const auto* secret : {&encryptKey, &saveServerKey, &gamesServiceAccount, &warehouseKey})
    if (!settings.Has(secret->name)) settings.Add(secret->name, ToBase64(RandomBytes(24)));  // 32 letters
  return path;
}

pid_t StartCopy(const std::string& folder, int number) {
  const std::string home = fmt::format("{}/copy{}", folder, number);
  const std::string own = home + "/hearth-and-horde/settings.json";
  MakeFolder(home + "/hearth-and-horde");
  if (!std::filesystem::exists(own)) {
    std::string text = ReadFile(folder + "/settings.json").value_or("{}");
    text.insert(text.find('{') + 1, "\n  \"testMode\": true,");
    WriteFile(own, text);
  }
  const std::string game = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "hearth";
  const pid_t copy = fork();
  if (copy != 0) return copy;
  setenv("XDG_DATA_HOME", home.c_str(), 1);
  setenv("XDG_CACHE_HOME", (home + "/cache").c_str(), 1);
  execl(game.c_str(), game.c_str(), nullptr);
  fmt::print(stderr, "{} can't be started: {}\n", game, std::strerror(errno));
  _exit(1);
}

int Fail(std::string_view reason) {
  fmt::print(stderr, "{}\n", reason);
  return 1;
}

int Run(int count, char** arguments) {
  umask(077);  // whatever it writes holds keys, also a backup
  std::string folder, sql;
  int copies = 0, port = -1;
  for (int i = 1; i < count; i += 2) {
    const std::string option = arguments[i];
    const char* value = i + 1 < count ? arguments[i + 1] : "";
    if (!*value) return fmt::print("{}", help), option != "--help";
    if (option == "--folder")
      folder = std::filesystem::absolute(value);
    else if (option == "--sql")
      sql = value;
    else if (option == "--port")
      port = std::atoi(value);
    else if (option == "--play" && std::atoi(value) > 0 && std::atoi(value) <= 20)  // this computer has to bear them
      copies = std::atoi(value);
    else
      return Fail(help);
  }
  if (folder.empty()) folder = DataFolder("servers");
  if (const std::string error = MakeFolder(folder); !error.empty()) return Fail(folder + ": " + error);

  GameServer server(folder + "/database");
  if (!sql.empty()) {
    for (const Database::Row& row : server.database.Run(sql)) fmt::print("{}\n", fmt::join(row, "\t"));
    return 0;
  }
  Settings settings;
  settings.Open(MakeSettings(folder));
  server.warehouseKey = settings.Value(GameSettings::warehouseKey);
  const HttpServer door(server, port < 0 ? 9999 : port);
  if (!door.IsOpen()) return Fail("The port is taken. Do the servers run already?");
  const auto second = port < 0 ? std::make_unique<HttpServer>(server, 9998) : nullptr;
  if (second && !second->IsOpen()) return Fail("Port 9998 is taken.");
  fmt::print("{}\n", door.Address());
  std::fflush(stdout);

  for (int i = 1; i <= copies; ++i) StartCopy(folder, i);
  if (copies == 0) pause();
  while (wait(nullptr) > 0) continue;
  return 0;
}
}  // namespace

int main(int count, char** arguments) {
  try {
    return Run(count, arguments);
  } catch (const std::exception& error) {
    return Fail(error.what());
  }
}
