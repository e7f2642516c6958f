/*
 * Measures how strong the heroes are and prints tables of it. CompareHeroes lets each hero fight
 * alone against a boss, a row and a crowd, and compares step 3 with three heroes of step 2 and
 * with the median of the tier. If players are asked for, CompareInTeams adds how often teams win
 * with each hero and how much the active skills of legends destroy. The measurements build a
 * BotGame, then write the deck into the global user data and then begin the battle; this order
 * must stay, because each step works on what the one before has set up.
 */
#include "tools/balance/hero_comparison.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numeric>

#include "battle/actors/hero.h"
#include "battle/actors/monster.h"
#include "battle/board/board.h"
#include "battle/stage/clock.h"
#include "battle/stage/managers.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "foundation/values/game_random.h"
#include "playerdata/owned/hero_data.h"
#include "players/battle.h"
#include "tables/character.h"
#include "tables/stage_number.h"
#include "tools/balance/player_simulation.h"
#include "tools/balance/processes.h"

namespace {
constexpr double frameTime = 1 / 60.;  // seconds
constexpr int highestStep = 3;

// The order also sets the columns: the tables go through the formations in it, under headings that
// name boss, row and crowd.
#define FORMATIONS(X) X(Boss, 0) X(Row, 1) X(Crowd, 2)
ENUM(Formation, uint8_t, FORMATIONS)
using ByFormation = EnumArray<Formation, float>;

// ---- one hero alone ----

// Monsters that walk towards the wall, and start again from the top before they reach it. A boss and a row of monsters
// never lose health. Dead monsters of a crowd are replaced.
class MonsterGroup {
 public:
  // Needs a battle that has begun, since the spawner and the wall come from the stage. A crowd is
  // first scattered over the whole way down to the wall, while later replacements enter at the
  // top.
  MonsterGroup(Formation formation, float health) : formation_(formation), health_(health) {
    monsters_.resize(formation == Formation::Boss ? 1 : formation == Formation::Row ? 7 : 35);
    for (size_t i = 0; i < monsters_.size(); ++i) Spawn(i, formation == Formation::Crowd ? GetEndY() : startY);
  }
  void Frame() {
    for (size_t i = 0; i < monsters_.size(); ++i) {
      MonsterController* monster = monsters_[i].Get();
      if (!monster || !monster->IsAlive()) {
        // Also catches a spawn that gave no monster: its handle is empty, so the place is tried
        // again in the next frame.
        Spawn(i, startY);
      } else {
        // Refilling in every frame means that a boss or a row has to outlast the damage of a
        // single frame only.
        if (formation_ != Formation::Crowd) monster->HP->CurHP = monster->HP->MaxHP;
        if (monster->GetFeetPosition().y < GetEndY())
          monster->Owner().SetWorldPosition({monster->GetFeetPosition().x, startY});
      }
    }
  }
  float Health() const {
    float sum = 0;
    for (const Handle<MonsterController>& monster : monsters_)
      if (monster && monster->IsAlive()) sum += monster->HP->CurHP;
    return sum;
  }

 private:
  // Both positions are within the reach of the heroes.
  static constexpr float startY = 3.6f;
  static float GetEndY() { return InGameStage::Instance()->Wall->GetFrontY() + 0.95f; }

