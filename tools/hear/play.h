// The whole game, played by nobody in particular and recorded.
#pragma once

#include <string>
#include <vector>

#include "tools/shot/film.h"

struct PlayOrder {
  std::string who;  // "newcomer", "battle", "diner" or a sample scene
  double minutes = 0;
  std::vector<Touching> touches;  // of a sample
  std::string path = {};          // of a .wav, if one is wanted
};
std::string PlayAndHear(const PlayOrder& order);  // answers what was heard
