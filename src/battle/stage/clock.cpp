#include "battle/stage/clock.h"

#include <fmt/format.h>

#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "battle/stage/channels.h"
#include "battle/stage/waves.h"
#include "media/sound_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/stage.h"

COMPONENT(InGameTimeController)

namespace {
constexpr float speeds[] = {1, 1.5f, 2, 3, 4, 5, 6};
constexpr float alarmTime = 30;  // seconds that a box is told before it comes
constexpr int hurryTime = 10;    // seconds before the end of a minute that has to be enough

// A saved step counts from 1. Two of them have to be owned.
float SpeedOf(int step) {
  if (step < 1 || step > int(std::size(speeds))) return 1;
  const bool isOwned = UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::InGameSpeedX3);
  return (step == 4 || step == 7) && !isOwned ? 1 : speeds[step - 1];
}
}  // namespace

void InGameTimeController::Initialize() {
  CurrentTime = 0;
  timeScale_ = SpeedOf(UserDataManager::BattleSpeedStep());
  for (const auto& [second, rows] :
       Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(Stage().Layout->SpawnInfoIndex))
    for (const InGameStageSpawnInfoData* row : rows)
      if (row->IsBox() && row->RushHour) {
        boxTimes_.push_back(float(second));
        break;
      }
  InGameDelegateController& news = *Stage().Delegate;
  news.TimeScaleInfoChange.Initialize([this](auto& tell) { tell.Emit(timeScale_, IsPaused); });
  news.TimeInfoChange.Initialize([this](auto& tell) {
    if (GameStart) tell.Emit(CurrentTime);
  });
  news.BoxTimerInfoChange.Initialize([this](auto& tell) {
    if (nextBox_ < boxTimes_.size()) tell.Emit(boxTimes_[nextBox_] - CurrentTime);
  });
  news.RushHourInfoChange.Initialize(
      [this](auto& tell) { tell.Emit(RushHourEndTime - CurrentTime, RushHourEndTime - RushHourStartTime); });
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
      TellSeconds(-1, 0);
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

// A fixed step is as long in the game's time at every speed, so that the same battle comes of it.
void InGameTimeController::SetTimeScale() {
  Time& time = GetWorld().time;
  const bool isSlow = slowMotion_ >= 0;
  time.scale = IsPaused ? 0
               : isSlow ? bossDieTimeScaleAnimationCurve.At(slowMotion_ / bossDieTimeScaleAnimationTime)
                        : timeScale_;
  if (time.scale > 0) time.step = (isSlow ? 0.02f : 0.015f) / time.scale;
  UpdateMute();
}

// A boss falls in silence. In a pause the slow motion stands still, and what is heard belongs to a popup.
void InGameTimeController::UpdateMute() {
  const bool isSilent = slowMotion_ >= 0 && !IsPaused;
  if (std::exchange(isMuted_, isSilent) != isSilent && SoundManager::IsInstance())
    SoundManager::Instance()->StopSFX(isSilent);
}

void InGameTimeController::ChangeTimeScale() {
  const bool isOwned = UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::InGameSpeedX3);
  const int steps = isOwned ? 4 : 3;
  int step = int(std::find(std::begin(speeds), std::end(speeds), timeScale_) - std::begin(speeds)) + 1;
  step = step < steps ? step + 1 : 1;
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
    slowMotion_ += GetWorld().time.realFrame;
    if (slowMotion_ > bossDieTimeScaleAnimationTime)
      SetBossEffect(false);
    else
      SetTimeScale();
  }
  if (!GameStart) return;
  if (!TimeFlow) return Stage().Spawner->CheckRemainMonster();
  if (!TimeFlow_Skill) return;
  const int before = int(CurrentTime);
  CurrentTime += seconds;
  TellSeconds(before, int(CurrentTime));
  NotifyAlarms();
  if (GameStart && CurrentTime >= float(Stage().Info->Time)) CheckEnd();
}

// A rush hour first, for it tells of its own box.
void InGameTimeController::NotifyAlarms() {
  if (wasRushHour_ || IsRushHour()) Stage().Delegate->RushHourInfoChange.Execute();
  wasRushHour_ = IsRushHour();
  if (nextBox_ < boxTimes_.size() && CurrentTime >= boxTimes_[nextBox_] - alarmTime) {
    Stage().Delegate->BoxTimerInfoChange.Execute();
    if (boxTimes_[nextBox_] < CurrentTime) ++nextBox_;
  }
}

// Each second that has passed reaches the waves, also when a frame jumps over several: a boss left out would never let
// the battle end.
void InGameTimeController::TellSeconds(int from, int to) {
  if (to <= from) return;
  for (int second = from + 1; second <= to; ++second) Stage().Spawner->ActiveSpawnWave(second);
  Stage().Delegate->TimeInfoChange.Execute();
  const int hurries = Stage().Info->Time - hurryTime;
  if (Stage().IsResourceDungeon() && from < hurries && to >= hurries && SoundManager::IsInstance())
    SoundManager::Instance()->HurryBGM();
  if (to % 30 == 0)
    Analytics::LogDesignEvent(
        fmt::format("StageProgress:{}:{}:{:03}", Stage().Setup.chapterNo, Stage().Setup.stageNo, to));
}

void InGameTimeController::CheckEnd() {
  if (Stage().IsResourceDungeon()) {
    if (Stage().Exp->KillCount < Stage().Spawner->AllMonsterCount)
      Stage().SetStageFail();
    else
      Stage().SetStageClear();
  } else if (Stage().Spawner->RemainBossCount <= 0) {
    Stage().SetStageClear();
  }
}
