// A bot that lives with the game: it comes at its hours, fights, sweeps, spends what it earned, and comes back
// stronger. A new stage is tried twice; then it waits until it has grown, and meanwhile plays for whole walls, or
// sweeps. So it also lives on behind the last stage.
#pragma once

#include <vector>

#include "tools/balance/bot_game.h"
#include "tools/balance/curves.h"

// Where a player's money comes from.
#define SOURCES(X) \
  X(Battles, 0) X(Sweeps, 1) X(Diner, 2) X(Gifts, 3) X(Vault, 4) X(Mine, 5) X(Kitchen, 6) X(Tower, 7) X(Rift, 8)
ENUM(Source, uint8_t, SOURCES)

struct Income {
  float gold = 0, stones = 0, groceries = 0;
  FIELDS(gold, stones, groceries)
};

struct Day {
  PerMember<Source, Income> from;
  FIELDS(from)
};

// A stage that was reached.
struct Arrival {
  int level = 0;            // counted over all chapters
  float minutes = 0;        // of play until then
  Fight first;              // its first try
  int floor = 0, rift = 0;  // of the tower and the rift, that were won by then
  float heroes = 0;         // mean level of the team
  int talents = 0;          // levels of the damage talent
  Snapshot player;          // before it
  FIELDS(level, minutes, first, floor, rift, heroes, talents, player)
};

struct PlaySession {
  float day = 0;         // since his first start
  float minutes = 0;     // of play
  int trainings = 0;     // of the team: levels of its heroes
  bool isShort = false;  // as he came, heroes could have grown, but for their stones
  int infusions = 0;     // of all heroes, since his first start
  int chests = 0;        // that his talents opened
  int soulStones = 0;    // of the kind of which he has most
  float best = 0;        // level of his best hero
  FIELDS(day, minutes, trainings, isShort, infusions, chests, soulStones, best)
};

struct SimulationResult {
  std::vector<Arrival> arrivals;
  std::vector<Day> days;
  std::vector<PlaySession> playSessions;
  int battles = 0, sweeps = 0;
  float through = 0;  // the day on which he won the last stage; 0: he hasn't
  Snapshot end;       // after the last visit
  FIELDS(arrivals, days, playSessions, battles, sweeps, through, end)
  const Arrival* At(int level) const;  // null: he never came there
};

// Until the end of its days, or until it has come to this stage, if one is named, or won the last one. It goes on from
// the end of `before`.
constexpr int kBehindAll = 1000;  // a stage, too
SimulationResult SimulatePlayer(uint64_t seed, BotSkill skill, const Habits& habits, int until = 0,
                                SimulationResult before = {});
