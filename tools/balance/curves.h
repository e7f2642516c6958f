// The parameters of the game's balance: the entries of curves.json, from which tools/balance makes the tables. Values
// that grow from stage to stage or from level to level follow one of these curves. The allowed range of each parameter
// is defined in curves.cpp.
#pragma once

#include <map>

#include "foundation/ids/currency_type.h"
#include "foundation/ids/monster_type.h"
#include "foundation/ids/types.h"

// A value that grows with a number, such as the number of a stage or a level. With steps = number - 1, it is (first +
// add * steps) * times ^ steps * chapter ^ (steps / 10). From the number `lastSteepNumber` on, it grows only by the
// factor `laterTimes` per step.
struct GrowthCurve {
  float first = 0, add = 0, times = 1, chapter = 1;
  int lastSteepNumber = 1000;
  float laterTimes = 1;
  FIELDS(first, add, times, chapter, lastSteepNumber, laterTimes)
  double GetValue(int number) const;  // the value for a number from 1
};

// The stats of a kind of monster, as factors of an ordinary monster in the same stage. `delay` is in seconds, `defense`
// in percent.
struct StatProfile {
  float hp = 1, speed = 1, damage = 1, delay = 2, scale = 1, defense = 0;
  FIELDS(hp, speed, damage, delay, scale, defense)
};

#define WAVE_MEMBERS(X) \
  X(None, 0) X(First, 1) X(Second, 2) X(Third, 3) X(Fourth, 4) X(Goblin, 5) X(MidBoss, 6) X(LastBoss, 7)
ENUM(WaveMember, uint8_t, WAVE_MEMBERS)

// One wave of a stage. Times are parts of the stage's length, from 0 to 1.
struct Wave {
  float start = 0, duration = 0;          // when the wave begins, and how long monsters spawn
  WaveMember monster = WaveMember::None;  // First to Fourth are indices of StagePlan::monsterNumbers; None: only a box
  float weight = 0;    // weight of this wave when the stage's ordinary monsters are distributed over its waves
  int group = 1;       // the number of monsters that spawn at the same time
  bool rush = false;   // a rush hour, which is announced 30 seconds before; all monsters move faster
  bool last = false;   // the time stops until all monsters are dead
  bool clear = false;  // removes all monsters from the field
  std::string box;     // a box that the monsters carry, or that appears on the field if there are none
  FIELDS(start, duration, monster, weight, group, rush, last, clear, box)
};

// The plan of one stage, which is the same in every chapter.
struct StagePlan {
  int seconds = 120, levelUps = 10;
  float health = 1;                 // factor for the health of its monsters
  float firstMonsterHealth = 1;     // factor for the health of the first kind of monster only
  std::string waveSchedule;         // key in Curves::waveSchedules
  std::vector<int> monsterNumbers;  // up to four of the eight ordinary monsters of the chapter, from 1
  FIELDS(seconds, levelUps, health, firstMonsterHealth, waveSchedule, monsterNumbers)
};

struct DungeonPlan {
  int opens = 1;    // the stage that opens the first level, counted over all chapters
  float every = 2;  // number of stages between two levels
  int levels = 20, seconds = 60;
  GrowthCurve health;  // of the vault, the stone, or each of the ten cooks
  GrowthCurve reward;
  FIELDS(opens, every, levels, seconds, health, reward)
};

// `damage` is what each level adds to a hero's damage, in percent. `gold` and `stones` are the price of the next level.
struct HeroPlan {
  float damage = 10;
  GrowthCurve gold, stones;
  FIELDS(damage, gold, stones)
};

// A reward for every floor of the tower whose number is a multiple of `every`. `pass` is the reward for owners of the
// pass.
struct FloorReward {
  int every = 1;
  CurrencyType type{}, pass{};
  GrowthCurve amount, passAmount;
  FIELDS(every, type, pass, amount, passAmount)
};

// How often and how long simulated players play.
struct Habits {
  std::vector<float> playHours{12.5f, 21};  // the hours at which a session begins
  float minutes = 25;                       // length of a session
  int days = 40;
  // After two defeats in a stage, the bot tries it again when the player is stronger by this factor.
  float patience = 1.08f;
  FIELDS(playHours, minutes, days, patience)
};

struct Curves {
  // ---- battles ----
  GrowthCurve health;          // total health of the monsters that spawn per minute
  float firstStageHealth = 1;  // factor for the health in stage 1-1; it rises linearly to 1 until chapter 2
  double GetHealthPerMinute(int level) const;           // total health per minute in a stage, counted over all chapters
  std::map<std::string, float> stageHealthFactors;      // factors for the health of single stages, such as "2-3"
  float GetHealthFactor(int chapter, int stage) const;  // the factor for a stage, or 1
  GrowthCurve damage, monstersPerMinute, ingredients, stones, exp, crystalJar, goblinGems;
  float speed = 1;                          // units per second
  float midBoss = 0.1f, lastBoss = 0.2f;    // their parts of a stage's health
  float midBossGold = 0, lastBossGold = 0;  // in units of battleGold
  int riftStonesFrom = 11;                  // the first stage in which bosses drop rift stones
  std::map<std::string, StatProfile> statProfiles;
  std::map<MonsterType, std::string> monsters;  // keys in statProfiles; all others use "plain"
  std::vector<float> ranks;                     // factors for the health of the stage's first to fourth monster
  std::map<std::string, std::vector<Wave>> waveSchedules;
  std::vector<StagePlan> stages;
  StagePlan opening;  // replaces the plan of stage 1-1
  int secondsAChapter = 0, levelUpsAChapter = 0;
  float battleStart = 3;  // experience on the field when a battle begins, enough for the first choice
  GrowthCurve battleLevels;
  int battleLevelCount = 60;

  // ---- currencies and upgrades ----
  GrowthCurve battleGold;
  std::map<Tier, HeroPlan> heroes;
  int heroLevels = 50;
  GrowthCurve talentGold;
  int talentDamage = 2, talentHp = 2, talentFood = 1;  // percent per level
  int accountLevels = 50;
  GrowthCurve accountExp;

  // ---- dungeons ----
  std::map<StageType, DungeonPlan> dungeons;
  std::vector<StagePlan> tower;
  int towerFloors = 100, towerFrom = 10;  // the monsters of the first floor are as strong as in the stage `towerFrom`
  GrowthCurve towerHp, towerDamage;
  std::vector<FloorReward> towerRewards;

  Habits habits;

  FIELDS(health, firstStageHealth, stageHealthFactors, damage, monstersPerMinute, ingredients, stones, exp, crystalJar,
         goblinGems, speed, midBoss, lastBoss, midBossGold, lastBossGold, riftStonesFrom, statProfiles, monsters, ranks,
         waveSchedules, stages, opening, secondsAChapter, levelUpsAChapter, battleStart, battleLevels, battleLevelCount,
         battleGold, heroes, heroLevels, talentGold, talentDamage, talentHp, talentFood, accountLevels, accountExp,
         dungeons, tower, towerFloors, towerFrom, towerHp, towerDamage, towerRewards, habits)

  static constexpr int chapters = 5;
  static const std::string& Path();
  static Curves Load();  // logs an error for each invalid parameter
};
