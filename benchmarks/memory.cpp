// Measures the memory of the program after ten battles and after a visit to every screen, drawn as large as on a phone.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "engine/base/heap.h"
#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/sound/sound.h"
#include "engine/view/visual.h"
#include "engine/view/window.h"
#include "samples/sample.h"

namespace {
const LogListener hideLogMessages([](LogLevel level, std::string_view) { return level == LogLevel::Log; });
const TemporaryFolders folders;

double Megabytes(size_t bytes) { return double(bytes) / (1 << 20); }

void PlayScene(MemoryScreen& screen, std::string_view name, float seconds, float step) {
  World world;
  Sample::Find(name)->build(world);
  for (float time = 0; time < seconds; time += step) {
    world.PlayFor(step);
    screen.Show([&](Painter& painter) { DrawWorld(world, painter); });
  }
}

void Report(benchmark::State& state, MemoryScreen& screen) {
  const HeapUsage heap = MeasureHeap();
  state.counters["MB"] = Megabytes(heap.resident);
  state.counters["peak"] = Megabytes(heap.peakResident);
  const size_t pictures = screen.GetTarget().GetPictureBytes(), sounds = GetSoundMemoryBytes();
  state.counters["pictures"] = Megabytes(pictures);
  state.counters["sounds"] = Megabytes(sounds);
  state.counters["others"] = Megabytes(heap.allocated - pictures - sounds);  // the pixels of the screen need 8 MB
  state.counters["freed"] = Megabytes(heap.free);
}

// The screen that both benchmarks use, one after the other.
MemoryScreen& Phone() {
  static MemoryScreen screen((Screen::Get().size = {1080, 1920}));
  return screen;
}

void TenBattles(benchmark::State& state) {
  for (auto _ : state)
    for (int round = 0; round < 2; ++round)
      for (const char* battle : {"BattleMeadow", "BattleCave", "BattleDesert", "BattleLava", "BattleSnow"})
        PlayScene(Phone(), battle, 60, 0.5f);
  Report(state, Phone());
}

void AllScreens(benchmark::State& state) {
  for (auto _ : state)
    for (const Sample& sample : Sample::All()) PlayScene(Phone(), sample.name, 2, 0.5f);
  Report(state, Phone());
}
}  // namespace

BENCHMARK(TenBattles)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(AllScreens)->Iterations(1)->Unit(benchmark::kSecond);

int main(int count, char** arguments) {
  LimitHeapSize();  // as the game does
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  StartSoundSystem();  // sounds are only loaded if there is a device
  benchmark::Initialize(&count, arguments);
  benchmark::RunSpecifiedBenchmarks();
  StopSoundSystem();
}