  void Spawn(size_t i, float lowestY) {
    InGameMonsterSpawnController& spawner = *InGameStage::Instance()->Spawner;
    Vec2 position{0, startY};
    // Seven monsters stand 1.1 apart around the middle: index 0 at -3.3, index 3 at 0, index 6 at
    // 3.3.
    if (formation_ == Formation::Row) position.x = float(i) * 1.1f - 3.3f;
    if (formation_ == Formation::Crowd)
      position = {GetRandom().Float(-3.6f, 3.6f), GetRandom().Float(lowestY, startY + 2)};
    // Health from the table makes the boss the last boss. Otherwise the index goes round eight
    // numbers: index 9 gives First + 1, and a boss with a set health is First.
    const int no =
        formation_ == Formation::Boss && health_ <= 0 ? MonsterNumber::LastBoss : MonsterNumber::First + int(i) % 8;
    MonsterController* monster =
        spawner.GenerateMonster({spawner.GetGenerateMonsterType(no), no, position, formation_ == Formation::Boss});
    monsters_[i] = monster;
    if (monster) SetHealth(*monster);
  }
  void SetHealth(MonsterController& monster) const {
    // Without a set health the monster keeps what the spawner gave it. For a boss or a row the
    // positive number is just a switch to a million; its size matters for a crowd alone.
    if (health_ > 0) monster.HP->CurHP = monster.HP->MaxHP = formation_ == Formation::Crowd ? health_ : 1e6f;
  }
  Formation formation_;
  float health_;  // health of each monster of a crowd; 0: the health from the stage's table
  std::vector<Handle<MonsterController>> monsters_;
};

struct DamageTest {
  CharacterType hero;
  int step, count;
  Formation formation;
};

// The health of a monster that survives 50 hits by a typical hero of this tier, as ordinary monsters in the stages do.
float GetTestHealth(CharacterType hero) {
  // Heroes of one tier meet the same crowd, whatever their own damage is. If the tier has damages
  // of 10 and 20, the health is 50 * 30 / 2 = 750.
  constexpr float hits = 50;
  const Table_Character& heroes = *Table_Character::Instance();
  const Tier tier = heroes.GetCharacterData(hero)->Tier;
  float sum = 0, count = 0;
  for (const CharacterType other : heroes.GetCharacterTypeList())
    if (const CharacterData* row = heroes.GetCharacterData(other); row->Tier == tier) sum += row->Damage, ++count;
  return hits * sum / count;
}

// Begins a battle without waves, time limit and heroes.
InGameStage& BeginEmptyBattle(BotGame& game, BattleSetup setup) {
  // The deck is set before this call, while heroes and monsters are placed after it, as the board
  // is cleared here.
  BeginBattle(game.world, setup, BotSkill::None);
  InGameStage& stage = *InGameStage::Instance();
  stage.Spawner->SetEnabled(false);
  stage.Time->SetEnabled(false);
  stage.Board->Clear();
  return stage;
}

// Writes level and awakening straight into the user data, so a hero that the player has not
// collected can fight as well. It has to run after the BotGame is built and before the battle
// begins.
void SetDeck(const std::vector<CharacterType>& deck, int level, int awakening) {
  UserHeroData& heroes = UserDataManager::UserHeroData;
  UserHeroData::Deck& slots = heroes.HeroDeckDictionary[heroes.CurrentDeckNo];
  slots.clear();
  for (const CharacterType hero : deck) {
    heroes.HeroCardLevelDictionary[hero] = level;
    heroes.HeroCardAwakeDictionary[hero] = awakening;
    // The size is read before the new entry exists, so slots are numbered from 1.
    slots[int(slots.size()) + 1] = hero;
  }
}

// Returns the damage per second.
float MeasureDamage(const DamageTest& test, uint64_t seed) {
  constexpr double warmUpTime = 3, testTime = 60;
  BotGame game(seed);
  SetDeck({test.hero}, 1, 0);
  const InGameStage& stage = BeginEmptyBattle(game, {.chapterNo = 1, .stageNo = 5});
  MonsterGroup monsters(test.formation, GetTestHealth(test.hero));
  // Places the heroes side by side around the middle: three stand at -1.4, 0 and 1.4, a single one
  // at 0.
  for (int i = 0; i < test.count; ++i)
    InGameCharacterManager::Instance()->Generate(test.hero, test.step,
                                                 {1.4f * float(i) - 0.7f * float(test.count - 1), -6});
  float damageBefore = 0;
  for (double time = 0; time < warmUpTime + testTime; time += frameTime) {
    // Overwritten until the warm-up is over, so it ends up with the damage done by then. If that
    // is 300 and the final number 6300, the result is 6000 / 60 = 100 a second.
    if (time < warmUpTime) damageBefore = stage.Board->GetCharacterDamage(test.hero);
    monsters.Frame();
    game.world.PlayFrame(frameTime);
  }
  return (stage.Board->GetCharacterDamage(test.hero) - damageBefore) / float(testTime);
}

struct DamageResult {
  float damage = 0;
  FIELDS(damage)
};

struct HeroDamage {
  std::array<ByFormation, highestStep> alone{};  // by step
  ByFormation threeOfStep2{};                    // three heroes of step 2, which merge into one of step 3
};

// Sorts its own copy and needs at least one value. An even number of values gives the mean of the
// middle two: 1, 2, 4, 9 gives 3.
float Median(std::vector<float> values) {
  std::ranges::sort(values);
  const size_t half = values.size() / 2;
  return values.size() % 2 ? values[half] : (values[half - 1] + values[half]) / 2;
}

std::vector<CharacterType> GetHeroesOfTier(Tier tier) {
  std::vector<CharacterType> heroes;
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList())
    if (Table_Character::Instance()->GetCharacterData(hero)->Tier == tier) heroes.push_back(hero);
  return heroes;
}

