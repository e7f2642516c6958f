/*
 * Measures how strong each hero is and puts the numbers into one text. TryAll lets heroes fight
 * alone against a Horde that is kept supplied, and CompareHeroes sets these rates side by side.
 * With lives above 0, CompareInTeams simulates players first, then puts heroes into the teams
 * these players had on arriving at a stage, and fires the finishers of legends. Every trial builds
 * its own BotGame before it touches a deck or a stage, since both are reached through global
 * state. RunApart hands answers back with the number of their trial, from which the collecting
 * code finds the hero again.
 */
#include "tools/balance/heroes.h"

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
#include "foundation/values/chance.h"
#include "playerdata/owned/hero_data.h"
#include "players/battle.h"
#include "tables/character.h"
#include "tables/stage_number.h"
#include "tools/balance/apart.h"
#include "tools/balance/life.h"

namespace {
constexpr double kFrame = 1 / 60.;
constexpr int kTop = 3;  // stars

// CompareHeroes writes the headings boss, row and crowd as plain text and prints the values in the
// order of the members, so a new or moved member needs new headings.
#define FOES(X) X(Boss, 0) X(Row, 1) X(Crowd, 2)
ENUM(Foes, uint8_t, FOES)
using ByFoes = PerMember<Foes, float>;

// ---- alone on the field ----

// Monsters who walk down again and again. Neither a boss nor a row ever falls; who falls in a crowd is followed by
// another one.
class Horde {
 public:
  // Needs a battle that has begun, because Enter uses the stage's spawner and wall. A crowd is
  // strewn over the whole way at once, so the hero doesn't have to wait for the field to fill; a
  // boss and a row start at the top.
  Horde(Foes foes, float health) : foes_(foes), health_(health) {
    monsters_.resize(foes == Foes::Boss ? 1 : foes == Foes::Row ? 7 : 35);
    for (size_t i = 0; i < monsters_.size(); ++i) Enter(i, foes == Foes::Crowd ? End() : kBegin);
  }
  // Has to run once before each frame of the world. A place whose monster is dead or gone is
  // filled again from the top, so the number of places stays the same.
  void Frame() {
    for (size_t i = 0; i < monsters_.size(); ++i) {
      MonsterController* monster = monsters_[i].Get();
      if (!monster || !monster->IsLive()) {
        Enter(i, kBegin);
      } else {
        // Boss and row are healed each frame, so the hero's blows don't add up and he keeps the
        // same targets for the whole trial.
        if (foes_ != Foes::Crowd) monster->HP->CurHP = monster->HP->MaxHP;
        // Monsters walk towards smaller y. Whoever passes the end goes back to the top in his own
        // column, before he gets to the wall.
        if (monster->Feet().y < End()) monster->Owner().SetWorldPosition({monster->Feet().x, kBegin});
      }
    }
  }
  float Health() const {
    float sum = 0;
    for (const Handle<MonsterController>& monster : monsters_)
      if (monster && monster->IsLive()) sum += monster->HP->CurHP;
    return sum;
  }

 private:
  // Of their way: within reach, and before the wall.
  static constexpr float kBegin = 3.6f;
  static float End() { return InGameStage::Instance()->Wall->Front() + 0.95f; }

