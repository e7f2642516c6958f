#include "battle/stage/clock.h"

#include <fmt/format.h>

#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "battle/stage/display_values.h"
#include "battle/stage/waves.h"
#include "media/sound_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/stage.h"

COMPONENT(InGameTimeController)

namespace {
constexpr float speeds[] = {1, 1.5f, 2, 3, 4, 5, 6};
constexpr float boxCountdownTime = 30;  // seconds before a box appears
constexpr int fastMusicTime = 10;       // seconds before the end of a resource dungeon, in which the music is faster

// Returns the speed for a saved speed step, which begins with 1. The steps 4 and 7 need InGameSpeedX3; without it, as
// for an invalid step, the speed is 1.
float GetSpeed(int step) {
  if (step < 1 || step > int(std::size(speeds))) return 1;
  const bool isOwned = UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::InGameSpeedX3);
  return (step == 4 || step == 7) && !isOwned ? 1 : speeds[step - 1];
}
}  // namespace

void InGameTimeController::Initialize() {
  CurrentTime = 0;
  timeScale_ = GetSpeed(UserDataManager::BattleSpeedStep());
  for (const auto& [second, rows] :
       Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(Stage().WaveInfo->SpawnInfoIndex))
    for (const InGameStageSpawnInfoData* row : rows)
      if (row->IsBox() && row->RushHour) {
        boxTimes_.push_back(float(second));
        break;
      }
  InGameDelegateController& delegates = *Stage().Delegate;
  delegates.TimeScaleInfoChange.Initialize([this](auto& signal) { signal.Emit(timeScale_, IsPaused); });
  delegates.TimeInfoChange.Initialize([this](auto& signal) {
    if (GameStart) signal.Emit(CurrentTime);
  });
  delegates.BoxTimerInfoChange.Initialize([this](auto& signal) {
    if (nextBox_ < boxTimes_.size()) signal.Emit(boxTimes_[nextBox_] - CurrentTime);
  });
  delegates.RushHourInfoChange.Initialize(
      [this](auto& signal) { signal.Emit(RushHourEndTime - CurrentTime, RushHourEndTime - RushHourStartTime); });
}

void InGameTimeController::Clear() {
  GameStart = IsPaused = false;
  timeScale_ = 1;
  slowMotion_ = -1;
  SetTimeScale();
}

void InGameTimeController::SetGameState(InGameState command) {
  switch (command) {
    case InGameState::GameStart:
      GameStart = TimeFlow = TimeFlow_Skill = true;
      CurrentTime = 0;
      OnSecondsPassed(-1, 0);
      return SetTimeScale();
    case InGameState::GamePause: return SetPause(true);
    case InGameState::GameContinue: return SetPause(false);
    case InGameState::GameEnd:
      GameStart = IsPaused = false;
      timeScale_ = 1;
      return SetTimeScale();
    default: return;
  }
}

// ---- speed ----

void InGameTimeController::SetPause(bool pause) {
  IsPaused = pause;
  SetTimeScale();
  Stage().Delegate->TimeScaleInfoChange.Execute();
}

// Sets the speed of the world. A fixed step covers the same game time at every speed, so that a battle has the same
// result at any speed.
void InGameTimeController::SetTimeScale() {
  Time& time = GetWorld().time;
  const bool isSlow = slowMotion_ >= 0;
  time.scale = IsPaused ? 0
               : isSlow ? bossDieTimeScaleAnimationCurve.GetValue(slowMotion_ / bossDieTimeScaleAnimationTime)
                        : timeScale_;
  if (time.scale > 0) time.step = (isSlow ? 0.02f : 0.015f) / time.scale;
  UpdateMute();
}

// Mutes the sound effects during a boss's slow motion, but not in a pause, because the popup needs them then.
void InGameTimeController::UpdateMute() {
  const bool shouldMute = slowMotion_ >= 0 && !IsPaused;
  if (std::exchange(isMuted_, shouldMute) != shouldMute && SoundManager::IsInstance())
    SoundManager::Instance()->StopSFX(shouldMute);
}

void InGameTimeController::ChangeTimeScale() {
  const bool isOwned = UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::InGameSpeedX3);
  const int stepCount = isOwned ? 4 : 3;
  int step = int(std::find(std::begin(speeds), std::end(speeds), timeScale_) - std::begin(speeds)) + 1;
  step = step < stepCount ? step + 1 : 1;
  timeScale_ = speeds[step - 1];
  UserDataManager::SetBattleSpeedStep(step);
  SetTimeScale();
  Stage().Delegate->TimeScaleInfoChange.Execute();
}

void InGameTimeController::SetBossEffect(bool active) {
  slowMotion_ = active ? 0 : -1;
  SetTimeScale();
}

// ---- seconds ----

void InGameTimeController::Frame(float seconds) {
  if (IsPaused) return;
  if (BerserkTime > 0 && (BerserkTime -= seconds) <= 0) Stage().Board->RefreshItemBuff(false);
  if (slowMotion_ >= 0) {
    slowMotion_ += GetWorld().time.realFrameSeconds;
    if (slowMotion_ > bossDieTimeScaleAnimationTime)
      SetBossEffect(false);
    else
      SetTimeScale();
  }
  if (!GameStart) return;
  if (!TimeFlow) return Stage().Spawner->CheckRemainMonster();
  if (!TimeFlow_Skill) return;
  const int previousSecond = int(CurrentTime);
  CurrentTime += seconds;
  OnSecondsPassed(previousSecond, int(CurrentTime));
  NotifyAlarms();
  if (GameStart && CurrentTime >= float(Stage().Info->Time)) EndIfTimeIsUp();
}

// Sends the rush hour first, because the display hides the box timer while a rush hour is shown.
void InGameTimeController::NotifyAlarms() {
  if (wasRushHour_ || IsRushHour()) Stage().Delegate->RushHourInfoChange.Execute();
  wasRushHour_ = IsRushHour();
  if (nextBox_ < boxTimes_.size() && CurrentTime >= boxTimes_[nextBox_] - boxCountdownTime) {
    Stage().Delegate->BoxTimerInfoChange.Execute();
    if (boxTimes_[nextBox_] < CurrentTime) ++nextBox_;
  }
}

// Called with the previous and the present second. Starts the waves of each second between them, also if one frame
// covers several seconds. A missing boss would keep the battle from ending.
void InGameTimeController::OnSecondsPassed(int from, int to) {
  if (to <= from) return;
  for (int second = from + 1; second <= to; ++second) Stage().Spawner->ActiveSpawnWave(second);
  Stage().Delegate->TimeInfoChange.Execute();
  const int fastMusicStart = Stage().Info->Time - fastMusicTime;
  if (Stage().IsResourceDungeon() && from < fastMusicStart && to >= fastMusicStart && SoundManager::IsInstance())
    SoundManager::Instance()->SpeedUpBGM();
  if (to % 30 == 0)
    Analytics::LogDesignEvent(
        fmt::format("StageProgress:{}:{}:{:03}", Stage().Setup.chapterNo, Stage().Setup.stageNo, to));
}

void InGameTimeController::EndIfTimeIsUp() {
  if (Stage().IsResourceDungeon()) {
    if (Stage().Exp->KillCount < Stage().Spawner->AllMonsterCount)
      Stage().SetStageFail();
    else
      Stage().SetStageClear();
  } else if (Stage().Spawner->RemainBossCount <= 0) {
    Stage().SetStageClear();
  }
}
