// The signals of a running battle. The display, its popups and the tutorials listen to them; the battle also works
// without listeners.
#pragma once

#include <functional>

#include "battle/stage/battle_records.h"
#include "engine/base/signal.h"
#include "foundation/ids/monster_type.h"

// The content of an opened box, until InGameExpController::TakeBox grants it.
struct BoxReward {
  std::string id;
  bool isLucky = false;
  std::vector<LevelUpDataInfo> entries;
  BigInteger gold;  // the gold that a lucky box contains from the start; its wheel can add more
};

struct BattleEvents {
  // ---- choices: the battle pauses until the player has chosen. Without listeners, the battle decides itself ----
  Signal<> levelUp;  // handled with InGameExpController::Offers, Reroll and Pick
  Signal<> box;      // handled with InGameExpController::Box and TakeBox
  Signal<> revive;   // handled with InGameSkillController::UseItem or InGameWallController::GiveUp

  // ---- alarms ----
  Signal<MonsterType> bossHour;
  Signal<> bossHourOver;
  Signal<> rushHour;
  Signal<CharacterType> heroUpgraded;  // a hero has reached the top step
  Signal<bool> clockStopped;           // true: the battle's clock waits until the field is empty; false: it runs again

  Signal<CharacterType> heroSpawned;
  Signal<> recipeArrived;
  // Set by tutorials. While it returns true, no heroes merge; CheckCharacterMerge starts the merges later.
  std::function<bool()> areMergesPaused;
  Signal<bool, float> ended;  // whether the battle was won, and the seconds to wait before the result is shown
};
