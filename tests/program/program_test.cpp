// Starts the built program like a player, but without a display.
#include "flow/program.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <poll.h>
#include <pty.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <ctime>
#include <filesystem>
#include <thread>

#include "playerdata/saving/aes256_cipher.h"

namespace files = std::filesystem;
using namespace std::chrono_literals;

namespace {
// Runs the program in a terminal, from a folder that contains the assets of another program. The destructor ends the
// program.
class RunningProgram {
 public:
  // Uses the save of this test, unless another `home` is given.
  explicit RunningProgram(const std::string& home = GetCachePath()) {
    const std::string programFile = files::absolute("build/hearth"), otherFolder = home + "/elsewhere";
    files::create_directories(otherFolder + "/assets");
    if (home == GetCachePath() && !files::exists(home + "/hearth-and-horde"))
      files::create_symlink(GetDataPath(), home + "/hearth-and-horde");
    process_ = forkpty(&terminal_, nullptr, nullptr, nullptr);
    if (process_ != 0) return;
    // If the test itself was started with nohup or in the background, the program would ignore these signals, too.
    for (const int signal : {SIGHUP, SIGINT}) std::signal(signal, SIG_DFL);
    for (const char* name : {"XDG_DATA_HOME", "XDG_CACHE_HOME"}) setenv(name, home.c_str(), 1);
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    // The sound is written to a pipe that nobody reads. When the pipe is full, the sound device can't be closed, as if
    // the system's sound server didn't respond. The program must still end.
    const std::string soundPipe = home + "/sound";
    mkfifo(soundPipe.c_str(), 0600);
    if (open(soundPipe.c_str(), O_RDWR) >= 0) {
      setenv("SDL_AUDIODRIVER", "disk", 1);
      setenv("SDL_DISKAUDIOFILE", soundPipe.c_str(), 1);
    }
    if (chdir(otherFolder.c_str()) == 0) execl(programFile.c_str(), programFile.c_str(), nullptr);
    _exit(127);
  }
  ~RunningProgram() {
    if (process_ > 0) kill(process_, SIGKILL), WaitForExitCode();
    CloseTerminal();
  }
  RunningProgram(const RunningProgram&) = delete;

  // Returns everything that the program has printed until `text` appears, the program ends, or it prints nothing for 30
  // seconds.
  const std::string& ReadUntil(std::string_view text) {
    char buffer[4096];
    for (pollfd terminalEvent{terminal_, POLLIN, 0};
         output_.find(text) == output_.npos && poll(&terminalEvent, 1, 30000) > 0;) {
      const ssize_t length = read(terminal_, buffer, sizeof buffer);
      if (length <= 0) break;
      output_.append(buffer, size_t(length));
    }
    return output_;
  }

  bool HasStarted() const { return process_ > 0; }
  void CloseTerminal() {
    if (terminal_ >= 0) close(std::exchange(terminal_, -1));
  }
  void PressControlC() { EXPECT_EQ(write(terminal_, "\3", 1), 1); }
  void Terminate() { kill(process_, SIGTERM); }

  // Returns the exit code of the program, or -1 if the program had to be killed.
  int WaitForExitCode() {
    int status = 0;
    for (int tries = 0; waitpid(process_, &status, WNOHANG) == 0; ++tries) {
      if (tries == 1000) kill(process_, SIGKILL);
      std::this_thread::sleep_for(20ms);
    }
    process_ = -1;
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }

 private:
  pid_t process_ = -1;
  int terminal_ = -1;
  std::string output_;
};
}  // namespace

// The program creates these values. Other tests set them themselves.
TEST_F(ProgramTest, CreatesDifferentKeysNamesAndOffersForEachPlayer) {
  const std::string homes[] = {GetCachePath("one"), GetCachePath("two")};
  RunningProgram programs[] = {RunningProgram(homes[0]), RunningProgram(homes[1])};
  std::vector<std::string> names, accounts, keys, dailyOffers;
  for (size_t i = 0; i < std::size(homes); ++i) {
    if (!programs[i].HasStarted()) GTEST_SKIP() << "no terminal can be opened here: is /dev/pts mounted?";
    const std::string lastStartupLog = "RankDataManager LoadComplete", storeFile = homes[i] + "/hearth-and-horde/store";
    ASSERT_THAT(programs[i].ReadUntil(lastStartupLog), testing::HasSubstr(lastStartupLog));
    programs[i].Terminate();
    ASSERT_EQ(programs[i].WaitForExitCode(), 0);
    KeyValueStore store;
    ASSERT_TRUE(store.Open(storeFile));
    keys.push_back(ReadFile(storeFile + ".key").value_or("").substr(0, 32));
    accounts.push_back(store.GetText("NorvaneUserKey"));
    const auto readPart = [&](const char* part) {
      return AES256Cipher::AES_decrypt(store.GetText(part), keys.back()).value_or("");
    };
    const std::string player = readPart("UserData"), shop = readPart("UserShopData");
    names.push_back(player.substr(player.find("Chef"), 12));
    dailyOffers.push_back(shop.substr(shop.find("DailyShopInfoDIctionary")));
  }
  for (const auto& values : {names, accounts, keys, dailyOffers}) {
    EXPECT_GE(values[0].size(), 12u);
    EXPECT_NE(values[0], values[1]);
  }
}

// The save must contain the time at which the game ended, because the next start uses it.
TEST_F(ProgramTest, SavesTheEndOfThePlayTimeHoweverItIsEnded) {
  for (const auto endProgram :
       {&RunningProgram::CloseTerminal, &RunningProgram::PressControlC, &RunningProgram::Terminate}) {
    RunningProgram program;
    if (!program.HasStarted()) GTEST_SKIP() << "no terminal can be opened here: is /dev/pts mounted?";
    const std::string lastStartupLog = "RankDataManager LoadComplete";
    ASSERT_THAT(program.ReadUntil(lastStartupLog), testing::HasSubstr(lastStartupLog));
    EXPECT_THAT(program.ReadUntil(lastStartupLog), testing::Not(testing::HasSubstr("error")));
    std::this_thread::sleep_for(1100ms);  // the saved times are in whole seconds
    clockOffset = double(std::time(nullptr));
    (program.*endProgram)();
    EXPECT_EQ(program.WaitForExitCode(), 0);

    Start();
    const int endTime = TimeManager::GetCurrentTime(false);
    ASSERT_GT(RunUntilLoaded(GameStep::OutGame), 0);
    EXPECT_GE(UserDataManager::LastOfflineTime(), endTime);
    world = nullptr;
    KeyValueStore::Get().Close();
  }
}
