// Changes between the scenes of the game: restaurant and battle. Any code may call these functions. The code in flow/
// sets them, so that callers don't need to include flow/.
//
// While a scene is loading (Session::IsLoading), calls are ignored. The player pays for a battle only when it has
// loaded. So he pays nothing if the program ends earlier or the battle can't be loaded.
#pragma once

#include <functional>

#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"

// The battle that the player enters. For a dungeon, `chapterNo` is the value of its StageType, and `stageNo` is the
// level or floor of the dungeon.
struct BattleSetup {
  StageType stageType = StageType::Normal;
  int chapterNo = 1, stageNo = 1;
  CurrencyType stone = CurrencyType::None;  // only for the stone dungeon: the kind of hero stone that it gives
};

struct SceneChanger {
  static SceneChanger& Get() {
    static SceneChanger sceneChanger;
    return sceneChanger;
  }
  std::function<void(const BattleSetup&)> ChangeToBattle = [](const BattleSetup&) {};
  // Called once, when the battle has been loaded. ChangeToBattle resets this function, so set it after you call
  // ChangeToBattle.
  std::function<void()> onBattleLoaded;
  std::function<void()> ChangeToRestaurant = [] {};  // also reloads the restaurant for another chapter
  // Loads the whole game again, for example after another save was loaded.
  std::function<void()> ReloadGame = [] {};
};
