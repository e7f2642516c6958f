// Players who are about to start a tutorial, for samples and tests.
#pragma once

#include <vector>

#include "foundation/ids/tutorial_type.h"

struct TutorialSetup {
  TutorialType tutorial;
  // The player's level, and the number of cleared stages from the first one on. If the settings unlock the tutorial's
  // feature at a higher level, PreparePlayer uses that level.
  int level = 1, clearedStages = 1;
  void (*prepare)() = [] {};

  static const std::vector<TutorialSetup>& All();
  // Changes the present player, who has done all tutorials except this one. The tutorial then starts when he enters the
  // restaurant.
  void PreparePlayer() const;
};
