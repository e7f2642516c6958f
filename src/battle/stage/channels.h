// What the battle's display follows: the values of now for whoever comes, and each change.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "foundation/runtime/delegate_set.h"

class MonsterController;

class InGameDelegateController : public InGameStageObject {
 public:
  DelegateSet<> SlotInfoChange;
  DelegateSet<int> LevelInfoChange;
  DelegateSet<float, float> ExpInfoChange;                                    // now, needed for the level
  DelegateSet<float, float, float> HpInfoChange;                              // of the wall: now, most, shield
  DelegateSet<float> TimeInfoChange;                                          // seconds, each whole one
  DelegateSet<PassiveSkillType, int> SkillInfoChange;                         // the passive skill that grew, its level
  DelegateSet<const std::vector<Handle<MonsterController>>&> BossInfoChange;  // the living ones, if there are any
  DelegateSet<float, float> RushHourInfoChange;                               // seconds left, its length
  DelegateSet<float> BoxTimerInfoChange;                                      // seconds to the next box
  DelegateSet<int> KillCountInfoChange;
  DelegateSet<float, bool> TimeScaleInfoChange;  // the speed, whether it is paused
};
