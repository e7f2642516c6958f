// The signals of a running battle. The battle screen, the popups and the tutorials listen to them. The battle also
// works without listeners.
#pragma once

#include <functional>

#include "battle/stage/battle_data.h"
#include "engine/base/signal.h"
#include "foundation/ids/monster_type.h"

// The content of a box that the player has opened. InGameExpController::GrantHeroesAndSkillsAndCloseBox grants it.
struct BoxReward {
  std::string id;
  bool isLucky = false;
  std::vector<LevelUpDataInfo> prizes;
  BigInteger gold;  // only in lucky boxes: gold in addition to the prizes
};

struct BattleEvents {
  // ---- choices ----
  // The battle is paused until the player has chosen. If a signal has no listeners, the battle makes the choice itself.
  Signal<> levelUpChoiceOpened;  // handled with InGameExpController::GetOffers, RerollOffers and ChooseOffer
  Signal<> boxOpened;            // handled with InGameExpController::GetOpenBox and GrantHeroesAndSkillsAndCloseBox
  Signal<> reviveOffered;        // handled with InGameSkillController::UseItem or InGameWallController::DeclineRevive

  // ---- events that are announced on the screen ----
  Signal<MonsterType> bossHourStarted;
  Signal<> bossHourEnded;
  Signal<> rushHourStarted;
  Signal<CharacterType> heroReachedMaxStep;  // a hero has reached step 3, the highest step
  Signal<bool> clockStoppedChanged;  // true: the battle's clock stops until the field is empty; false: it goes on

  Signal<CharacterType> heroSpawned;
  Signal<> recipeCollected;
  // Tutorials set this function to pause merges. When the pause ends, the tutorial must call
  // InGameCharacterController::CheckCharacterMerge.
  std::function<bool()> areMergesPaused;
  Signal<bool, float> battleEnded;  // whether the player has won, and the seconds until the result page opens
};
