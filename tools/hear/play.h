// The whole game, played by nobody in particular and recorded.
#pragma once

#include <string>
#include <vector>

#include "tools/shot/film.h"

struct PlayOptions {
  std::string who;  // "newcomer", "battle", "diner" or a sample scene
  double minutes = 0;
  std::vector<Touching> touches;  // of a sample
  std::string path = {};          // of a .wav, if one is wanted
};
std::string PlayAndRecord(const PlayOptions& order);  // answers what was heard
