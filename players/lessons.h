// Saves that stand just before a lesson, for scenes and tests.
#pragma once

#include <vector>

#include "foundation/ids/tutorial_type.h"

struct TutorialSetup {
  TutorialType lesson;
  int level = 1, stages = 1;  // of the player, and cleared from the first one on
  void (*prepare)() = [] {};

  static const std::vector<TutorialSetup>& All();
  // For a player who has had all lessons but this one. It comes when he enters the restaurant.
  void Bring() const;
};