std::map<CharacterType, HeroDamage> MeasureAllHeroes() {
  // Twelve tests for each hero: in each of three formations the three steps alone, and then three
  // heroes of step 2 together.
  std::vector<DamageTest> tests;
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList())
    for (const Formation formation : enumValues<Formation>) {
      for (int step = 1; step <= highestStep; ++step) tests.push_back({hero, step, 1, formation});
      tests.push_back({hero, 2, 3, formation});
    }
  std::map<CharacterType, HeroDamage> damages;
  RunApart<DamageResult>(
      tests.size(), [&](size_t no) { return DamageResult{MeasureDamage(tests[no], no + 1)}; },
      [&](size_t no, const DamageResult& result) {
        // The number of the job leads back to its test, so the order in which results come in does
        // not matter. A count above 1 marks the test with three heroes; the others are stored by
        // step, with step 1 at index 0.
        const DamageTest& test = tests[no];
        HeroDamage& hero = damages[test.hero];
        (test.count > 1 ? hero.threeOfStep2 : hero.alone[size_t(test.step - 1)])[test.formation] = result.damage;
      });
  return damages;
}

// ---- heroes in teams ----

struct TeamAverage {
  int heroes = 0;
  int level = 0, awakening = 0;  // mean values
};

TeamAverage MeasureTeam() {
  // Reads the global user data, so it has to run while the player's own deck is still in place,
  // before SetDeck.
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  TeamAverage team;
  for (const auto& [slot, hero] : heroes.GetDeck()) {
    ++team.heroes;
    team.level += heroes.GetHeroCardLevel(hero), team.awakening += heroes.GetHeroCardAwakeLevel(hero);
  }
  // Whole numbers round down: levels 7, 8 and 8 give 7. An empty deck keeps its zeros.
  if (team.heroes) team.level /= team.heroes, team.awakening /= team.heroes;
  return team;
}

BattleSetup MakeSetup(const ReachedStage& arrival) {
  return {.chapterNo = Function::GetChapterNo(arrival.level), .stageNo = Function::GetStageNo(arrival.level)};
}

