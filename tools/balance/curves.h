// The knobs of the game's numbers, from curves.json beside this file. Everything that grows from stage to stage, or
// from level to level, follows one of these curves. How far each may be turned stands in curves.cpp.
#pragma once

#include <map>

#include "foundation/ids/currency_type.h"
#include "foundation/ids/monster_type.h"
#include "foundation/ids/types.h"

// A value that grows: (first + add * steps) * times ^ steps, and once more by `chapter` with every ten steps. Behind
// the number `steep` it only grows by `later`.
struct Growth {
  float first = 0, add = 0, times = 1, chapter = 1;
  int steep = 1000;
  float later = 1;
  FIELDS(first, add, times, chapter, steep, later)
  double At(int number) const;  // counted from 1
};

// What kind of monster it is, measured by an ordinary one of its stage.
struct StatProfile {
  float hp = 1, speed = 1, damage = 1, delay = 2, scale = 1, defense = 0;
  FIELDS(hp, speed, damage, delay, scale, defense)
};

#define WAVE_MEMBERS(X) \
  X(Nobody, 0) X(First, 1) X(Second, 2) X(Third, 3) X(Fourth, 4) X(Goblin, 5) X(MidBoss, 6) X(LastBoss, 7)
ENUM(WaveMember, uint8_t, WAVE_MEMBERS)

// A part of a stage's course. Times are shares of the stage's length.
struct Wave {
  float at = 0, over = 0;               // from when on, for how long
  WaveMember who = WaveMember::Nobody;  // First to Fourth are those of the stage's cast; nobody brings only a box
  float crowd = 0;     // share of the stage's ordinary monsters; the shares are weighed against each other
  int group = 1;       // how many come side by side
  bool rush = false;   // announced half a minute before, when everybody begins to hurry
  bool last = false;   // the clock stands still until the field is empty
  bool clear = false;  // sweeps the field
  std::string box;     // carried by the monsters, or laid down at once
  FIELDS(at, over, who, crowd, group, rush, last, clear, box)
};

// One stage of every chapter.
struct StagePlan {
  int seconds = 120, levelUps = 10;
  float health = 1;          // of its monsters, against the others of the chapter
  float softens = 1;         // the share of its health that the first of its cast keeps; the others stay as they are
  std::string waveSchedule;  // the name of its list of waves
  std::vector<int> monsterNumbers;  // up to four of the chapter's eight monsters
  FIELDS(seconds, levelUps, health, softens, waveSchedule, monsterNumbers)
};

struct DungeonPlan {
  int opens = 1;    // its first level, by a normal stage counted over all chapters
  float every = 2;  // normal stages from one level to the next
  int levels = 20, seconds = 60;
  Growth health;  // of the vault, the stone, or one of the ten cooks
  Growth reward;
  FIELDS(opens, every, levels, seconds, health, reward)
};

// What each level adds to a hero's damage, in percent, and what the next one asks for.
struct HeroPlan {
  float damage = 10;
  Growth gold, stones;
  FIELDS(damage, gold, stones)
};

// A slot of the tower's rewards: every so many floors, one of them.
struct FloorReward {
  int every = 1;
  CurrencyType type{}, pass{};
  Growth amount, passAmount;
  FIELDS(every, type, pass, amount, passAmount)
};

// How the bots live that play the game through.
struct Habits {
  std::vector<float> playHours{12.5f, 21};  // hours of the day
  float minutes = 25;                       // each
  int days = 40;
  float patience = 1.08f;  // so much stronger they come back to a stage that beat them twice
  FIELDS(playHours, minutes, days, patience)
};

struct Curves {
  // battles
  Growth health;        // of all monsters that come within a minute
  float newcomers = 1;  // share of it in the very first stage; it grows in a straight line to the second chapter
  double Health(int level) const;            // of a stage, counted over all chapters
  std::map<std::string, float> eased;        // single stages by themselves, as "2-3": so much of their health
  float Ease(int chapter, int stage) const;  // 1 for all others
  Growth damage, crowd, ingredients, stones, exp, crystalJar, goblinGems;
  float speed = 1;                          // units a second
  float midBoss = 0.1f, lastBoss = 0.2f;    // their shares of a stage's health
  float midBossGold = 0, lastBossGold = 0;  // in battle gold
  int riftStonesFrom = 11;                  // the stage where bosses begin to drop them
  std::map<std::string, StatProfile> statProfiles;
  std::map<MonsterType, std::string> monsters;  // their temper; "plain" for those that are not named
  std::vector<float> ranks;                     // on the health of a cast's first to fourth member
  std::map<std::string, std::vector<Wave>> waveSchedules;
  std::vector<StagePlan> stages;
  StagePlan opening;  // the very first stage of the game
  int secondsAChapter = 0, levelUpsAChapter = 0;
  float battleStart = 3;  // experience that lies on the field as a battle begins: all that the first choice asks for
  Growth battleLevels;
  int battleLevelCount = 60;

  // money and growth
  Growth battleGold;
  std::map<Tier, HeroPlan> heroes;
  int heroLevels = 50;
  Growth talentGold;
  int talentDamage = 2, talentHp = 2, talentFood = 1;  // percent a level
  int accountLevels = 50;
  Growth accountExp;

  // dungeons
  std::map<StageType, DungeonPlan> dungeons;
  std::vector<StagePlan> tower;
  int towerFloors = 100, towerFrom = 10;  // its first floor has the monsters' strength of this stage
  Growth towerHp, towerDamage;
  std::vector<FloorReward> towerRewards;

  Habits habits;

  FIELDS(health, newcomers, eased, damage, crowd, ingredients, stones, exp, crystalJar, goblinGems, speed, midBoss,
         lastBoss, midBossGold, lastBossGold, riftStonesFrom, statProfiles, monsters, ranks, waveSchedules, stages,
         opening, secondsAChapter, levelUpsAChapter, battleStart, battleLevels, battleLevelCount, battleGold, heroes,
         heroLevels, talentGold, talentDamage, talentHp, talentFood, accountLevels, accountExp, dungeons, tower,
         towerFloors, towerFrom, towerHp, towerDamage, towerRewards, habits)

  static constexpr int chapters = 5;
  static const std::string& Path();
  static Curves Load();  // complains about each knob that can't be meant
};
