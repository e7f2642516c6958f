// Plays the game by orders, without a display: time stands still between them. Run it without a folder to learn them.
#include <fmt/format.h>

#include <filesystem>
#include <iostream>
#include <random>
#include <sstream>
#include <string>
#include <thread>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/files/store.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/input.h"
#include "flow/game_manager.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/time_manager.h"
#include "players/newcomer.h"
#include "tools/balance/bot_game.h"
#include "tools/shared/arguments.h"
#include "tools/shot/film.h"

namespace {
constexpr const char* help =
    R"(hand FOLDER [WIDTHxHEIGHT] [--slow] [--luck NUMBER]    plays the diner that lies in FOLDER, or a new one
It reads orders, a line each, and answers each with a line. Places are pixels of the picture, as 270,600, or widgets.
  tap PLACE          touches something for a moment
  drag FROM TO       drags something
  back               the phone's back key
  write TEXT         types
  wait SECONDS       lets the game go on
  look FILE          draws what is seen now into a PNG
  film FILE SECONDS EVERY    lets the game go on, and draws it every so many seconds side by side
  away HOURS         puts the phone away
  newcomer SECONDS   lets somebody else play, who taps what the guide or the largest button says
  quit               ends the game; it goes on from there next time
Whoever ends it without that may lose his last steps. The calendar waits while nobody plays. --slow plays as slowly as a clock, for a game that asks servers.
Each start has luck of its own; with --luck, the same orders bring the same game again.
LC_ALL=ko speaks Korean.
)";

// The phone's clock: it goes as fast as the game is played, and waits while nobody plays.
class Calendar {
 public:
  explicit Calendar(World& world)
      : world_(world), begin_(double(Store::Get().GetInt(BotGame::clock, int64_t(WallClock::OfDevice().utc())))) {}
  ~Calendar() { Store::Get().SetInt(BotGame::clock, int64_t(Now())); }
  double Now() const { return begin_ + world_.time.real; }
  void Jump(double seconds) { begin_ += seconds; }

 private:
  World& world_;
  double begin_ = 0;
};

class Hand {
 public:
  Hand(World& world, Vec2 size, bool isSlow) : world_(world), recorder_(world, size), isSlow_(isSlow) {
    TimeManager::Instance()->clock = {[this] { return calendar_.Now(); }, [] { return 0.0; },
                                      [this] { return calendar_.Now(); }};
  }

  // Answers an error, or "".
  std::string Execute(const std::string& order) {
    std::istringstream words(order);
    std::string what, first, second;
    double seconds = 0, every = 0;
    words >> what;
    if (what == "tap" && words >> first) return Touch({.from = first, .time = recorder_.Now()});
    if (what == "drag" && words >> first >> second)
      return Touch({.from = first, .to = second, .time = recorder_.Now()});
    constexpr double day = 86400, mostPictures = 200;
    if (what == "back") return Input::Get().Post(KeyEvent{SDLK_ESCAPE}), Wait(0.1);
    if (what == "write" && std::getline(words >> std::ws, first)) return Input::Get().PostText(first), Wait(0.1);
    if (what == "wait" && words >> seconds) return seconds >= 0 && seconds <= day ? Wait(seconds) : "that is no time";
    if (what == "look" && words >> first) return SavePicture(recorder_.Draw(), first);
    if (what == "film" && words >> first >> seconds >> every && every > 0) {
      if (seconds / every > mostPictures) return "that would be too many pictures";
      std::vector<Pixels> pictures;
      for (double played = 0; played < seconds - 0.01; played += every) {
        if (const std::string error = Wait(every); !error.empty()) return error;
        pictures.push_back(recorder_.Draw());
      }
      return pictures.empty() ? "that is no time" : SavePicture(SceneRecorder::Join(pictures), first);
    }
    if (what == "quit") return world_.Quit(), "";
    if (what == "newcomer" && words >> seconds) {
      if (seconds > day) return "that is no time";
      for (; seconds > 0; seconds -= 1.2) {
        newcomer_.Tap();
        if (const std::string error = Wait(1.2); !error.empty()) return error;
      }
      return "";
    }
    if (what == "away" && words >> seconds) {
      if (seconds < 0) return "that is no time";
      world_.Pause(true);
      calendar_.Jump(seconds * 3600);
      world_.Pause(false);
      return Wait(0.5);
    }
    return "there is no such order, or something is missing in it: see hand --help";
  }

 private:
  std::string Touch(const Touching& touch) {
    recorder_.Add(touch);
    return Wait(touch.to.empty() ? 0.1 : 0.6);
  }
  std::string Wait(double seconds) {
    const double until = recorder_.Now() + seconds;
    while (isSlow_ && recorder_.Now() < until) {
      if (const std::string error = recorder_.PlayUntil(recorder_.Now() + 1 / 60.); !error.empty()) return error;
      std::this_thread::sleep_for(std::chrono::milliseconds(15));
    }
    return recorder_.PlayUntil(until);
  }

  World& world_;
  SceneRecorder recorder_;
  Calendar calendar_{world_};
  bool isSlow_;
  Newcomer newcomer_{world_, 1};
};
}  // namespace

int main(int count, char** arguments) {
  Vec2 size{540, 960};
  uint64_t luck = std::random_device()();
  bool isSlow = false, isClear = count > 1 && arguments[1][0] != '-';
  for (int i = 2; i < count; ++i) {
    if (std::string_view(arguments[i]) == "--slow")
      isSlow = true;
    else if (std::string_view(arguments[i]) == "--luck" && i + 1 < count)
      luck = uint64_t(TakeNumber("--luck", arguments[++i], 0, 1e9));
    else if (arguments[i][0] == '-')
      isClear = false;
    else
      size = TakeSize("the second word", arguments[i]);
  }
  if (!isClear) return fmt::print("{}", help), count != 2 || std::string_view(arguments[1]) != "--help";

  setenv("XDG_DATA_HOME", std::filesystem::absolute(arguments[1]).c_str(), 1);
  if (!Store::Get().Open(DataFolder("store")))
    return fmt::print("{}\n", Store::Get().IsAccessDenied() ? "It may not be read." : "Somebody plays there already."),
           1;
  GameSettings::Open();
  Screen::Get().size = size;
  const LogListener quiet([](LogLevel level, std::string_view) { return level == LogLevel::Log; });
  {
    World world;
    world.random.Seed(luck);
    GameManager::OnGameStart(world);
    Hand hand(world, size, isSlow);
    for (std::string order; !world.hasQuit && std::getline(std::cin, order);) {
      const std::string error = hand.Execute(order);
      fmt::print("{} | {:.1f} minutes played\n", error.empty() ? "done" : "no: " + error, world.time.real / 60);
      std::fflush(stdout);
    }
    if (!world.hasQuit) world.Quit();
  }
  return Store::Get().FlushAndWait() ? 0 : 1;
}
