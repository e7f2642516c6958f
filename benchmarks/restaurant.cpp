// Measures the restaurant without a window: an hour with many guests, and a frame with all menus open.
#include "tables/restaurant.h"

#include <benchmark/benchmark.h>

#include "allocations.h"
#include "engine/base/log.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/diner.h"
#include "restaurant/out_game_stage.h"

namespace {
const LogListener hideLogMessages([](LogLevel level, std::string_view) { return level == LogLevel::Log; });

int CountIngredients() {
  int sum = 0;
  for (const CurrencyType type : Table_Food::Instance()->GetIngredientIDList())
    sum += UserDataManager::UserResourceData.GetCurrency(type).ToInt();
  return sum;
}

// An hour with five cooks and twelve guests. The argument is the number of ingredients.
void PlayHour(benchmark::State& state) {
  int64_t usedIngredients = 0;
  for (auto _ : state) {
    World world;
    BuildDiner(world, {1, 10, 5, 6, int(state.range(0))});
    const int previousCount = CountIngredients();
    world.PlayFor(3600);
    usedIngredients += previousCount - CountIngredients();
  }
  state.counters["eaten"] = benchmark::Counter(double(usedIngredients), benchmark::Counter::kAvgIterations);
}

void FrameWithMenus(benchmark::State& state) {
  World world;
  BuildDinerGame(world, {1, 10, 5, 6, 100000});
  world.PlayFor(60);
  allocations = 0;
  for (auto _ : state) world.PlayFrame(1 / 60.);
  state.counters["allocations"] = benchmark::Counter(double(allocations), benchmark::Counter::kAvgIterations);
}

// The return after a year offline, with far more ingredients than any player has.
void ReturnAfterAYear(benchmark::State& state) {
  for (auto _ : state) {
    World world;
    BuildDiner(world, {1, 10, 5, 6, 1000000, 365 * 86400});
    benchmark::DoNotOptimize(OutGameStage::Instance());
  }
}
}  // namespace

BENCHMARK(PlayHour)->Arg(100000)->Arg(0)->Unit(benchmark::kMillisecond);
BENCHMARK(FrameWithMenus)->Unit(benchmark::kMicrosecond);
BENCHMARK(ReturnAfterAYear)->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
