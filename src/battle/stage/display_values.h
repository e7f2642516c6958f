// The values that the battle screen shows. Each value has a DelegateSet that tells listeners when the value changes.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "foundation/runtime/delegate_set.h"

class MonsterController;

class InGameDelegateController : public InGameStageObject {
 public:
  Signal<> SlotInfoChange;                        // a hero was added to the board, removed or moved
  Signal<PassiveSkillType, int> SkillInfoChange;  // the passive skill that has changed, and its level

  DelegateSet<int> LevelInfoChange;
  DelegateSet<float, float> ExpInfoChange;  // the current experience, and the experience that the next level needs
  DelegateSet<float, float, float> HpInfoChange;  // the wall's current health, its maximum, and its shield
  DelegateSet<float> TimeInfoChange;              // the battle's time in seconds, sent each second
  // The living bosses. Sent when a boss appears, loses health or dies, but not when the last boss dies.
  DelegateSet<const std::vector<Handle<MonsterController>>&> BossInfoChange;
  DelegateSet<float, float> RushHourInfoChange;  // the remaining seconds of the rush hour, and its length
  DelegateSet<float> BoxTimerInfoChange;         // seconds until the next box
  DelegateSet<int> KillCountInfoChange;
  DelegateSet<float, bool> TimeScaleInfoChange;  // the speed, and whether the battle is paused
};
