// What the restaurant costs without a window: an hour of a full room, and a frame of it with all menus over it.
#include "tables/restaurant.h"

#include <benchmark/benchmark.h>

#include "allocations.h"
#include "engine/base/log.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/diner.h"
#include "restaurant/out_game_stage.h"

namespace {
const LogListener quiet([](LogLevel level, std::string_view) { return level == LogLevel::Log; });

int Ingredients() {
  int sum = 0;
  for (const CurrencyType type : Table_Food::Instance()->GetIngredientIDList())
    sum += UserDataManager::UserResourceData.GetCurrency(type).ToInt();
  return sum;
}

// Of five cooks and twelve guests; the number says how many ingredients they have.
void Hour(benchmark::State& state) {
  int64_t eaten = 0;
  for (auto _ : state) {
    World world;
    BuildDiner(world, {1, 10, 5, 6, int(state.range(0))});
    const int before = Ingredients();
    world.Step(3600);
    eaten += before - Ingredients();
  }
  state.counters["eaten"] = benchmark::Counter(double(eaten), benchmark::Counter::kAvgIterations);
}

void FrameWithMenus(benchmark::State& state) {
  World world;
  BuildDinerGame(world, {1, 10, 5, 6, 100000});
  world.Step(60);
  allocations = 0;
  for (auto _ : state) world.Frame(1 / 60.);
  state.counters["allocations"] = benchmark::Counter(double(allocations), benchmark::Counter::kAvgIterations);
}

// A year away, with far more ingredients than anybody has.
void YearAway(benchmark::State& state) {
  for (auto _ : state) {
    World world;
    BuildDiner(world, {1, 10, 5, 6, 1000000, 365 * 86400});
    benchmark::DoNotOptimize(OutGameStage::Instance());
  }
}
}  // namespace

BENCHMARK(Hour)->Arg(100000)->Arg(0)->Unit(benchmark::kMillisecond);
BENCHMARK(FrameWithMenus)->Unit(benchmark::kMicrosecond);
BENCHMARK(YearAway)->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
