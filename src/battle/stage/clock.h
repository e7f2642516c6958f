// The battle's clock. It counts the seconds of the battle, and ends the battle when the time is up. It also sets the
// speed of the game: the speed that the player has chosen, pauses, and the slow motion after a boss's death.
#pragma once

#include <vector>

#include "battle/stage/in_game_stage.h"
#include "engine/base/curve.h"

class InGameTimeController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState newState) override;

  // Only stops or restarts the time. To pause the battle, call InGameStage::SetGamePause.
  void SetPause(bool pause);
  void SetTimeScale();              // updates the speed of the game
  void ChangeTimeScale();           // switches to the next speed; called when the player taps the speed button
  void SetBossEffect(bool active);  // starts or ends the slow motion after a boss's death

  float TimeScale() const { return chosenTimeScale_; }
  bool IsRushHour() const { return CurrentTime >= RushHourStartTime && CurrentTime < RushHourEndTime; }

  bool GameStart = false;      // true from the start to the end of the battle
  bool TimeFlow = true;        // false: the clock stands still until all monsters are dead
  bool TimeFlow_Skill = true;  // false: the clock stands still because of a skill
  bool IsPaused = false;       // true while a popup or a choice is open, and while the player drags a hero
  float CurrentTime = 0;       // seconds since the start of the battle
  float RushHourStartTime = 0, RushHourEndTime = 0;
  float BerserkTime = 0;  // seconds until the bonus of InGameItem_Berserk ends

  float bossDieTimeScaleAnimationTime = 1.2f;  // the length of the slow motion, in real seconds
  Curve bossDieTimeScaleAnimationCurve{{{0, 0.25f}, {0.7f, 0.3f}, {1, 1}}};
  FIELDS(bossDieTimeScaleAnimationTime, bossDieTimeScaleAnimationCurve)

 protected:
  void OnUpdate(float seconds) override;

 private:
  void MuteSoundsInSlowMotion();
  void EmitRushHourAndBoxTimer();
  void RunTimedEventsBetween(int previousSecond, int currentSecond);
  void EndIfTimeIsUp();
  std::vector<float> boxSpawnTimes_;  // the seconds of the battle in which the boxes with a countdown appear
  size_t nextBoxIndex_ = 0;           // in boxSpawnTimes_
  bool wasRushHour_ = false;
  float chosenTimeScale_ = 1;
  static constexpr float noSlowMotion = -1;        // a value of elapsedSlowMotionSeconds_
  float elapsedSlowMotionSeconds_ = noSlowMotion;  // real seconds since the slow motion began
  bool isMuted_ = false;
};
