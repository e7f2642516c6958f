// A bot that lives with the game: it comes at its hours, fights, sweeps, spends what it earned, and comes back
// stronger. A new stage is tried twice; then it waits until it has grown, and meanwhile plays for whole walls, or
// sweeps.
#pragma once

#include <vector>

#include "tools/balance/bot_game.h"
#include "tools/balance/curves.h"

// A stage that was reached.
struct Arrival {
  int level = 0;      // counted over all chapters
  float minutes = 0;  // of play until then
  Fight first;        // its first try
  Snapshot player;    // before it
  FIELDS(level, minutes, first, player)
};

struct Life {
  std::vector<Arrival> arrivals;
  int battles = 0, sweeps = 0;
  FIELDS(arrivals, battles, sweeps)
  const Arrival* At(int level) const;  // null: he never came there
};

Life Live(uint64_t seed, BotSkill skill, const Habits& habits);
