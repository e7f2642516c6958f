#include "tools/balance/play.h"

#include <fmt/format.h>

#include "battle/stage/clock.h"
#include "battle/stage/experience.h"
#include "battle/stage/wall.h"
#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "samples/battle.h"
#include "samples/sample.h"
#include "tables/character.h"
#include "tables/stage.h"
#include "tables/table_data_manager.h"

namespace {
// Heroes who can be had by then, others with each seed.
std::vector<CharacterType> Deck(int awake, uint64_t seed) {
  Random random(seed);
  std::vector<CharacterType> deck;
  for (int i = 0; i < 5; ++i) {
    std::vector<CharacterType> left = Table_Character::Instance()->GetCharacterList(Tier(TeamTiers(awake)[i]));
    std::erase_if(left, [&](CharacterType hero) { return std::find(deck.begin(), deck.end(), hero) != deck.end(); });
    if (!left.empty()) deck.push_back(random.Pick(left));
  }
  return deck;
}

struct Result {
  int won = 0;
  double wall = 0, time = 0, level = 0;  // sums
};

void Play(const Arrival& player, BotSkill bot, uint64_t seed, Result& result) {
  World world;
  world.random.Seed(seed);
  Need<TableDataManager>(world);
  BuildBattle(world, {.deck = Deck(player.awake, seed), .level = player.hero, .talents = player.talent, .bot = bot},
              {.chapterNo = player.chapter, .stageNo = player.stage});
  const InGameStage& stage = *InGameStage::Instance();
  const float longest = float(stage.Info->Time) * 4;  // a boss that never falls
  while (!stage.IsOver && world.time.game < longest) world.Frame(1 / 60.);
  const float wall = stage.Wall->HP().HPRatio();
  result.won += wall > 0;
  result.wall += wall;
  result.time += stage.Time->CurrentTime / float(stage.Info->Time);
  result.level += stage.Exp->CurLv;
}
}  // namespace

void PlayStages(const std::vector<Arrival>& arrivals, int seeds, const std::string& only) {
  const TemporaryFolders folders;
  const LogListener quiet([](LogLevel level, std::string_view) { return level != LogLevel::Error; });
  fmt::print("{:>5} {:>5} {:>4} {:>6} | won by a careless, a sensible player | what the sensible one leaves\n", "stage", "day", "hero",
             "talent");
  for (const Arrival& player : arrivals) {
    const std::string name = fmt::format("{}-{}", player.chapter, player.stage);
    if (!only.empty() && only != name) continue;
    Result results[2];
    for (int kind = 0; kind < 2; ++kind)
      for (int seed = 1; seed <= seeds; ++seed) Play(player, BotSkill(kind + 1), uint64_t(seed), results[kind]);
    const auto percent = [&](double sum) { return int(sum * 100 / seeds); };
    fmt::print("{:>5} {:>5.1f} {:>4} {:>6} | {:>4}% {:>4}% | wall {:>3}%, {:>3}% of the time, level {:.0f}\n", name, player.day, player.hero,
               player.talent, percent(results[0].won), percent(results[1].won), percent(results[1].wall),
               percent(results[1].time), results[1].level / seeds);
    std::fflush(stdout);
  }
}
