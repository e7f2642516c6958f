// What the real battle costs without a window: the largest one, frame by frame, and whole stages with a bot.
#include "players/battle.h"

#include <benchmark/benchmark.h>

#include "allocations.h"
#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "battle/stage/clock.h"
#include "battle/stage/detect.h"
#include "battle/stage/managers.h"
#include "battle/stage/wall.h"
#include "engine/base/log.h"
#include "media/effect_texts.h"
#include "tables/stage.h"

namespace {
const LogListener quiet([](LogLevel level, std::string_view) { return level == LogLevel::Log; });

// Everybody is there and stays: who comes near the wall begins again at the top, and nobody falls. The second number
// says at which step the heroes are; 0 leaves the board empty.
void LargestBattle(benchmark::State& state) {
  World world;
  const std::vector<CharacterType> deck{CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage};
  BuildBattle(world, {.deck = deck, .bot = BotSkill::None}, {.stageNo = 10});
  InGameStage& stage = *InGameStage::Instance();
  stage.Spawner->SetEnabled(false);
  stage.Board->Clear();
  std::vector<MonsterController*> monsters;
  for (int i = 0; i < int(state.range(0)); ++i) {
    const int no = MonsterNumber::First + i % 8;
    monsters.push_back(stage.Spawner->GenerateMonster(
        {stage.Spawner->GetGenerateMonsterType(no), no, {world.random.Float(-4.5f, 4.5f), world.random.Float(-2, 5)}}));
    if (!monsters.back()) return state.SkipWithError("a monster is missing");
    monsters.back()->Owner().SetActive(true);
  }
  for (int i = 0; i < 15 && state.range(1) > 0; ++i)
    stage.Board->GenerateCharacter(deck[size_t(i % 3)], int(state.range(1)));
  const auto play = [&] {
    for (MonsterController* monster : monsters) {
      monster->HP->CurHP = monster->HP->MaxHP = 1e9f;
      if (monster->Feet().y < -2.5f) monster->Owner().SetWorldPosition(monster->Feet() + Vec2{0, 7.5f});
    }
    stage.Time->CurrentTime = 1;
    world.Frame(1 / 60.);
  };
  for (int i = 0; i < 1800; ++i) play();
  allocations = 0;
  int64_t numbers = 0;
  const float damage = stage.Board->GetCharacterDamage();
  for (auto _ : state) play();
  const auto perFrame = benchmark::Counter::kAvgIterations;
  numbers = int64_t(world.Root().All<Effect_DamageText>().size());
  state.counters["allocations"] = benchmark::Counter(double(allocations), perFrame);
  state.counters["damage"] = benchmark::Counter(stage.Board->GetCharacterDamage() - damage, perFrame);
  state.counters["in reach"] = double(stage.Detect->Count());
  state.counters["numbers"] = double(numbers);
}

// Fifteen heroes of the top step against whoever stands in a dungeon, and never falls.
void FullestDungeon(benchmark::State& state) {
  World world;
  const std::vector<CharacterType> deck{CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage};
  BuildBattle(world, {.deck = deck, .bot = BotSkill::None}, {.stageType = StageType(state.range(0)), .stageNo = 1});
  InGameStage& stage = *InGameStage::Instance();
  stage.Board->Clear();
  for (int i = 0; i < 15; ++i) stage.Board->GenerateCharacter(deck[size_t(i % 3)], 3);
  const auto play = [&] {
    for (const Handle<MonsterController>& monster : stage.Spawner->GetMonsters())
      monster->HP->CurHP = monster->HP->MaxHP = 1e9f;
    stage.Time->CurrentTime = 1;
    world.Frame(1 / 60.);
  };
  for (int i = 0; i < 1800; ++i) play();
  allocations = 0;
  for (auto _ : state) play();
  state.counters["allocations"] = benchmark::Counter(double(allocations), benchmark::Counter::kAvgIterations);
  state.counters["in reach"] = double(stage.Detect->Count());
}

// From the first second to the result, with a bot of fitting strength.
void WholeStage(benchmark::State& state) {
  int64_t seconds = 0, kills = 0, cleared = 0, seed = 0;
  for (auto _ : state) {
    World world;
    world.random.Seed(uint64_t(++seed));
    BuildBattle(world, {.level = 10, .talents = 20}, {.stageNo = int(state.range(0))});
    const InGameStage& stage = *InGameStage::Instance();
    while (!stage.IsOver) world.Frame(1 / 60.);
    seconds += int64_t(stage.Time->CurrentTime);
    kills += stage.Exp->KillCount;
    cleared += stage.Wall->HP().CurHP > 0;
  }
  const auto perStage = benchmark::Counter::kAvgIterations;
  state.counters["seconds"] = benchmark::Counter(double(seconds), perStage);
  state.counters["kills"] = benchmark::Counter(double(kills), perStage);
  state.counters["cleared"] = benchmark::Counter(double(cleared), perStage);
}
}  // namespace

BENCHMARK(LargestBattle)->Args({220, 3})->Args({220, 0})->Args({110, 3})->Unit(benchmark::kMicrosecond);
BENCHMARK(FullestDungeon)->Arg(901)->Arg(902)->Arg(903)->Unit(benchmark::kMicrosecond);
BENCHMARK(WholeStage)->Arg(1)->Arg(5)->Arg(10)->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