  // `lowest` matters for a crowd alone: it is the lower end of the random height, whose upper end
  // is 5.6. The seven of a row stand 1.1 apart, from x = -3.3 to 6 * 1.1 - 3.3 = 3.3. The last
  // boss comes when a single boss keeps the stage's health; otherwise the number runs through
  // eight kinds by place.
  void Enter(size_t i, float lowest) {
    InGameMonsterSpawnController& spawner = *InGameStage::Instance()->Spawner;
    Vec2 place{0, kBegin};
    if (foes_ == Foes::Row) place.x = float(i) * 1.1f - 3.3f;
    if (foes_ == Foes::Crowd) place = {GetRandom().Float(-3.6f, 3.6f), GetRandom().Float(lowest, kBegin + 2)};
    const int no = foes_ == Foes::Boss && health_ <= 0 ? MonsterNumber::LastBoss : MonsterNumber::First + int(i) % 8;
    MonsterController* monster =
        spawner.GenerateMonster({spawner.GetGenerateMonsterType(no), no, place, foes_ == Foes::Boss});
    monsters_[i] = monster;
    if (monster) SetHealth(*monster);
  }
  // Only a crowd gets the health that was asked for, since there the kills count. Boss and row get
  // a million, far more than they should lose between two healings.
  void SetHealth(MonsterController& monster) const {
    if (health_ > 0) monster.HP->CurHP = monster.HP->MaxHP = foes_ == Foes::Crowd ? health_ : 1e6f;
  }
  Foes foes_;
  float health_;  // 0: what the stage gives them
  std::vector<Handle<MonsterController>> monsters_;
};

struct Trial {
  CharacterType hero;
  int step, count;
  Foes foes;
};

// So many blows of a hero without awakenings and relics an ordinary monster bears in the stages.
float HealthFor(CharacterType hero) {
  // The mean runs over the tier and includes the hero himself, so `count` isn't 0. Damages of 10,
  // 20 and 30 give 50 * 60 / 3 = 1000. All heroes of a tier meet the same health, which keeps
  // their results comparable.
  constexpr float blows = 50;
  const Table_Character& heroes = *Table_Character::Instance();
  const Tier tier = heroes.GetCharacterData(hero)->Tier;
  float sum = 0, count = 0;
  for (const CharacterType other : heroes.GetCharacterTypeList())
    if (const CharacterData* row = heroes.GetCharacterData(other); row->Tier == tier) sum += row->Damage, ++count;
  return blows * sum / count;
}

// A battle without waves and clock, and nobody on the board.
InGameStage& Clear(BotGame& game, BattleSetup call) {
  // The battle must begin first, as the lines below switch off parts of the running stage.
  // Clearing the board leaves only those heroes on it whom the trial generates itself.
  BeginBattle(game.world, call, BotSkill::None);
  InGameStage& stage = *InGameStage::Instance();
  stage.Spawner->SetEnabled(false);
  stage.Time->SetEnabled(false);
  stage.Board->Clear();
  return stage;
}

// Overwrites the current deck, and the level and awakening of each hero in it, in the global
// player data. So it belongs after the BotGame is built and before the battle begins. Slots count
// from 1.
void SetDeck(const std::vector<CharacterType>& deck, int level, int awakening) {
  UserHeroData& heroes = UserDataManager::UserHeroData;
  UserHeroData::Deck& slots = heroes.HeroDeckDictionary[heroes.CurrentDeckNo];
  slots.clear();
  for (const CharacterType hero : deck) {
    heroes.HeroCardLevelDictionary[hero] = level;
    heroes.HeroCardAwakeDictionary[hero] = awakening;
    slots[int(slots.size()) + 1] = hero;
  }
}

// Damage a second.
float Try(const Trial& trial, uint64_t seed) {
  // The first three seconds are a run-up: `first` is renewed until they are over and then stays.
  // With 500 damage by then and 12500 at the end, the result is (12500 - 500) / 60 = 200.
  constexpr double before = 3, length = 60;
  BotGame game(seed);
  SetDeck({trial.hero}, 1, 0);
  const InGameStage& stage = Clear(game, {.chapterNo = 1, .stageNo = 5});
  Horde horde(trial.foes, HealthFor(trial.hero));
  // Copies stand 1.4 apart around the middle: three at x = -1.4, 0 and 1.4, a single one at 0.
  for (int i = 0; i < trial.count; ++i)
    InGameCharacterManager::Instance()->Generate(trial.hero, trial.step,
                                                 {1.4f * float(i) - 0.7f * float(trial.count - 1), -6});
  float first = 0;
  for (double time = 0; time < before + length; time += kFrame) {
    if (time < before) first = stage.Board->GetCharacterDamage(trial.hero);
    horde.Frame();
    game.world.Frame(kFrame);
  }
  return (stage.Board->GetCharacterDamage(trial.hero) - first) / float(length);
}

struct Answer {
  float value = 0;
  FIELDS(value)
};

struct Worth {
  std::array<ByFoes, kTop> alone{};  // by stars
  ByFoes three{};                    // second stars together
};

// Takes a copy, because it sorts. There must be at least one value. For 3, 9, 5, 7 it gives (5 +
// 7) / 2 = 6.
float Median(std::vector<float> values) {
  std::ranges::sort(values);
  const size_t half = values.size() / 2;
  return values.size() % 2 ? values[half] : (values[half - 1] + values[half]) / 2;
}

std::vector<CharacterType> HeroesOf(Tier tier) {
  std::vector<CharacterType> heroes;
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList())
    if (Table_Character::Instance()->GetCharacterData(hero)->Tier == tier) heroes.push_back(hero);
  return heroes;
}

