// Signals of a battle for its display, its popups and lessons. The battle also goes on if nothing listens.
#pragma once

#include <functional>

#include "battle/stage/battle_records.h"
#include "engine/base/signal.h"
#include "foundation/ids/monster_type.h"

// What a box holds, until it is taken: InGameExpController::TakeBox.
struct BoxReward {
  std::string id;
  bool isLucky = false;
  std::vector<LevelUpDataInfo> entries;
  BigInteger gold;  // of a lucky box: what its wheel starts from
};

struct BattleEvents {
  // ---- questions: the battle waits for the answer. If nobody listens, it takes the first one itself ----
  Signal<> levelUp;  // InGameExpController::Offers, Reroll, Pick
  Signal<> box;      // InGameExpController::Box, TakeBox
  Signal<> revive;   // InGameWallController::Revive, GiveUp

  // ---- alarms ----
  Signal<MonsterType> bossHour;
  Signal<> bossHourOver;
  Signal<> rushHour;
  Signal<CharacterType> heroUpgraded;  // to the top step
  Signal<bool> clockStopped;           // until the field is empty; and then that it goes on

  Signal<CharacterType> heroSpawned;
  Signal<> recipeArrived;
  std::function<bool()> areMergesPaused;  // set by lessons. True: merges wait until CheckCharacterMerge
  Signal<bool, float> ended;              // cleared or lost; the result may be shown after so many seconds
};
