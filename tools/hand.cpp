// Plays the game by commands, without a display. The game's time stands still between two commands. Run this tool
// without arguments to see the commands.
#include <fmt/format.h>

#include <filesystem>
#include <iostream>
#include <random>
#include <sstream>
#include <string>
#include <thread>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/input.h"
#include "flow/game_manager.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/time_manager.h"
#include "players/new_player_bot.h"
#include "tools/balance/bot_game.h"
#include "tools/shared/arguments.h"
#include "tools/shot/scene_recorder.h"

namespace {
// Builds a simulated phone around one game world and drives it with lines from the standard input.
// main checks the arguments, points the data folder at FOLDER, opens the store and starts the
// world. After that it hands each line to CommandPlayer::Execute, which posts input and then lets
// the recorder play the game. Game time passes only through Wait, so a command that needs a
// reaction from the game must end with it. The clock, the recorder and the bot share the same
// World, which must outlive them.
constexpr const char* help =
    R"(hand FOLDER [WIDTHxHEIGHT] [--slow] [--seed NUMBER]    plays the save in FOLDER, or begins a new one
The save is in the folder hearth-and-horde in FOLDER. To play a copy of a player's save:
  mkdir FOLDER; cp -r ~/.local/share/hearth-and-horde FOLDER
Reads commands from the standard input, one in each line, and prints a line after each command. A POSITION is a pixel of
the picture, such as 270,600, or the name of a widget.
  tap POSITION       taps. Many buttons, such as those with a price, ignore taps in their first 0.3 seconds, some in
                     their first second: wait before
  drag FROM TO       drags from one position to another
  back               presses the phone's back key
  write TEXT         types a text
  wait SECONDS       plays for some seconds
  picture FILE       draws the screen into a PNG file
  record FILE SECONDS INTERVAL    plays for some seconds, and puts a picture of each interval side by side
  away HOURS         leaves the game for some hours
  bot SECONDS        lets a bot play, which taps what the tutorial or the largest button asks for
  quit               saves and ends the game; the next start continues it
Without quit, the last steps may be lost. The phone's clock only runs while the game is played.
--slow plays in real time, for a game that uses servers.
Each start has another random seed. With --seed, the same commands always give the same game.
LC_ALL=ko plays in Korean.
)";

// The clock of the simulated phone. It only runs while the game is played, and its time is stored for the next start.
class SimulatedClock {
 public:
  // The second argument is what a new save gets, which has no entry yet: it starts at the device's
  // present time.
  explicit SimulatedClock(World& world)
      : world_(world),
        startTime_(
            double(KeyValueStore::Get().GetInt(BotGame::clockEntry, int64_t(WallClock::MakeDeviceClock().getUtc())))) {}
  // Now() reads world_, so the clock must be destroyed before the world. The cast drops the
  // fraction of a second.
  ~SimulatedClock() { KeyValueStore::Get().SetInt(BotGame::clockEntry, int64_t(Now())); }
  // After 90 played seconds and "away 2", this is the stored start + 7200 + 90.
  double Now() const { return startTime_ + world_.time.real; }
  void Jump(double seconds) { startTime_ += seconds; }

 private:
  World& world_;
  double startTime_ = 0;
};

// Turns one line of text into input for the game and into played time.
class CommandPlayer {
 public:
  // The clock functions capture this, so they can be called only while this player exists, and it
  // must not be copied or moved.
  CommandPlayer(World& world, Vec2 size, bool isSlow) : world_(world), recorder_(world, size), isSlow_(isSlow) {
    TimeManager::Instance()->clock = {[this] { return clock_.Now(); }, [] { return 0.0; },
                                      [this] { return clock_.Now(); }};
  }

  // Returns an error, or "".
  std::string Execute(const std::string& command) {
    // Each branch below also requires its arguments to be readable. If one is missing, no later
    // branch has the same name, so the command reaches the error at the end. Surplus words are
    // ignored.
    std::istringstream words(command);
    std::string name, first, second;
    double seconds = 0, interval = 0;
    words >> name;
    if (name == "tap" && words >> first) return PlayTouch({.from = first, .time = recorder_.GetTime()});
    if (name == "drag" && words >> first >> second)
      return PlayTouch({.from = first, .to = second, .time = recorder_.GetTime()});
    constexpr double day = 86400, maxPictures = 200;
    if (name == "back") return Input::Get().Post(KeyEvent{SDLK_ESCAPE}), Wait(0.1);
    // Takes the rest of the line, so the text may contain spaces; std::ws drops those in front of
    // it.
    if (name == "write" && std::getline(words >> std::ws, first)) return Input::Get().PostText(first), Wait(0.1);
    if (name == "wait" && words >> seconds)
      return seconds >= 0 && seconds <= day ? Wait(seconds) : "this time is invalid";
    if (name == "picture" && words >> first) return SavePictureOrGetError(recorder_.Draw(), first);
    // The number of pictures is checked before anything is played, so a refused command leaves the
    // game as it was.
    if (name == "record" && words >> first >> seconds >> interval && interval > 0) {
      if (seconds / interval > maxPictures) return "these would be too many pictures";
      std::vector<Pixels> pictures;
      // The 0.01 absorbs rounding. With 1 second and an interval of 0.1, ten steps add up to
      // 0.9999999999999999, and without the tolerance an eleventh picture would follow.
      for (double played = 0; played < seconds - 0.01; played += interval) {
        if (const std::string error = Wait(interval); !error.empty()) return error;
        pictures.push_back(recorder_.Draw());
      }
      return pictures.empty() ? "this time is invalid" : SavePictureOrGetError(SceneRecorder::Join(pictures), first);
    }
    if (name == "quit") return world_.Quit(), "";
    if (name == "bot" && words >> seconds) {
      if (seconds > day) return "this time is invalid";
      // Plays whole steps of 1.2 seconds: "bot 3" taps at 3, 1.8 and 0.6 remaining seconds, and so
      // plays 3.6 seconds.
      for (; seconds > 0; seconds -= 1.2) {
        bot_.TapNext();
        if (const std::string error = Wait(1.2); !error.empty()) return error;
      }
      return "";
    }
    if (name == "away" && words >> seconds) {
      if (seconds < 0) return "this time is invalid";
      // The clock must jump between the two notifications, so that the game finds the hours gone
      // when it resumes. world_.time.real doesn't change by this.
      world_.NotifyPaused(true);
      clock_.Jump(seconds * 3600);
      world_.NotifyPaused(false);
      return Wait(0.5);
    }
    return "the command is unknown or incomplete: see hand --help";
  }

