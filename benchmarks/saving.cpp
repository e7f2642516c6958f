// Measures saving and loading for a player at the end of the game. None of it waits for the disk.
#include <benchmark/benchmark.h>

#include "../tests/playerdata/game.h"
#include "../tests/playerdata/rich_player.h"

namespace {
// Each benchmark first builds a game with a rich player, whose constructor starts and loads the
// game, fills the data and saves everything once, so earlier changes are not left for the timed
// loop. Then parts are marked with Save and written with SaveAll, or read again with Load.
struct RichGame : GameFixture {
  RichGame() {
    Start();
    LoadComplete();
    MakeRichPlayer();
    SaveEveryPart();
    UserDataManager::Instance()->SaveAll();
  }
};

// The part is the live data that RichGame has just filled, so the game must be built before the
// loop.
void SaveOnePart(benchmark::State& state, SaveData& part) {
  RichGame game;
  for (auto _ : state) {
    part.Save(false);
    UserDataManager::Instance()->SaveAll();
  }
}
BENCHMARK_CAPTURE(SaveOnePart, Restaurant, UserDataManager::UserRestaurantData)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(SaveOnePart, Resource, UserDataManager::UserResourceData)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(SaveOnePart, Relic, UserDataManager::UserRelicData)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(SaveOnePart, Achievement, UserDataManager::UserAchievementData)->Unit(benchmark::kMicrosecond);

void SaveAllParts(benchmark::State& state) {
  RichGame game;
  for (auto _ : state) {
    SaveEveryPart();
    UserDataManager::Instance()->SaveAll();
  }
}
BENCHMARK(SaveAllParts)->Unit(benchmark::kMicrosecond);

void SaveAndFlush(benchmark::State& state) {  // the whole frame in which the save is flushed
  RichGame game;
  for (auto _ : state) {
    // Passes true and leaves the rest to the next frame, whereas the other benchmarks call SaveAll
    // themselves.
    UserDataManager::UserResourceData.Save(true);
    game.world->PlayFrame(0.001);
  }
}
BENCHMARK(SaveAndFlush)->Unit(benchmark::kMicrosecond);

void LoadAllParts(benchmark::State& state) {
  RichGame game;
  // Reads the state that the constructor saved, so every iteration loads the same data.
  for (auto _ : state) UserDataManager::Instance()->Load();
}
BENCHMARK(LoadAllParts)->Unit(benchmark::kMicrosecond);
}  // namespace

BENCHMARK_MAIN();
