// Measures the pages of the menu, without drawing, for a player with 500 relics: the frame in which a page opens, and
// each frame while it is open or its list scrolls.
#include <benchmark/benchmark.h>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/view/widgets/list.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "tables/character.h"
#include "ui/screens/heroes/collection.h"

namespace {
// A Player holds a complete sample game with a rich collection, and the benchmarks switch its menu
// pages and play single frames. Opening a page always includes the frame after the switch, so the
// time covers the work that the page puts off until then. The benchmarks differ in what they
// reuse: one game for all iterations, or a new one for each.
const LogListener hideLogMessages([](LogLevel level, std::string_view) { return level == LogLevel::Log; });

struct Player {
  Player() {
    BuildSampleGame(world);
    UserDataManager::SetLevel(30);
    for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList())
      UserDataManager::UserHeroData.AddHero(hero, 3);
    // The cycles of 7, 4 and 9 share no factor, so they form 252 different combinations. 500
    // relics contain them all, most of them twice.
    for (int i = 0; i < 500; ++i)
      UserDataManager::UserRelicData.AddNewRelic(210001 + i % 7, Tier(i % 4), false, 1, float(i % 9));
    world.PlayFor(1);
  }
  void Open(MenuType page) {
    UIOutGame::Instance()->SetMenu(page);
    Frame();
  }
  void Frame() {
    world.PlayFrame(1 / 60.0);
    benchmark::DoNotOptimize(TouchTarget::FindAllAt({270, 700}));  // updates the layout, as drawing would do
  }
  // Declared before the world, so the temporary folders exist when the game is built and outlast
  // it.
  TemporaryFolders folders;
  World world;
};

// Going back to the main page is not timed, but it is needed: otherwise the page would already be
// open. From the second iteration on, this measures opening a page again.
void OpenPage(benchmark::State& state, MenuType page) {
  Player player;
  for (auto _ : state) {
    state.PauseTiming();
    player.Open(MenuType::Main);
    state.ResumeTiming();
    player.Open(page);
  }
}
BENCHMARK_CAPTURE(OpenPage, Collection, MenuType::Collection)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OpenPage, Talent, MenuType::Talent)->Unit(benchmark::kMillisecond);

// A new game per iteration makes each opening the first one. Building and destroying it happen
// while the timer is paused. The number of iterations is fixed because this slow, untimed part
// would otherwise be repeated for as long as the short timed part requires.
void OpenPageFirstTime(benchmark::State& state, MenuType page) {
  for (auto _ : state) {
    state.PauseTiming();
    auto player = std::make_unique<Player>();
    state.ResumeTiming();
    player->Open(page);
    state.PauseTiming();
    player = nullptr;
    state.ResumeTiming();
  }
}
BENCHMARK_CAPTURE(OpenPageFirstTime, Collection, MenuType::Collection)->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK_CAPTURE(OpenPageFirstTime, Talent, MenuType::Talent)->Unit(benchmark::kMillisecond)->Iterations(5);

void ShowPage(benchmark::State& state, MenuType page) {
  Player player;
  player.Open(page);
  for (auto _ : state) player.Frame();
}
BENCHMARK_CAPTURE(ShowPage, Main, MenuType::Main)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ShowPage, Collection, MenuType::Collection)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ShowPage, Talent, MenuType::Talent)->Unit(benchmark::kMillisecond);

void ScrollRelics(benchmark::State& state) {
  Player player;
  player.Open(MenuType::Collection);
  UIOutGame_MenuPage_Collection::Instance()->PageController().SetPage(1);
  // Plays a frame after the change of page, before the list is looked up.
  player.world.PlayFrame(1 / 60.0);
  List& list = *player.world.Root().Find("Relics/recycleList")->Get<List>();
  float position = 1;
  for (auto _ : state) {
    // Runs from 1 down towards 0 in about 200 frames and then jumps back to 1, so the list keeps
    // scrolling however many iterations there are.
    list.SetPosition({0, position = position > 0.01f ? position - 0.005f : 1});  // half a screen per frame
    player.Frame();
  }
}
BENCHMARK(ScrollRelics)->Unit(benchmark::kMillisecond);
}  // namespace

BENCHMARK_MAIN();
