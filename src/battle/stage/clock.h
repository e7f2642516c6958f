// The battle's clock. It counts the seconds, sets the speed of the world, handles pauses and the slow motion after a
// boss's death, and ends the battle when its time is up.
#pragma once

#include <vector>

#include "battle/stage/in_game_stage.h"
#include "engine/base/curve.h"

class InGameTimeController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState command) override;

  void SetPause(bool pause);
  void SetTimeScale();              // applies speed, pause and slow motion to the world
  void ChangeTimeScale();           // switches to the next speed, when the player taps the speed button
  void SetBossEffect(bool active);  // the slow motion after a boss's death

  float TimeScale() const { return timeScale_; }
  bool IsRushHour() const { return CurrentTime >= RushHourStartTime && CurrentTime < RushHourEndTime; }

  bool GameStart = false;      // true from the beginning to the end of the battle
  bool TimeFlow = true;        // false: the clock waits until the field is empty
  bool TimeFlow_Skill = true;  // false: a skill has stopped the clock
  bool IsPaused = false;       // by a popup, a choice or a dragged hero
  float CurrentTime = 0;       // seconds since the start of the battle
  float RushHourStartTime = 0, RushHourEndTime = 0;
  float BerserkTime = 0;  // remaining seconds of the sauce that makes all heroes stronger

  float bossDieTimeScaleAnimationTime = 1.2f;  // real seconds
  Curve bossDieTimeScaleAnimationCurve{{{0, 0.25f}, {0.7f, 0.3f}, {1, 1}}};
  FIELDS(bossDieTimeScaleAnimationTime, bossDieTimeScaleAnimationCurve)

 protected:
  void Frame(float seconds) override;

 private:
  void UpdateMute();
  void NotifyAlarms();
  void OnSecondsPassed(int from, int to);
  void EndIfTimeIsUp();
  std::vector<float> boxTimes_;  // the seconds at which boxes with a countdown appear
  size_t nextBox_ = 0;
  bool wasRushHour_ = false;
  float timeScale_ = 1;
  float slowMotion_ = -1;  // real seconds since the slow motion began; -1 if there is none
  bool isMuted_ = false;
};
