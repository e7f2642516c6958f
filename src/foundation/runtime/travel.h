// Changes between the halves of the game. Screens call these functions, and code in flow/ sets them, so that nothing
// needs to include flow/.
//
// During a change (Session::IsLoading) no other can begin. The price of a battle is taken only when the battle has
// loaded. If the program ends before, or the battle can't load, the player has paid nothing.
#pragma once

#include <functional>

#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"

// A battle to enter. In a dungeon the chapter is the StageType's number, and the stage its level or floor.
struct BattleSetup {
  StageType stageType = StageType::Normal;
  int chapterNo = 1, stageNo = 1;
  CurrencyType stone = CurrencyType::None;  // the stone for which the stone dungeon is entered
};

struct Travel {
  static Travel& Get() {
    static Travel ways;
    return ways;
  }
  std::function<void(const BattleSetup&)> ToBattle = [](const BattleSetup&) {};
  // Called once, when the battle of the last ToBattle has loaded. Set it after calling ToBattle.
  std::function<void()> onBattleLoaded;
  std::function<void()> ToRestaurant = [] {};  // also to load it again for another chapter
  std::function<void()> Reload = [] {};        // loads everything again except the first scene, for another save
};
