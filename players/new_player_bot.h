// A bot that plays like a new player. It follows the tutorials: it taps where their hand points. Without a tutorial, it
// chooses random cards in battles, closes popups, returns to the main page and starts the next stage.
#pragma once

#include <string>

#include "engine/base/random.h"
#include "engine/world/world.h"

class NewPlayerBot {
 public:
  NewPlayerBot(World& world, uint64_t seed) : world_(world), random_(seed) {}
  // Taps once. Call it about every second. Returns the name of the tapped widget, or "" if there was nothing to tap.
  std::string TapNext();

 private:
  std::string TapTutorial();
  std::string TapPopup();
  World& world_;
  Random random_;
};
