// Plays the game automatically and records its sound.
#pragma once

#include <string>
#include <vector>

#include "tools/shot/scene_recorder.h"

struct PlayOptions {
  std::string who;  // "new-player", "battle", "diner" or a sample scene
  double minutes = 0;
  std::vector<SimulatedTouch> touches;  // taps in a sample scene
  std::string path = {};                // the .wav file to write, or ""
};
std::string PlayAndRecord(const PlayOptions& options);  // returns a report of all sounds that were heard
