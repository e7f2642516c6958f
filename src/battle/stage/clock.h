// The battle's clock: its seconds, its speed, its pauses, the slow motion of a boss's end, and when time is up.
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
  void SetTimeScale();     // tells the world how fast it goes
  void ChangeTimeScale();  // the speed button
  void SetBossEffect(bool active);

  float TimeScale() const { return timeScale_; }
  bool IsRushHour() const { return CurrentTime >= RushHourStartTime && CurrentTime < RushHourEndTime; }

  bool GameStart = false;      // it runs, from the beginning to the end of the battle
  bool TimeFlow = true;        // false: it waits until the field is empty
  bool TimeFlow_Skill = true;  // false: a skill holds it
  bool IsPaused = false;
  float CurrentTime = 0;  // seconds of the battle
  float RushHourStartTime = 0, RushHourEndTime = 0;
  float BerserkTime = 0;  // seconds left

  float bossDieTimeScaleAnimationTime = 1.2f;  // real seconds
  Curve bossDieTimeScaleAnimationCurve{{{0, 0.25f}, {0.7f, 0.3f}, {1, 1}}};
  FIELDS(bossDieTimeScaleAnimationTime, bossDieTimeScaleAnimationCurve)

 protected:
  void Frame(float seconds) override;

 private:
  void UpdateMute();
  void NotifyAlarms();
  void TellSeconds(int from, int to);
  void CheckEnd();
  std::vector<float> boxTimes_;  // when the boxes come that are announced by a countdown
  size_t nextBox_ = 0;
  bool wasRushHour_ = false;
  float timeScale_ = 1;
  float slowMotion_ = -1;  // real seconds of it that have passed
  bool isMuted_ = false;
};
