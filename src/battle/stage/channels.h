// What the battle's display follows. A DelegateSet tells a new listener the present values at once, and then each
// change. A Signal only tells that something happens now.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "foundation/runtime/delegate_set.h"

class MonsterController;

class InGameDelegateController : public InGameStageObject {
 public:
  Signal<> SlotInfoChange;                        // a hero came to the board, left or moved
  Signal<PassiveSkillType, int> SkillInfoChange;  // a passive skill that counts anew, its level

  DelegateSet<int> LevelInfoChange;
  DelegateSet<float, float> ExpInfoChange;                                    // now, needed for the level
  DelegateSet<float, float, float> HpInfoChange;                              // of the wall: now, most, shield
  DelegateSet<float> TimeInfoChange;                                          // seconds, each whole one
  DelegateSet<const std::vector<Handle<MonsterController>>&> BossInfoChange;  // the living ones, if there are any
  DelegateSet<float, float> RushHourInfoChange;                               // seconds left, its length
  DelegateSet<float> BoxTimerInfoChange;                                      // seconds to the next box
  DelegateSet<int> KillCountInfoChange;
  DelegateSet<float, bool> TimeScaleInfoChange;  // the speed, whether it is paused
};
