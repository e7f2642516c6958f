// Somebody who has never played: he taps where the hand points and what the guide says away. Without them he takes any
// card in a battle, closes what is open, goes home and starts the next stage.
#pragma once

#include <string>

#include "engine/base/random.h"
#include "engine/world/world.h"

class Newcomer {
 public:
  Newcomer(World& world, uint64_t seed) : world_(world), chance_(seed) {}
  // Once, as he does every second or so. Tells what he tapped; "" if there was nothing to do.
  std::string Tap();

 private:
  std::string TapHand();
  std::string TapPopup();
  World& world_;
  Random chance_;
};