// Fights with the player's own team, in which `hero` replaces one of the others. All heroes get the mean level of the
// team.
BattleResult FightWithHero(CharacterType hero, const ReachedStage& arrival, uint64_t seed) {
  BotGame game(seed, arrival.snapshot);
  const TeamAverage team = MeasureTeam();
  std::vector<CharacterType> deck;
  for (const auto& [slot, other] : UserDataManager::UserHeroData.GetDeck()) deck.push_back(other);
  // The seed also picks who has to leave. CompareInTeams passes the number of the arrival, so at
  // one arrival the newcomers replace the same hero and fight with the same luck. A hero who is
  // already in the team replaces nobody.
  if (!deck.empty() && std::ranges::find(deck, hero) == deck.end()) deck[seed % deck.size()] = hero;
  SetDeck(deck, team.level, team.awakening);
  return game.Battle(MakeSetup(arrival), BotSkill::Sensible);
}

// Returns the part of the monsters' health that the active skill of a legend destroys.
float MeasureActiveSkill(CharacterType hero, const ReachedStage& arrival, int awakening, Formation formation) {
  constexpr double testTime = 14;
  BotGame game(1, arrival.snapshot);
  // The level is worked out from the player's deck before SetDeck replaces that deck with the
  // legend alone.
  SetDeck({hero}, MeasureTeam().level, awakening);
  const InGameStage& stage = BeginEmptyBattle(game, MakeSetup(arrival));
  // Health 0 means the values of the stage's table. Frame is not called for this group, so nothing
  // is refilled or replaced and the damage can be set against one fixed total.
  const MonsterGroup monsters(formation, 0);
  CharacterController* legend = InGameCharacterManager::Instance()->Generate(hero, 1, {0, -6});
  // Starts the skill by hand and then switches the attack off, so that ordinary hits during the
  // test do not add to the damage.
  legend->Attack->GenerateActiveSkill();
  legend->Attack->SetEnabled(false);
  // Taken before the first frame is played, because the sum covers the monsters still alive and
  // would shrink with the damage.
  const float totalHealth = monsters.Health();
  for (double time = 0; time < testTime; time += frameTime) game.world.PlayFrame(frameTime);
  return stage.Board->GetCharacterDamage(hero) / totalHealth;
}

std::string CompareInTeams(int playerCount, const Habits& habits) {
  constexpr int interval = 3;  // only every third stage is used, to save time
  std::vector<ReachedStage> arrivals, fifthStages;
  RunApart<SimulationResult>(
      size_t(playerCount),
      [&](size_t no) { return SimulatePlayer(7000 + no, BotSkill::Sensible, habits, untilAllStagesAreWon); },
      [&](size_t no, const SimulationResult& simulation) {
        for (const ReachedStage& arrival : simulation.reachedStages) {
          // Adding the player's number shifts the choice, so that the players together cover more
          // stages: player 0 gives levels like 21 and 24, player 1 gives 20 and 23.
          if (MakeSetup(arrival).chapterNo > 1 && (arrival.level + int(no)) % interval == 0)
            arrivals.push_back(arrival);
          // Not thinned out, and chapter 1 counts here, too.
          if (MakeSetup(arrival).stageNo == 5) fifthStages.push_back(arrival);
        }
      });
  const std::vector<CharacterType> heroes = Table_Character::Instance()->GetCharacterTypeList();
  std::map<CharacterType, int> winCounts;
  RunApart<BattleResult>(
      heroes.size() * arrivals.size(),
      [&](size_t no) {
        // One number stands for a pair of hero and arrival. With 40 heroes, job 85 is hero 5 at
        // arrival 2; the callback below has to take the hero apart in the same way.
        return FightWithHero(heroes[no % heroes.size()], arrivals[no / heroes.size()], no / heroes.size());
      },
      [&](size_t no, const BattleResult& fight) { winCounts[heroes[no % heroes.size()]] += fight.isWon; });
  std::string text = fmt::format("\nbattles won with this hero in the team, % of {}", arrivals.size());
  for (const Tier tier : enumValues<Tier>) {
    text += fmt::format("\n  {:<8}", Name(tier));
    for (const CharacterType hero : GetHeroesOfTier(tier))
      text +=
          fmt::format("{} {:.0f}  ", Name(hero), 100. * winCounts[hero] / double(std::max<size_t>(1, arrivals.size())));
  }
  text +=
      "\n\ndamage of an active skill, % of the health of a crowd and of a last boss, each without and with all "
      "awakenings";
  for (const CharacterType hero : GetHeroesOfTier(Tier::Legend)) {
    // Index 0 and 1 are the crowd without and with awakenings, 2 and 3 the last boss likewise,
    // which is the order in the heading. A chapter appears once an arrival fills all four lists,
    // so Median gets no empty one.
    std::map<int, std::array<std::vector<float>, 4>> ratiosByChapter;
    for (const ReachedStage& arrival : fifthStages)
      for (size_t i = 0; i < 4; ++i)
        ratiosByChapter[MakeSetup(arrival).chapterNo][i].push_back(
            MeasureActiveSkill(hero, arrival, i % 2 ? 4 : 0, i < 2 ? Formation::Crowd : Formation::Boss));
    text += fmt::format("\n  {:<10}", Name(hero));
    for (const auto& [chapter, ratios] : ratiosByChapter)
      text += fmt::format("chapter {}: {:.0f}, {:.0f}; {:.0f}, {:.0f}   ", chapter, 100 * Median(ratios[0]),
                          100 * Median(ratios[1]), 100 * Median(ratios[2]), 100 * Median(ratios[3]));
  }
  return text + "\n";
}
}  // namespace

