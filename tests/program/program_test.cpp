// The built program as players start it, only without a display.
#include "flow/program.h"

#include <gmock/gmock.h>
#include <poll.h>
#include <pty.h>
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
// One start of it in a terminal, from a folder with assets of another program. Whatever happens, it ends with this.
class Started {
 public:
  // With the save of this test, unless a home of its own is given.
  explicit Started(const std::string& home = CacheFolder()) {
    const std::string program = files::absolute("build/hearth"), elsewhere = home + "/elsewhere";
    files::create_directories(elsewhere + "/assets");
    if (home == CacheFolder() && !files::exists(home + "/hearth-and-horde"))
      files::create_symlink(DataFolder(), home + "/hearth-and-horde");
    process_ = forkpty(&terminal_, nullptr, nullptr, nullptr);
    if (process_ != 0) return;
    for (const char* name : {"XDG_DATA_HOME", "XDG_CACHE_HOME"}) setenv(name, home.c_str(), 1);
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    if (chdir(elsewhere.c_str()) == 0) execl(program.c_str(), program.c_str(), nullptr);
    _exit(127);
  }
  ~Started() {
    if (process_ > 0) kill(process_, SIGKILL), Answer();
    CloseTerminal();
  }
  Started(const Started&) = delete;

  // What it has said until it says this, or ends, or stays silent for too long.
  const std::string& HearUntil(std::string_view text) {
    char part[4096];
    for (pollfd news{terminal_, POLLIN, 0}; said_.find(text) == said_.npos && poll(&news, 1, 30000) > 0;) {
      const ssize_t length = read(terminal_, part, sizeof part);
      if (length <= 0) break;
      said_.append(part, size_t(length));
    }
    return said_;
  }

  bool HasBegun() const { return process_ > 0; }
  void CloseTerminal() {
    if (terminal_ >= 0) close(std::exchange(terminal_, -1));
  }
  void PressControlC() { EXPECT_EQ(write(terminal_, "\3", 1), 1); }
  void Terminate() { kill(process_, SIGTERM); }

  // What it leaves to whoever started it; -1 if it had to be killed.
  int Answer() {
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
  std::string said_;
};
}  // namespace

// What every other test hands in itself.
TEST_F(Program, EachPlayerHasWhatNobodyElseHas) {
  const std::string homes[] = {CacheFolder("one"), CacheFolder("two")};
  Started programs[] = {Started(homes[0]), Started(homes[1])};
  std::vector<std::string> names, accounts, keys, markets;
  for (size_t i = 0; i < std::size(homes); ++i) {
    if (!programs[i].HasBegun()) GTEST_SKIP() << "no terminal can be opened here: is /dev/pts mounted?";
    const std::string begun = "RankDataManager LoadComplete", save = homes[i] + "/hearth-and-horde/store";
    ASSERT_THAT(programs[i].HearUntil(begun), testing::HasSubstr(begun));
    programs[i].Terminate();
    ASSERT_EQ(programs[i].Answer(), 0);
    Store store;
    ASSERT_TRUE(store.Open(save));
    keys.push_back(ReadFile(save + ".key").value_or("").substr(0, 32));
    accounts.push_back(store.GetText("NorvaneUserKey"));
    const auto read = [&](const char* part) {
      return AES256Cipher::AES_decrypt(store.GetText(part), keys.back()).value_or("");
    };
    const std::string player = read("UserData"), shop = read("UserShopData");
    names.push_back(player.substr(player.find("Chef"), 12));
    markets.push_back(shop.substr(shop.find("DailyShopInfoDIctionary")));
  }
  for (const auto& found : {names, accounts, keys, markets}) {
    EXPECT_GE(found[0].size(), 12u);
    EXPECT_NE(found[0], found[1]);
  }
}

// Each time the game knows until when it was played, and the next start goes on from there.
TEST_F(Program, KeepsWhatWasPlayedWhateverEndsIt) {
  for (const auto end : {&Started::CloseTerminal, &Started::PressControlC, &Started::Terminate}) {
    Started program;
    if (!program.HasBegun()) GTEST_SKIP() << "no terminal can be opened here: is /dev/pts mounted?";
    const std::string begun = "RankDataManager LoadComplete";
    ASSERT_THAT(program.HearUntil(begun), testing::HasSubstr(begun));
    EXPECT_THAT(program.HearUntil(begun), testing::Not(testing::HasSubstr("error")));
    std::this_thread::sleep_for(1100ms);  // it counts in seconds
    now = double(std::time(nullptr));
    (program.*end)();
    EXPECT_EQ(program.Answer(), 0);

    Start();
    const int ended = TimeManager::GetCurrentTime(false);
    ASSERT_GT(Arrive(GameStep::OutGame), 0);
    EXPECT_GE(UserDataManager::LastOfflineTime(), ended);
    world = nullptr;
    Store::Get().Close();
  }
}
