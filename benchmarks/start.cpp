// Measures the start of the game, the change between restaurant and battle, and the idle main page, without drawing.
// Only the time inside the frames is counted, not the waits between them. `longest` is the longest frame in
// milliseconds.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>

#include "allocations.h"
#include "engine/base/log.h"
#include "engine/world/world.h"
#include "flow/game_manager.h"
#include "foundation/runtime/session.h"
#include "players/player.h"

namespace {
// The lambda answers true for LogLevel::Log and false for the other levels. As a constant at
// namespace scope, the listener stays in place for the whole run.
const LogListener hideLogMessages([](LogLevel level, std::string_view) { return level == LogLevel::Log; });

struct FrameTimer {
  double seconds = 0, longest = 0;
  int frames = 0;

  // Uses the steady clock, so a change of the system time during a frame cannot distort the sum or
  // the longest frame.
  template <class Function>
  void Measure(Function function) {
    const auto start = std::chrono::steady_clock::now();
    function();
    const double frameSeconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    seconds += frameSeconds;
    longest = std::max(longest, frameSeconds);
    ++frames;
  }
  // Plays at least one frame, even if loading has already ended. The game time advances by 1/60 s
  // per frame however long the computer needs for it. Does not return while IsLoading stays true.
  void RunUntilLoaded(World& world) {
    do Measure([&] { world.PlayFrame(1 / 60.0); });
    while (Session::Current().IsLoading);
  }
  // Call it once per iteration of a benchmark with UseManualTime. The counters are overwritten
  // each time, so they show the last iteration: a longest frame of 0.0125 s appears as 12.5.
  void Report(benchmark::State& state) const {
    state.SetIterationTime(seconds);
    state.counters["frames"] = frames;
    state.counters["longest"] = longest * 1000;
  }
};

// The first start of the program loads all files. Later starts find them in memory.
void Start(benchmark::State& state) {
  for (auto _ : state) {
    // Must come before OnGameStart, because it writes the saved entry of the tutorials.
    SetTutorialsOfNewPlayerDone();
    World world;
    FrameTimer timer;
    timer.Measure([&] { GameManager::OnGameStart(world); });
    timer.RunUntilLoaded(world);
    timer.Report(state);
  }
}

void ToBattle(benchmark::State& state) {
  SetTutorialsOfNewPlayerDone();
  World world;
  GameManager::OnGameStart(world);
  // The temporary timer is thrown away, so this loading is not part of the result.
  FrameTimer().RunUntilLoaded(world);
  for (auto _ : state) {
    FrameTimer timer;
    timer.Measure([] { SceneChanger::Get().ChangeToBattle({}); });
    timer.RunUntilLoaded(world);
    timer.Report(state);
    // The way back is needed so that the next iteration starts from the restaurant again. Its
    // frames go to another timer and are not reported.
    SceneChanger::Get().ChangeToRestaurant();
    FrameTimer().RunUntilLoaded(world);
  }
}

void ToRestaurant(benchmark::State& state) {
  SetTutorialsOfNewPlayerDone();
  World world;
  GameManager::OnGameStart(world);
  FrameTimer().RunUntilLoaded(world);
  for (auto _ : state) {
    SceneChanger::Get().ChangeToBattle({});
    FrameTimer().RunUntilLoaded(world);
    FrameTimer timer;
    timer.Measure([] { SceneChanger::Get().ChangeToRestaurant(); });
    timer.RunUntilLoaded(world);
    timer.Report(state);
  }
}

void MainPage(benchmark::State& state) {
  SetTutorialsOfNewPlayerDone();
  World world;
  GameManager::OnGameStart(world);
  FrameTimer().RunUntilLoaded(world);
  world.PlayFor(5);
  // Reset after the five seconds of play, so that neither the start nor the first frames count.
  // kAvgIterations divides by the iterations: 600 allocations in 200 frames are shown as 3.
  allocations = 0;
  for (auto _ : state) world.PlayFrame(1 / 60.0);
  state.counters["allocations"] = benchmark::Counter(double(allocations), benchmark::Counter::kAvgIterations);
}
}  // namespace

// Must stay the first registration and at one iteration, because a second start in the same
// process finds the files in memory.
BENCHMARK(Start)->Name("FirstStart")->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Start)->Name("LaterStart")->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ToBattle)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ToRestaurant)->UseManualTime()->Unit(benchmark::kMillisecond);
// Has no UseManualTime, since MainPage sets no iteration time; the library times the loop itself.
BENCHMARK(MainPage)->Unit(benchmark::kMicrosecond);
BENCHMARK_MAIN();
