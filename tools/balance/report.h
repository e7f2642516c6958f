// How a typical player comes through the game: what he meets at each stage, and how strong he is by then. Battles are
// reckoned in a hurry, without heroes that stand somewhere; play.h plays them.
#pragma once

#include <string>
#include <vector>

#include "tools/balance/curves.h"

// Who tries a stage for the first time.
struct Arrival {
  int chapter, stage;
  double day;
  int hero, talent;  // levels
  double awake;      // how far the team has awakened; better heroes join with it
  double owned;      // share of all heroes
  int others;        // levels of those who aren't in the team
};

std::string Report(const Curves& curves, const std::string& folder, std::vector<Arrival>* arrivals = nullptr);

// One of his team of five. They awaken one after the other: at 1.4 two are ahead.
struct Member {
  Member(double awake, int place);
  int awake;
  Tier tier;
};
