// What the game's start, the way between its halves and an idle main page cost, without drawing. Waits that are asked
// for don't count: only the time inside the frames. `longest` is the worst of them, in milliseconds.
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
const LogListener quiet([](LogLevel level, std::string_view) { return level == LogLevel::Log; });

struct Work {
  double seconds = 0, longest = 0;
  int frames = 0;

  template <class Call>
  void Measure(Call call) {
    const auto before = std::chrono::steady_clock::now();
    call();
    const double took = std::chrono::duration<double>(std::chrono::steady_clock::now() - before).count();
    seconds += took;
    longest = std::max(longest, took);
    ++frames;
  }
  void Load(World& world) {  // until a half stands
    do Measure([&] { world.Frame(1 / 60.0); });
    while (Session::Current().IsLoading);
  }
  void Report(benchmark::State& state) const {
    state.SetIterationTime(seconds);
    state.counters["frames"] = frames;
    state.counters["longest"] = longest * 1000;
  }
};

// The first of a program reads all files; a later one finds them in memory.
void Start(benchmark::State& state) {
  for (auto _ : state) {
    SetTutorialsOfNewPlayerDone();
    World world;
    Work work;
    work.Measure([&] { GameManager::OnGameStart(world); });
    work.Load(world);
    work.Report(state);
  }
}

void ToBattle(benchmark::State& state) {
  SetTutorialsOfNewPlayerDone();
  World world;
  GameManager::OnGameStart(world);
  Work().Load(world);
  for (auto _ : state) {
    Work work;
    work.Measure([] { Travel::Get().ToBattle({}); });
    work.Load(world);
    work.Report(state);
    Travel::Get().ToRestaurant();
    Work().Load(world);
  }
}

void ToRestaurant(benchmark::State& state) {
  SetTutorialsOfNewPlayerDone();
  World world;
  GameManager::OnGameStart(world);
  Work().Load(world);
  for (auto _ : state) {
    Travel::Get().ToBattle({});
    Work().Load(world);
    Work work;
    work.Measure([] { Travel::Get().ToRestaurant(); });
    work.Load(world);
    work.Report(state);
  }
}

void MainPage(benchmark::State& state) {
  SetTutorialsOfNewPlayerDone();
  World world;
  GameManager::OnGameStart(world);
  Work().Load(world);
  world.Step(5);
  allocations = 0;
  for (auto _ : state) world.Frame(1 / 60.0);
  state.counters["allocations"] = benchmark::Counter(double(allocations), benchmark::Counter::kAvgIterations);
}
}  // namespace

BENCHMARK(Start)->Name("FirstStart")->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Start)->Name("LaterStart")->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ToBattle)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ToRestaurant)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(MainPage)->Unit(benchmark::kMicrosecond);
BENCHMARK_MAIN();
