// Simulates a player over days or weeks. At fixed hours the bot opens the game, fights, sweeps stages, buys offers and
// upgrades. It tries a new stage twice. If it loses both times, it tries again only when the player has become
// stronger. Until then it repeats older stages for a better result, or sweeps them. After the last stage it goes on in
// this way.
#pragma once

#include <vector>

#include "tools/balance/bot_game.h"
#include "tools/balance/curves.h"

// The sources of the player's currencies.
#define SOURCES(X) \
  X(Battles, 0) X(Sweeps, 1) X(Restaurant, 2) X(Rewards, 3) X(Vault, 4) X(Mine, 5) X(Kitchen, 6) X(Tower, 7) X(Rift, 8)
ENUM(Source, uint8_t, SOURCES)

struct Income {
  float gold = 0, stones = 0, ingredients = 0;
  FIELDS(gold, stones, ingredients)
};

struct DailyIncome {
  EnumArray<Source, Income> bySource;
  FIELDS(bySource)
};

// The state of the player when he reaches a new stage.
struct ReachedStage {
  int level = 0;          // number of the stage, counted over all chapters
  float playMinutes = 0;  // total play time before the first try
  BattleResult firstTry;
  int towerFloor = 0, riftLevel = 0;  // the highest ones that were won before
  float teamLevel = 0;                // mean level of the heroes in the deck
  int damageTalent = 0;               // level of the damage talent
  Snapshot snapshot;                  // taken before the first try
  FIELDS(level, playMinutes, firstTry, towerFloor, riftLevel, teamLevel, damageTalent, snapshot)
};

// One session, from opening the game to closing it.
struct PlaySession {
  float day = 0;               // days since the player's first start
  float minutes = 0;           // play time
  int gainedHeroLevels = 0;    // levels that the heroes of the deck gained
  bool lacksStones = false;    // at its start, only missing stones prevented the upgrade of a hero
  int infusions = 0;           // of all heroes, since the player's first start
  int talentChests = 0;        // opened since the player's first start
  int soulStones = 0;          // the largest amount of any kind
  float highestHeroLevel = 0;  // level of the player's highest hero
  FIELDS(day, minutes, gainedHeroLevels, lacksStones, infusions, talentChests, soulStones, highestHeroLevel)
};

struct SimulationResult {
  std::vector<ReachedStage> reachedStages;
  std::vector<DailyIncome> days;
  std::vector<PlaySession> playSessions;
  int battles = 0, sweeps = 0;
  float lastStageDay = 0;  // the day on which the player won the last stage; 0: not yet
  Snapshot finalSnapshot;  // taken after the last session
  FIELDS(reachedStages, days, playSessions, battles, sweeps, lastStageDay, finalSnapshot)
  const ReachedStage* FindArrival(int level) const;  // null if the player hasn't reached this stage
};

// Simulates a player for `habits.days` days. If `untilLevel` isn't 0, the simulation ends after the session in which
// the player reaches this stage or wins the last one. It continues from the end of `previous`, if that isn't empty.
constexpr int untilAllStagesAreWon = 1000;  // a value for `untilLevel`, higher than the number of any stage
SimulationResult SimulatePlayer(uint64_t seed, BotSkill skill, const Habits& habits, int untilLevel = 0,
                                SimulationResult previous = {});