std::string CompareHeroes(int playerCount, const Habits& habits) {
  // The widths belong together: a name takes 22 characters, a step three columns of 8, a
  // comparison three columns of 7. The rows below have to keep to them.
  std::string text = fmt::format("{:<22}{:^24}{:^24}{:^24}{:^21}{:^21}\n{:<22}", "damage per second", "step 1",
                                 "step 2", "step 3", "3 : three of step 2", "3 : tier's median", "");
  for (int i = 0; i < 5; ++i) text += i < 3 ? "    boss     row   crowd" : "   boss    row  crowd";
  const std::map<CharacterType, HeroDamage> damages = MeasureAllHeroes();
  for (const Tier tier : enumValues<Tier>) {
    const std::vector<CharacterType> heroes = GetHeroesOfTier(tier);
    ByFormation medians;
    for (const Formation formation : enumValues<Formation>) {
      std::vector<float> values;
      // The yardstick of a tier is its heroes at step 3, separately for each formation, with the
      // hero itself among them.
      for (const CharacterType hero : heroes) values.push_back(damages.at(hero).alone[highestStep - 1][formation]);
      medians[formation] = Median(values);
    }
    text += fmt::format("\n{}", Name(tier));
    for (const CharacterType hero : heroes) {
      const HeroDamage& heroDamage = damages.at(hero);
      text += fmt::format("\n  {:<20}", Name(hero));
      for (const ByFormation& damage : heroDamage.alone)
        for (const float value : damage) text += fmt::format("{:>8.0f}", value);
      float product = 1;
      // Compared first with three heroes of step 2: 1.20 means that one hero of step 3 does 20 %
      // more damage than those three side by side.
      const ByFormation& topStepDamage = heroDamage.alone[highestStep - 1];
      for (const Formation formation : enumValues<Formation>)
        text += fmt::format("{:>7.2f}", topStepDamage[formation] / heroDamage.threeOfStep2[formation]);
      for (const Formation formation : enumValues<Formation>) {
        text += fmt::format("{:>7.2f}", topStepDamage[formation] / medians[formation]);
        product *= topStepDamage[formation] / medians[formation];
      }
      // The cube root of the three ratios' product is their geometric mean, so strength in one
      // formation can make up for weakness in another: 2, 1 and 0.5 give 1.00.
      text += fmt::format("  {:>5.2f}", std::cbrt(product));
    }
  }
  text += "\n";
  // Without players the battles in teams are skipped and the text ends with the table.
  if (playerCount > 0) text += CompareInTeams(playerCount, habits);
  return text;
}
