// The ways between the halves of the game. Screens take them; the flow, which nobody knows, leads there.
//
// While a way is being taken (Session::IsLoading), no other can be begun. A battle's price is taken when it stands: who
// is cut off on the way, or finds no battle there, has paid nothing.
#pragma once

#include <functional>

#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"

// A battle to enter. In a dungeon the chapter is the StageType's number, and the stage its level or floor.
struct BattleCall {
  StageType stageType = StageType::Normal;
  int chapterNo = 1, stageNo = 1;
  CurrencyType stone = CurrencyType::None;  // that the stone dungeon was entered for
};

struct Travel {
  static Travel& Get() {
    static Travel ways;
    return ways;
  }
  std::function<void(const BattleCall&)> ToBattle = [](const BattleCall&) {};
  // Called once, when the battle stands to which the last way has led. Set it when that way was begun.
  std::function<void()> battleStands;
  std::function<void()> ToRestaurant = [] {};  // also anew, when another chapter was chosen
  std::function<void()> Reload = [] {};        // everything above the first scene: another save plays on
};
