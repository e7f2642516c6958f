// What a battle tells those above it: its display, its popups, lessons. They listen; the battle goes on by itself if
// nobody does.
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

struct BattleNews {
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

  Signal<CharacterType> heroCame;
  Signal<> recipeArrived;
  std::function<bool()> holdsMerge;  // those who teach ask for a merge to wait: CheckCharacterMerge makes up for it
  Signal<bool, float> ended;         // cleared or lost; the result may be shown after so many seconds
};
