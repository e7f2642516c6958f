// Measures the battle without a window: single frames of the largest possible battle, and whole stages that a bot
// plays.
#include "players/battle.h"

#include <benchmark/benchmark.h>

#include "allocations.h"
#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "battle/stage/clock.h"
#include "battle/stage/managers.h"
#include "battle/stage/monster_detection.h"
#include "battle/stage/wall.h"
#include "engine/base/log.h"
#include "media/effect_texts.h"
#include "tables/stage.h"

namespace {
// Three benchmarks advance a battle in frames of 1/60 second. The first two put a fixed set of
// heroes on the board, play a long stretch untimed and then measure single frames; before a frame
// they restore the health of the monsters and set back the stage clock, so the load stays similar
// however many iterations run. The third builds a new world per iteration and plays until the
// stage is over. The stage is fetched through InGameStage::Instance(), so BuildBattle has to come
// first.
const LogListener hideLogMessages([](LogLevel level, std::string_view) { return level == LogLevel::Log; });

// All monsters stay on the field: none dies, and monsters near the wall start at the top again. The second argument is
// the step of the heroes; with 0, there are no heroes.
void LargestBattle(benchmark::State& state) {
  World world;
  const std::vector<CharacterType> deck{CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage};
  BuildBattle(world, {.deck = deck, .bot = BotSkill::None}, {.stageNo = 10});
  InGameStage& stage = *InGameStage::Instance();
  // With the spawner disabled, the monsters generated by hand below remain the whole crowd, and
  // their number stays the first argument.
  stage.Spawner->SetEnabled(false);
  stage.Board->Clear();
  std::vector<MonsterController*> monsters;
  for (int i = 0; i < int(state.range(0)); ++i) {
    // Cycles through eight consecutive monster numbers: with 220 monsters, the first four numbers
    // occur 28 times and the other four 27 times.
    const int no = MonsterNumber::First + i % 8;
    monsters.push_back(stage.Spawner->GenerateMonster(
        {stage.Spawner->GetGenerateMonsterType(no), no, {world.random.Float(-4.5f, 4.5f), world.random.Float(-2, 5)}}));
    if (!monsters.back()) return state.SkipWithError("a monster is missing");
    monsters.back()->Owner().SetActive(true);
  }
  // The test of the second argument is part of the loop condition, so 0 creates no hero at all.
  // Otherwise each of the three types gets five heroes.
  for (int i = 0; i < 15 && state.range(1) > 0; ++i)
    stage.Board->GenerateCharacter(deck[size_t(i % 3)], int(state.range(1)));
  const auto playFrame = [&] {
    for (MonsterController* monster : monsters) {
      monster->HP->CurHP = monster->HP->MaxHP = 1e9f;
      // A monster at -2.6 goes to 4.9, which is still inside the range of the starting positions.
      if (monster->GetFeetPosition().y < -2.5f)
        monster->Owner().SetWorldPosition(monster->GetFeetPosition() + Vec2{0, 7.5f});
    }
    stage.Time->CurrentTime = 1;
    world.PlayFrame(1 / 60.);
  };
  // 1800 frames are 30 seconds of play. The allocation counter is reset afterwards, so the
  // build-up of the battle does not count.
  for (int i = 0; i < 1800; ++i) playFrame();
  allocations = 0;
  int64_t damageTextCount = 0;
  // The damage dealt so far is subtracted at the end, so the counter holds the damage of the
  // measured frames alone.
  const float damage = stage.Board->GetCharacterDamage();
  for (auto _ : state) playFrame();
  const auto perFrame = benchmark::Counter::kAvgIterations;
  // Counted once after the last frame, like the targets in reach: both are snapshots and not
  // averages.
  damageTextCount = int64_t(world.Root().GetAllInTree<Effect_DamageText>().size());
  state.counters["allocations"] = benchmark::Counter(double(allocations), perFrame);
  state.counters["damage"] = benchmark::Counter(stage.Board->GetCharacterDamage() - damage, perFrame);
  state.counters["in reach"] = double(stage.MonsterDetector->GetTargetCount());
  state.counters["numbers"] = double(damageTextCount);
}

// Fifteen heroes of the highest step against all monsters of a dungeon, which never die.
void FullestDungeon(benchmark::State& state) {
  World world;
  const std::vector<CharacterType> deck{CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage};
  BuildBattle(world, {.deck = deck, .bot = BotSkill::None}, {.stageType = StageType(state.range(0)), .stageNo = 1});
  InGameStage& stage = *InGameStage::Instance();
  stage.Board->Clear();
  for (int i = 0; i < 15; ++i) stage.Board->GenerateCharacter(deck[size_t(i % 3)], 3);
  const auto playFrame = [&] {
    // The list is fetched anew in every frame because the spawner stays enabled here, unlike in
    // LargestBattle, and can add monsters.
    for (const Handle<MonsterController>& monster : stage.Spawner->GetMonsters())
      monster->HP->CurHP = monster->HP->MaxHP = 1e9f;
    stage.Time->CurrentTime = 1;
    world.PlayFrame(1 / 60.);
  };
  for (int i = 0; i < 1800; ++i) playFrame();
  allocations = 0;
  for (auto _ : state) playFrame();
  state.counters["allocations"] = benchmark::Counter(double(allocations), benchmark::Counter::kAvgIterations);
  state.counters["in reach"] = double(stage.MonsterDetector->GetTargetCount());
}

// A whole stage, played by a bot of suitable strength.
void WholeStage(benchmark::State& state) {
  int64_t seconds = 0, kills = 0, cleared = 0, seed = 0;
  for (auto _ : state) {
    World world;
    // The seeds are 1, 2, 3 and so on, set before BuildBattle so that random choices during the
    // build can be repeated too.
    world.random.Seed(uint64_t(++seed));
    BuildBattle(world, {.level = 10, .talentLevel = 20}, {.stageNo = int(state.range(0))});
    const InGameStage& stage = *InGameStage::Instance();
    while (!stage.IsOver) world.PlayFrame(1 / 60.);
    seconds += int64_t(stage.Time->CurrentTime);
    kills += stage.Exp->KillCount;
    // Adds 1 if the wall still has health. Three cleared stages out of four give an average of
    // 0.75.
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
