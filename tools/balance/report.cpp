/*
 * Estimates how a typical player advances, with battles that are summed up in steps of time.
 * Report initializes the tables and lets Game::Play go from stage to stage: TeamOf turns the state
 * of the Player into damage and wall health, Fight reckons the battle, and Earn adds the income,
 * moves the day on and calls Spend for the upgrades. A lost stage is tried again with what the
 * player has by then. The Player carries all progress from one try to the next.
 */
#include "tools/balance/report.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "foundation/values/money.h"
#include "foundation/values/stage_number.h"
#include "tables/character.h"
#include "tables/monster.h"
#include "tables/progress.h"
#include "tables/restaurant.h"
#include "tables/skill.h"
#include "tables/stage.h"
#include "tables/table_data_manager.h"
#include "tables/talent.h"

namespace {
constexpr double kStep = 0.25;  // seconds
// Monsters appear at the horizon and walk down to the wall, where they stop and strike.
constexpr double kHorizon = 15, kWall = -3.5;
constexpr double kByAwakening[] = {1, 1.3, 1.8, 2.4, 2.6};  // how much stronger skills get in battle

// The strength is a mean over the five places of the deck, so that Fight can multiply it by the
// number of heroes on the board.
struct Team {
  std::array<double, 3> strength{};  // damage a second of a hero on the board, by step
  double wall = 100;
};

// `possible` also counts the damage of moments when no monster is in reach. `wallLeft` is a share
// from 0 to 1, and 0 means that the battle is lost.
struct Battle {
  double possible = 0, arrived = 0;  // damage that the board could do, and health
  double wallLeft = 1;
  int levelUps = 0, beaten = 0, most = 0;  // most: alive at once
};

// What the typical player has after some days.
struct Player {
  double day = 0, gold = 0, stones = 0, earned = 0, spent = 0;
  int hero = 1, talent = 0;  // levels
  double awake = 0;
  int account = 1;
  double exp = 0;                                                  // of the account
  // Starts at 15% and reaches all heroes on day 17, as 0.15 + 17 / 20 = 1.
  double Owned() const { return std::min(1.0, 0.15 + day / 20); }  // of all heroes
};

// Holds only a reference to the curves, so they must outlive it. Play fills `arrivals`, and Report
// moves them out afterwards.
class Game {
 public:
  explicit Game(const Curves& curves) : curves_(curves) {}
  std::string Play();
  std::vector<Arrival> arrivals;

 private:
  double HeroStrength(const CharacterData& hero, int step) const;
  int Others(const Player& player) const { return std::max(1, int(player.hero * curves_.player.collection)); }
  double Awakening(double day) const;
  Team TeamOf(const Player& player) const;
  Battle Fight(const InGameStageInfoData& stage, const Team& team) const;
  void Earn(Player& player, int level) const;  // one entry, a battle or a sweep, and what the restaurant makes of it
  void Spend(Player& player) const;