// Makes twelve trials for each hero: against each kind of foes three steps alone, and three copies
// of step 2. The seed is the trial's number plus one, so the same list of heroes gets the same
// seeds in each run, while a new hero shifts those of the heroes after him.
std::map<CharacterType, Worth> TryAll() {
  std::vector<Trial> trials;
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList())
    for (const Foes foes : members<Foes>) {
      for (int step = 1; step <= kTop; ++step) trials.push_back({hero, step, 1, foes});
      trials.push_back({hero, 2, 3, foes});
    }
  std::map<CharacterType, Worth> worth;
  RunApart<Answer>(
      trials.size(), [&](size_t no) { return Answer{Try(trials[no], no + 1)}; },
      [&](size_t no, const Answer& answer) {
        const Trial& trial = trials[no];
        Worth& hero = worth[trial.hero];
        (trial.count > 1 ? hero.three : hero.alone[size_t(trial.step - 1)])[trial.foes] = answer.value;
      });
  return worth;
}

// ---- with others ----

struct Team {
  int heroes = 0;
  int level = 0, awakening = 0;  // on an average
};

// Reads the deck that is set at the moment, so it must run before SetDeck replaces it. The
// averages are cut to whole numbers: levels 10, 11 and 13 give 11. An empty deck leaves zeros.
Team MeasureTeam() {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  Team team;
  for (const auto& [slot, hero] : heroes.GetDeck()) {
    ++team.heroes;
    team.level += heroes.GetHeroCardLevel(hero), team.awakening += heroes.GetHeroCardAwakeLevel(hero);
  }
  if (team.heroes) team.level /= team.heroes, team.awakening /= team.heroes;
  return team;
}

BattleSetup CallOf(const Arrival& arrival) {
  return {.chapterNo = Function::GetChapterNo(arrival.level), .stageNo = Function::GetStageNo(arrival.level)};
}

// The player's own team, in which he takes the place of one of the others, and is as strong as they are.
Fight Join(CharacterType hero, const Arrival& arrival, uint64_t seed) {
  // The seed is the arrival's number, the same for all heroes, so they meet the same battle and
  // replace the same member: seed 7 and five members give index 2. If the hero is in the team
  // already, nobody leaves, but the levels are still evened out.
  BotGame game(seed, arrival.player);
  const Team team = MeasureTeam();
  std::vector<CharacterType> deck;
  for (const auto& [slot, other] : UserDataManager::UserHeroData.GetDeck()) deck.push_back(other);
  if (!deck.empty() && std::ranges::find(deck, hero) == deck.end()) deck[seed % deck.size()] = hero;
  SetDeck(deck, team.level, team.awakening);
  return game.Battle(CallOf(arrival), BotSkill::Sensible);
}

// Which part of the health of a stage's monsters a legend's finisher takes.
float Finish(CharacterType hero, const Arrival& arrival, int awakening, Foes foes) {
  constexpr double length = 14;
  BotGame game(1, arrival.player);
  // The level is taken from the player's own team, as the argument is worked out before SetDeck
  // changes the deck.
  SetDeck({hero}, MeasureTeam().level, awakening);
  const InGameStage& stage = Clear(game, CallOf(arrival));
  // Health 0 keeps what the stage gives. Horde::Frame isn't called here, so nobody is healed or
  // replaced and the share refers to one fixed group.
  const Horde horde(foes, 0);
  CharacterController* legend = InGameCharacterManager::Instance()->Generate(hero, 1, {0, -6});
  // The skill is fired once, then the attack is switched off, so that ordinary blows don't count
  // as the finisher's damage. The full health is summed up before any time passes.
  legend->Attack->GenerateActiveSkill();
  legend->Attack->SetEnabled(false);
  const float all = horde.Health();
  for (double time = 0; time < length; time += kFrame) game.world.Frame(kFrame);
  return stage.Board->GetCharacterDamage(hero) / all;
}

