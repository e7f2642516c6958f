// The signals of a running battle. The display, its popups and the tutorials listen to them; the battle also works
// without listeners.
#pragma once

#include <functional>

#include "battle/stage/battle_data.h"
#include "engine/base/signal.h"
#include "foundation/ids/monster_type.h"

// The content of an opened box, until InGameExpController::GrantOpenBox grants it.
struct BoxReward {
  std::string id;
  bool isLucky = false;
  std::vector<LevelUpDataInfo> entries;
  BigInteger gold;  // the gold that a lucky box contains from the start; its wheel can add more
};

struct BattleEvents {
  // ---- choices: the battle pauses until the player has chosen. Without listeners, the battle decides itself ----
  Signal<> levelUpChoiceOpened;  // handled with InGameExpController::GetOffers, RerollOffers and ChooseOffer
  Signal<> boxOpened;            // handled with InGameExpController::GetOpenBox and GrantOpenBox
  Signal<> reviveOffered;        // handled with InGameSkillController::UseItem or InGameWallController::DeclineRevive

  // ---- alarms ----
  Signal<MonsterType> bossHourStarted;
  Signal<> bossHourEnded;
  Signal<> rushHourStarted;
  Signal<CharacterType> heroUpgraded;  // a hero has reached the top step
  Signal<bool> clockStoppedChanged;    // true: the battle's clock waits until the field is empty; false: it runs again

  Signal<CharacterType> heroSpawned;
  Signal<> recipeCollected;
  // Set by tutorials. While it returns true, no heroes merge; CheckCharacterMerge starts the merges later.
  std::function<bool()> areMergesPaused;
  Signal<bool, float> battleEnded;  // whether the battle was won, and the seconds to wait before the result is shown
};
