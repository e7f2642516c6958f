// Measures the first start of a battle. The program loads assets only once. Pictures are drawn at the first start on a
// computer, and later starts read them from the cache on the disk.
#include <benchmark/benchmark.h>

#include "allocations.h"
#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/view/visual.h"
#include "engine/view/window.h"
#include "samples/sample.h"

namespace {
const LogListener hideLogMessages([](LogLevel level, std::string_view) { return level == LogLevel::Log; });
const TemporaryFolders folders;  // so that the cache is empty

void Build(World& world) {
  Sample::Find("Battle")->build(world);
  world.PlayFor(10);
}

void Assets(benchmark::State& state) {
  World world;
  allocations = 0;
  for (auto _ : state) Build(world);
  state.counters["allocations"] = benchmark::Counter(double(allocations));
}

void Pictures(benchmark::State& state) {
  World world;
  Build(world);
  for (auto _ : state) {
    state.PauseTiming();
    MemoryScreen screen({540, 960});
    state.ResumeTiming();
    screen.ShowAndReadPixels([&](Painter& painter) { DrawWorld(world, painter); });
  }
}
}  // namespace

BENCHMARK(Assets)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(Pictures)->Name("PicturesOfTheFirstStart")->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(Pictures)->Name("PicturesOfLaterStarts")->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