std::string CompareInTeams(int lives, const Habits& habits) {
  constexpr int third = 3;  // of all arrivals
  std::vector<Arrival> arrivals, finals;
  RunApart<SimulationResult>(
      size_t(lives), [&](size_t no) { return SimulatePlayer(7000 + no, BotSkill::Sensible, habits, kBehindAll); },
      [&](size_t no, const SimulationResult& life) {
        for (const Arrival& arrival : life.arrivals) {
          // Keeps a third of the levels and shifts the choice with each life, so that together
          // they cover more stages: of levels 10, 11 and 12, life 0 keeps 12, life 1 keeps 11 and
          // life 2 keeps 10.
          if (CallOf(arrival).chapterNo > 1 && (arrival.level + int(no)) % third == 0) arrivals.push_back(arrival);
          if (CallOf(arrival).stageNo == 5) finals.push_back(arrival);
        }
      });
  const std::vector<CharacterType> heroes = Table_Character::Instance()->GetCharacterTypeList();
  std::map<CharacterType, int> won;
  // One number stands for a pair of hero and arrival. With 20 heroes, number 47 is hero 7 at
  // arrival 2. Both lambdas must split it alike.
  RunApart<Fight>(
      heroes.size() * arrivals.size(),
      [&](size_t no) { return Join(heroes[no % heroes.size()], arrivals[no / heroes.size()], no / heroes.size()); },
      [&](size_t no, const Fight& fight) { won[heroes[no % heroes.size()]] += fight.isWon; });
  std::string text = fmt::format("\nwon in a team, % of {} battles", arrivals.size());
  for (const Tier tier : members<Tier>) {
    text += fmt::format("\n  {:<8}", Name(tier));
    for (const CharacterType hero : HeroesOf(tier))
      text += fmt::format("{} {:.0f}  ", Name(hero), 100. * won[hero] / double(std::max<size_t>(1, arrivals.size())));
  }
  text += "\n\na finisher takes, % of the health of a crowd and of a last boss, each without and with all awakenings";
  for (const CharacterType hero : HeroesOf(Tier::Legend)) {
    // The four places are crowd without and with awakenings, then last boss without and with them.
    // A chapter gets its entry only with a first value, so Median doesn't meet an empty list.
    std::map<int, std::array<std::vector<float>, 4>> shares;  // by chapter
    for (const Arrival& arrival : finals)
      for (size_t i = 0; i < 4; ++i)
        shares[CallOf(arrival).chapterNo][i].push_back(
            Finish(hero, arrival, i % 2 ? 4 : 0, i < 2 ? Foes::Crowd : Foes::Boss));
    text += fmt::format("\n  {:<10}", Name(hero));
    for (const auto& [chapter, share] : shares)
      text += fmt::format("chapter {}: {:.0f}, {:.0f}; {:.0f}, {:.0f}   ", chapter, 100 * Median(share[0]),
                          100 * Median(share[1]), 100 * Median(share[2]), 100 * Median(share[3]));
  }
  return text + "\n";
}
}  // namespace

std::string CompareHeroes(int lives, const Habits& habits) {
  // Widths of 24 hold three columns of 8, widths of 21 three of 7, as printed below. The last
  // number of a row has no heading of its own.
  std::string text = fmt::format("{:<22}{:^24}{:^24}{:^24}{:^21}{:^21}\n{:<22}", "damage a second", "first star",
                                 "second", "third", "third : three seconds", "third : tier's median", "");
  for (int i = 0; i < 5; ++i) text += i < 3 ? "    boss     row   crowd" : "   boss    row  crowd";
  const std::map<CharacterType, Worth> worth = TryAll();
  for (const Tier tier : members<Tier>) {
    const std::vector<CharacterType> heroes = HeroesOf(tier);
    ByFoes median;
    for (const Foes foes : members<Foes>) {
      std::vector<float> values;
      for (const CharacterType hero : heroes) values.push_back(worth.at(hero).alone[kTop - 1][foes]);
      median[foes] = Median(values);
    }
    text += fmt::format("\n{}", Name(tier));
    for (const CharacterType hero : heroes) {
      const Worth& his = worth.at(hero);
      text += fmt::format("\n  {:<20}", Name(hero));
      for (const ByFoes& damage : his.alone)
        for (const float value : damage) text += fmt::format("{:>8.0f}", value);
      // Ends as the geometric mean of the three ratios to the tier's median, so twice as good and
      // half as good cancel out: 2, 1 and 0.5 give 1.00, where a plain average would give 1.17.
      float mean = 1;
      const ByFoes& third = his.alone[kTop - 1];
      // Above 1, one hero of the third star does more than three of the second together.
      for (const Foes foes : members<Foes>) text += fmt::format("{:>7.2f}", third[foes] / his.three[foes]);
      for (const Foes foes : members<Foes>) {
        text += fmt::format("{:>7.2f}", third[foes] / median[foes]);
        mean *= third[foes] / median[foes];
      }
      text += fmt::format("  {:>5.2f}", std::cbrt(mean));
    }
  }
  text += "\n";
  if (lives > 0) text += CompareInTeams(lives, habits);
  return text;
}
