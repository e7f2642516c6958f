/*
 * Measures how hard stages are by playing them with three kinds of bots. For each arrival,
 * PlayStages() lets every kind play with the seeds from 1 on. Play() builds a world of its own for
 * each battle, with heroes that Heroes() draws from the seed, runs it frame by frame and adds the
 * outcome to a Result. These sums are printed as one line a stage and also gathered into one line
 * a chapter.
 */
#include "tools/balance/play.h"

#include <fmt/format.h>

#include "battle/stage/clock.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "samples/battle.h"
#include "samples/sample.h"
#include "tables/character.h"
#include "tables/stage.h"
#include "tables/table_data_manager.h"

namespace {
// Heroes who can be had by then, others with each seed; first the team of five, then who stands aside.
std::vector<CharacterType> Heroes(const Arrival& player, uint64_t seed) {
  Random random(seed);
  std::vector<CharacterType> heroes;
  // Takes the list by value, because it strikes out the heroes who were already chosen. So nobody
  // is drawn twice, and a list with nobody left adds no one.
  const auto add = [&](std::vector<CharacterType> from) {
    std::erase_if(from,
                  [&](CharacterType hero) { return std::find(heroes.begin(), heroes.end(), hero) != heroes.end(); });
    if (!from.empty()) heroes.push_back(random.Pick(from));
  };
  const Table_Character& table = *Table_Character::Instance();
  // The five members come first and in the order of the team, as Play() splits the list after the
  // fifth and gives member i the awakening of place i.
  for (int i = 0; i < 5; ++i) add(table.GetCharacterList(Member(player.awake, i).tier));
  // `owned` is a share of all heroes: with 0.5 and 20 heroes, the list grows to 10. It must not be
  // above 1, or the loop would wait for heroes that don't exist.
  const std::vector<CharacterType> all = table.GetCharacterTypeList();
  while (double(heroes.size()) < player.owned * double(all.size())) add(all);
  return heroes;
}

struct Result {
  int won = 0, lost = 0;
  double wall = 0;              // left by those who won; all are sums
  double time = 0, killed = 0;  // reached by those who lost
};

void Play(const Arrival& player, BotSkill bot, uint64_t seed, Result& result) {
  World world;
  // Seeded before the battle is built, so that whatever draws from world.random on the way repeats
  // with the seed.
  world.random.Seed(seed);
  Need<TableDataManager>(world);
  // `others` has to be copied before `team` is cut to five, as it takes everyone from the sixth
  // on.
  std::vector<CharacterType> team = Heroes(player, seed), others(team.begin() + 5, team.end());
  team.resize(5);
  std::vector<int> awakenings;
  for (int i = 0; i < 5; ++i) awakenings.push_back(Member(player.awake, i).awake);
  BuildBattle(world,
              {.deck = team,
               .level = player.hero,
               .talents = player.talent,
               .bot = bot,
               .awakenings = awakenings,
               .others = others,
               .othersLevel = player.others},
              {.chapterNo = player.chapter, .stageNo = player.stage});
  const InGameStage& stage = *InGameStage::Instance();
  const float longest = float(stage.Info->Time) * 4;  // a boss that never falls
  while (!stage.IsOver && world.time.game < longest) world.Frame(1 / 60.);
  const float wall = stage.Wall->HP().HPRatio();
  // A battle that is still running at the time limit counts as lost, even if the wall stands.
  if (stage.IsOver && wall > 0) {
    ++result.won;
    result.wall += wall;
  } else {
    ++result.lost;
    // Shares of the stage's time and of its monsters, so that stages of different length can be
    // added up for a chapter.
    result.time += stage.Time->CurrentTime / float(stage.Info->Time);
    result.killed += double(stage.Spawner->KillCount) / stage.Spawner->AllMonsterCount;
  }
}
}  // namespace

void PlayStages(const std::vector<Arrival>& arrivals, int seeds, const std::string& only) {
  // The order is that of the printed columns, and the sensible player must stay at index 1, where
  // `print` looks for him.
  constexpr BotSkill players[] = {BotSkill::Careless, BotSkill::Sensible, BotSkill::Expert};
  const TemporaryFolders folders;
  const LogListener quiet([](LogLevel level, std::string_view) { return level != LogLevel::Error; });
  // Turns a sum into a mean: 7 won of 10 give 70%. A count of 0 gives "-", for example the wall of
  // somebody who never won.
  const auto percent = [](double sum, int count) { return count ? fmt::format("{:.0f}%", sum * 100 / count) : "-"; };
  constexpr const char* columns = "{:>7} {:>5} {:>4} {:>6} | {:>8} {:>8} {:>6} | {:>4} | {:>4} {:>6}\n";
  fmt::print("{:32}won by players who are | the sensible one: wall | time, kills at a defeat\n", "");
  fmt::print(columns, "stage", "day", "hero", "talent", "careless", "sensible", "expert", "", "", "");
  std::map<int, std::array<Result, 3>> chapters;
  const auto print = [&](const std::string& name, const Arrival& player, const std::array<Result, 3>& results) {
    const auto won = [&](int kind) {
      return percent(results[size_t(kind)].won, results[size_t(kind)].won + results[size_t(kind)].lost);
    };
    const Result& sensible = results[1];
    fmt::print(columns, name, fmt::format("{:.1f}", player.day), player.hero, player.talent, won(0), won(1), won(2),
               percent(sensible.wall, sensible.won), percent(sensible.time, sensible.lost),
               percent(sensible.killed, sensible.lost));
    // Shows each line at once, while the next stages are still being played.
    std::fflush(stdout);
  };
  for (size_t i = 0; i < arrivals.size(); ++i) {
    const Arrival& player = arrivals[i];
    const std::string chapter = fmt::format("{}-", player.chapter), name = fmt::format("{}{}", chapter, player.stage);
    // Compares whole names, so "2-" selects chapter 2 but neither "12-" nor "21-".
    if (!only.empty() && only != name && only != chapter) continue;
    std::array<Result, 3> results;
    for (size_t kind = 0; kind < results.size(); ++kind) {
      // All kinds play the same seeds and so get the same heroes; only their skill differs.
      for (int seed = 1; seed <= seeds; ++seed) Play(player, players[kind], uint64_t(seed), results[kind]);
      Result& sum = chapters[player.chapter][kind];
      sum.won += results[kind].won, sum.lost += results[kind].lost;
      sum.wall += results[kind].wall, sum.time += results[kind].time, sum.killed += results[kind].killed;
    }
    print(name, player, results);
    // The chapter's line follows its last stage, so the arrivals must be ordered by chapter. Its
    // day, hero and talent are those of that last stage. It is left out when a single stage was
    // asked for.
    if (only != name && (i + 1 == arrivals.size() || arrivals[i + 1].chapter != player.chapter))
      print("chapter", player, chapters[player.chapter]);
  }
}
