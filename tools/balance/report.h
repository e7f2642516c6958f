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
  int awake;         // how far the team has awakened; better heroes join with it
};

std::string Report(const Curves& curves, const std::string& folder, std::vector<Arrival>* arrivals = nullptr);

// The tiers of his five heroes.
const int* TeamTiers(int awake);