 private:
  // A touch without a target is a tap and gets 0.1 seconds; a drag gets 0.6 seconds.
  std::string PlayTouch(const SimulatedTouch& touch) {
    recorder_.Add(touch);
    return Wait(touch.to.empty() ? 0.1 : 0.6);
  }
  // Without --slow, the loop is skipped and the whole time is played at once. With it, each step
  // plays 1/60 second, about 16.7 ms, and sleeps only 15 ms, which leaves the rest for the step's
  // own work.
  std::string Wait(double seconds) {
    const double endTime = recorder_.GetTime() + seconds;
    while (isSlow_ && recorder_.GetTime() < endTime) {
      if (const std::string error = recorder_.PlayUntil(recorder_.GetTime() + 1 / 60.); !error.empty()) return error;
      std::this_thread::sleep_for(std::chrono::milliseconds(15));
    }
    return recorder_.PlayUntil(endTime);
  }

  // Must stay the first member, because the initializers of the clock and the bot use it.
  World& world_;
  SceneRecorder recorder_;
  SimulatedClock clock_{world_};
  bool isSlow_;
  NewPlayerBot bot_{world_, 1};
};
}  // namespace

int main(int count, char** arguments) {
  Vec2 size{540, 960};
  uint64_t seed = std::random_device()();
  // The folder must come first, so an option in its place makes the arguments invalid.
  bool isSlow = false, areArgumentsValid = count > 1 && *arguments[1] && *arguments[1] != '-';
  for (int i = 2; i < count; ++i) {
    // A --seed without a number fails the second test and ends in the branch for unknown options,
    // which shows the help.
    if (std::string_view(arguments[i]) == "--slow")
      isSlow = true;
    else if (std::string_view(arguments[i]) == "--seed" && i + 1 < count)
      seed = uint64_t(ReadNumber("--seed", arguments[++i], 0, 1e9));
    else if (arguments[i][0] == '-')
      areArgumentsValid = false;
    else
      size = ReadSize("the second argument", arguments[i]);
  }
  // Only "hand --help" returns 0; a wrong call shows the same text but returns 1.
  if (!areArgumentsValid) return fmt::print("{}", help), count != 2 || std::string_view(arguments[1]) != "--help";

  const std::string folder = arguments[1];
  // Catches a FOLDER that is itself a save, since the game looks for its save one level deeper.
  for (const char* file : {"/store", "/kelvaro_save"})
    if (std::filesystem::exists(folder + file))
      Fail(
          fmt::format("{0} is the folder of a save. Name a folder that contains it as hearth-and-horde. Type:\n"
                      "  mkdir NEW && cp -r '{0}' NEW/hearth-and-horde && build/hand NEW",
                      folder));
  if (const std::string error = MakeFolder(folder); !error.empty())
    Fail(fmt::format("can't use {}: {}", folder, error));
  // The path must be absolute, as XDG_DATA_HOME ignores relative ones, and it must be set before
  // GetDataPath is called.
  setenv("XDG_DATA_HOME", std::filesystem::absolute(folder).c_str(), 1);
  if (!KeyValueStore::Get().Open(GetDataPath("store")))
    return fmt::print("{}\n", KeyValueStore::Get().IsAccessDenied() ? "The access to the save is denied."
                                                                    : "The save is already in use."),
           1;
  GameSettings::OpenSettingsFile();
  Screen::Get().size = size;
  const LogListener logListener([](LogLevel level, std::string_view) { return level == LogLevel::Log; });
  {
    // This block ends before the final flush, so that the clock's destructor has already put its
    // time into the store.
    World world;
    // Seeded before the game starts, so that random choices during the start depend on the seed,
    // too.
    world.random.Seed(seed);
    GameManager::OnGameStart(world);
    CommandPlayer player(world, size, isSlow);
    for (std::string command; !world.hasQuit && std::getline(std::cin, command);) {
      const std::string error = player.Execute(command);
      fmt::print("{} | {:.1f} minutes played\n", error.empty() ? "done" : "no: " + error, world.time.real / 60);
      // Output to a pipe is buffered, so a program that waits for the answer to its command would
      // otherwise hang.
      std::fflush(stdout);
    }
    // The input may also end without the command quit.
    if (!world.hasQuit) world.Quit();
  }
  return KeyValueStore::Get().FlushAndWait() ? 0 : 1;
}