  const Curves& curves_;
};

// Each step also casts the skills of those below, and its ordinary attacks get quicker.
double Game::HeroStrength(const CharacterData& hero, int step) const {
  // Rows are steps and columns are skills: at step 3 the first skill counts six times, the second
  // twice and the third once. The zeros aren't reached, because the loop ends at the hero's step.
  constexpr double quicker[3][3] = {{1, 0, 0}, {2, 1, 0}, {6, 2, 1}};
  double strength = 0;
  for (int skill = 1; skill <= step; ++skill) {
    const SkillData* row = Table_Skill::Instance()->GetSkillData(hero.CharacterType, skill);
    if (!row) continue;
    const double hits =
        std::max(1.f, row->Value02) * std::max(1.f, row->Value08) * curves_.player.targets[size_t(skill - 1)];
    // The first skill follows the hero's own attack delay, the others their cooldown. A pause of 0
    // adds nothing, which also avoids a division by zero.
    const double pause = skill == 1 ? hero.AttackDelay : row->CoolTime;
    if (pause > 0) strength += hero.Damage * row->Value01 / 100 * hits / pause * quicker[step - 1][skill - 1];
  }
  return strength;
}

// Counts the days in the curve that have passed, and adds the part of the way to the next one.
// With awakenings on days 4 and 10, day 7 gives 1 + 3 / 6 = 1.5. After the last one the number
// stays the same.
double Game::Awakening(double day) const {
  double whole = 0, from = 0;
  for (const int to : curves_.player.awakenings) {
    if (day < to) return whole + (day - from) / (to - from);
    ++whole, from = to;
  }
  return whole;
}

// Each place gets the average hero of its tier, so the result doesn't depend on a particular deck.
// A tier without heroes adds nothing, and isn't divided by its size of 0.
Team Game::TeamOf(const Player& player) const {
  const Table_Character& heroes = *Table_Character::Instance();
  Team team;
  for (int place = 0; place < 5; ++place) {
    const Member member(player.awake, place);
    const std::vector<CharacterType> members = heroes.GetCharacterList(member.tier);
    for (const CharacterType type : members)
      for (int step = 1; step <= 3; ++step)
        team.strength[size_t(step - 1)] += HeroStrength(*heroes.GetCharacterData(type), step) *
                                           heroes.GetCharacterUpgradeTotalDamageUp(member.tier, player.hero) *
                                           kByAwakening[member.awake] / double(members.size()) / 5;
  }
  double support = 0;
  for (const CharacterType type : heroes.GetCharacterTypeList())
    support += player.Owned() * heroes.GetCharacterData(type)->GetSupporting(Others(player));
  const double talent = Table_Talent::Instance()->GetTalentValue(TalentUpgradeType::Damage, player.talent);
  // Grows evenly: a curve value of 2 gives 1 + 2 * 50 / 100 = 2 on day 50.
  const double relics = 1 + curves_.player.relics * player.day / 100;
  // The percentages of support and talent add up, and the relics multiply the sum: 150 and 50 with
  // relics of 1.1 make 2 * 1.1 = 2.2.
  for (double& strength : team.strength) strength *= (support + talent) / 100 * relics;
  team.wall = Table_Talent::Instance()->GetTalentValue(TalentUpgradeType::HP, player.talent);
  return team;
}

// In each step monsters arrive, walk or strike, and then the power of the heroes is spent on those
// nearest to the wall. Beaten monsters give experience, and the level-ups from it raise the power
// of later steps. If the wall still stands when the time is up, Play counts the battle as won,
// even if monsters are left.
Battle Game::Fight(const InGameStageInfoData& stage, const Team& team) const {
  struct Alive {
    const MonsterData* data;
    // `strike` is the time until the next blow. It starts at 0, so a monster strikes in its first
    // step at the wall.
    double hp, y, strike;
  };
  struct Due {
    double time;
    const MonsterData* data;
    bool stopsTime;
  };
  // A row sends its monsters in groups: a SpawnCount of 3 and a SpawnRepeat of 2 at second 10,
  // with an interval of 5, make three monsters at 10 and three at 15.
  std::vector<Due> due;
  for (const auto& [second, rows] :
       Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(stage.SpawnInfoIndex))
    for (const InGameStageSpawnInfoData* row : rows)
      for (int i = 0; i < row->SpawnCount * row->SpawnRepeat; ++i)
        if (const MonsterData* data = Table_Monster::Instance()->GetMonsterData(stage.Chapter, stage.StageNo, row->No))
          due.push_back({second + double(i / row->SpawnCount) * row->SpawnInterval, data, row->TimeStop});
  // The battle only looks at the next one that is due, so they must be in order of time.
  std::stable_sort(due.begin(), due.end(), [](auto& a, auto& b) { return a.time < b.time; });

  Battle battle;
  std::vector<Alive> alive;
  std::array<int, 5> heroes{};  // what each hero of the deck weighs on the board: 3 of a step make one of the next
  double exp = 0, wall = team.wall, bonus = 1;
  int picks = 0;
  const auto levelUp = [&] {
    ++battle.levelUps;
    // From the sixth on, every third choice is a skill.
    const auto open = std::find_if(heroes.begin(), heroes.end(), [](int weight) { return weight < 9; });
    if ((battle.levelUps > 5 && battle.levelUps % 3 == 0) || open == heroes.end())
      bonus += 0.12;
    else
      ++*std::find_if(open, heroes.end(),
                      [&, start = open - heroes.begin()](int& weight) {
                        // Picks alternate between the first hero below 9 and the one behind him.
                        // When hero 0 is full and hero 1 is at 8, an odd pick goes to hero 2. So
                        // the last hero is never full before the fourth, and the search always
                        // finds someone.
                        return weight < 9 &&
                               (&weight - heroes.data() >= start + picks % 2 || &weight == &heroes.back());
                      }),
          ++picks;
  };
  // The first choice comes before the battle. Without it the board would be empty and have no
  // power.
  levelUp();
  size_t next = 0;
  bool isHeld = false;  // the clock, until the field is empty
  // While the clock is held, time doesn't grow, so the steps are limited too: 3600 of them are 900
  // seconds.
  for (double time = 0, steps = 0; time < stage.Time && steps < 3600; time += isHeld ? 0 : kStep, ++steps) {
    isHeld = isHeld && !alive.empty();
    for (; next < due.size() && due[next].time <= time; ++next) {
      isHeld |= due[next].stopsTime;
      alive.push_back({due[next].data, due[next].data->Hp, kHorizon, 0});
      battle.arrived += due[next].data->Hp;
    }
    battle.most = std::max(battle.most, int(alive.size()));
    // A weight splits into heroes like a number in base 3: 7 is two heroes of step 2 and one of
    // step 1, and 9 is one of step 3.
    double power = 0;
    for (const int weight : heroes)
      power += weight / 9 * team.strength[2] + weight % 9 / 3 * team.strength[1] + weight % 3 * team.strength[0];
    power *= bonus * curves_.player.aim * kStep;
    battle.possible += power;
    for (Alive& monster : alive) {
      if (monster.y > kWall) {
        monster.y -= monster.data->MoveSpeed * kStep;
      } else if ((monster.strike -= kStep) <= 0) {
        monster.strike = monster.data->AttackDelay;
        wall -= monster.data->Damage;
      }
    }
    // Those in front are shot first.
    std::stable_sort(alive.begin(), alive.end(), [](auto& a, auto& b) { return a.y < b.y; });
    for (Alive& monster : alive) {
      // They are sorted, so all behind this one are out of reach too.
      if (power <= 0 || monster.y > curves_.player.reach) break;
      // Defense takes its percentage off each hit, but the full power is used up: at a defense of
      // 20, a monster with 40 health left costs 50.
      const double through = 1 - monster.data->Defense / 100, hit = std::min(power * through, monster.hp);
      monster.hp -= hit;
      power -= hit / through;
      if (monster.hp > 0) continue;
      ++battle.beaten;
      exp += monster.data->Exp;
      // One monster can bring several level-ups, each at the price of the level reached by then.
      // The rest is kept.
      while (exp >= Table_InGameStage::Instance()->GetStageLevelExp(battle.levelUps)) {
        exp -= Table_InGameStage::Instance()->GetStageLevelExp(battle.levelUps);
        levelUp();
      }
    }
    std::erase_if(alive, [](auto& monster) { return monster.hp <= 0; });
    if (wall <= 0) break;
  }
  battle.wallLeft = std::max(0.0, wall / team.wall);
  return battle;
}

void Game::Earn(Player& player, int level) const {
  const int chapter = Function::GetChapterNo(level), stage = Function::GetStageNo(level);
  const InGameStageInfoData& row = *Table_InGameStage::Instance()->GetInGameStageInfoData(chapter, stage);
  const double unit = Table_EarningGold::Instance()->GetBattleEarningGoldData(level)->RewardValue.ToDouble();
  double gold = unit * 60 + row.MB_Min.ToDouble() + row.LB_Min.ToDouble();
  const double price = Table_Talent::Instance()->GetTalentValue(TalentUpgradeType::FoodPrice, player.talent) / 100.0;
  const InGameStageDropInfoData& drop = *Table_InGameStage::Instance()->GetStageDropInfoData(level);
  const std::pair<CurrencyType, int> items[] = {{drop.DropItemID_01, drop.DropItemCount_01},
                                                {drop.DropItemID_02, drop.DropItemCount_02},
                                                {drop.DropItemID_03, drop.DropItemCount_03},
                                                {drop.DropItemID_04, drop.DropItemCount_04}};
  // A drop that is an ingredient counts as food sold at the talent's share of its price. Other
  // drops add no gold.
  for (const auto& [item, count] : items)
    if (const TableFoodData* food = Table_Food::Instance()->GetFoodData_Ingredient(item))
      gold += food->Price.ToDouble() * count * price;
  player.gold += gold;
  player.earned += gold;
  player.stones += row.S_Min.ToDouble();
  player.exp += row.Exp;
  for (const TableLevelData* next;
       (next = Table_Level::Instance()->GetTableLevelData(player.account)) && player.exp >= next->Exp; ++player.account)
    player.exp -= next->Exp;
  // With 20 entries a day, each one moves the day on by 0.05.
  player.day += 1.0 / curves_.player.entries;
  // Must come before Spend, because the awakening limits the level of the heroes.
  player.awake = Awakening(player.day);
  Spend(player);
}

// The team of five and the three talents grow side by side: whatever is cheaper.
void Game::Spend(Player& player) const {
  const Table_Character& heroes = *Table_Character::Instance();
  for (;;) {
    const CharacterUpgradeData* hero = heroes.GetCharacterUpgradeData(Tier::Rare, player.hero);
    const bool canTalent = player.talent < Table_Talent::Instance()->GetTalentMaxLevel(player.account);
    const TableTalentData* talent = canTalent ? Table_Talent::Instance()->GetTalentData(player.talent) : nullptr;
    const double heroPrice = 5 * hero->Currency_Money.ToDouble();
    const double stones = 5 * hero->Currency_Stone.ToDouble();
    // If no talent can be bought, this price keeps the second branch shut and lets the heroes pass
    // the comparison.
    const double talentPrice = talent ? 3 * talent->Currency.ToDouble() : 1e30;
    // At an awakening of 1.5 the heroes can rise to level 25.
    const bool canHero = player.hero < 10 * (player.awake + 1) && player.stones >= stones;
    // Heroes go first while their upgrade costs up to four times that of the talents, such as 400
    // against 100. If the gold isn't enough for them, it isn't saved: talents are bought if it
    // covers those.
    if (canHero && heroPrice <= 4 * talentPrice && player.gold >= heroPrice) {
      player.gold -= heroPrice, player.spent += heroPrice, player.stones -= stones, ++player.hero;
    } else if (player.gold >= talentPrice) {
      player.gold -= talentPrice, player.spent += talentPrice, ++player.talent;
    } else {
      return;
    }
  }
}

std::string Game::Play() {
  // Health is what arrives, damage what the board could deal meanwhile. Tries are the battles and sweeps until it is
  // won.
  constexpr const char* columns =
      "{:>5} {:>5} {:>8} {:>5} {:>7} {:>7} {:>9} {:>5} | {:>5} {:>5} {:>7} {:>4} {:>6} {:>8} {:>8}\n";
  std::string text = fmt::format(columns, "stage", "time", "monsters", "most", "health", "damage", "level-ups", "wall",
                                 "day", "tries", "account", "hero", "talent", "earned", "spent");
  Player player;
  int level = 1, tries = 0;
  // The limit ends the run if the player is stuck at a stage.
  while (player.day < 1000) {
    const int chapter = Function::GetChapterNo(level), stage = Function::GetStageNo(level);
    const InGameStageInfoData* row = Table_InGameStage::Instance()->GetInGameStageInfoData(chapter, stage);
    if (chapter > Table_InGameStage::Instance()->MaxChapter || !row) break;
    const Battle battle = Fight(*row, TeamOf(player));
    // Taken before Earn, so it shows the player as he first meets the stage.
    if (++tries == 1)
      arrivals.push_back(
          {chapter, stage, player.day, player.hero, player.talent, player.awake, player.Owned(), Others(player)});
    const bool isWon = battle.wallLeft > 0;
    // After a defeat he earns from the stage below, or from the first one if there is none.
    Earn(player, isWon ? level : std::max(1, level - 1));
    if (!isWon) continue;
    const auto money = [](double gold) { return Function::GetMoneyString(int64_t(gold)); };
    // The battle is the one that was won, but the player's numbers already include its income and
    // what he bought with it.
    text += fmt::format(columns, fmt::format("{}-{}", chapter, stage), row->Time, battle.beaten, battle.most,
                        money(battle.arrived), money(battle.possible), battle.levelUps,
                        fmt::format("{}%", int(battle.wallLeft * 100)), fmt::format("{:.1f}", player.day), tries,
                        player.account, player.hero, player.talent, money(player.earned), money(player.spent));
    ++level;
    tries = 0;
  }
  return text;
}
}  // namespace

// The place adds up to 0.8 before rounding down: at 1.5 the places give 1.5, 1.7, 1.9, 2.1 and
// 2.3, so the last two are at 2 and the others at 1.
Member::Member(double awake, int place) : awake(std::clamp(int(awake + place / 5.0), 0, 4)) {
  // The first team is all normal, the last one nearly all epic.
  static constexpr int tiers[5][5] = {
      {0, 0, 0, 0, 0}, {0, 0, 0, 1, 1}, {0, 1, 1, 1, 1}, {1, 1, 1, 2, 2}, {1, 2, 2, 2, 2}};
  // Needs the clamped member as an index. The parameter of the same name is still the fraction.
  tier = Tier(tiers[this->awake][place]);
}

std::string Report(const Curves& curves, const std::string& folder, std::vector<Arrival>* arrivals) {
  const auto tables = TableDataManager::ReadFolder(folder);
  // Comes before Play, because Game looks everything up through the tables' Instance().
  for (const auto& table : tables) table->Initialize();
  Game game(curves);
  std::string text = game.Play();
  if (arrivals) *arrivals = std::move(game.arrivals);
  return text;
}
