/*
 * Advances the battle's time each frame and derives the world's time scale from three pieces of
 * state: IsPaused, the slow motion and chosenTimeScale_. Code that changes one of them has to call
 * SetTimeScale afterwards, which lets the pause win over the slow motion and the slow motion over
 * the chosen speed. OnUpdate moves CurrentTime on and hands the whole seconds that have passed to
 * RunTimedEventsBetween, which starts the waves; EndIfTimeIsUp then decides on the result.
 * Initialize needs the stage's Delegate and WaveSourceStage, so both have to be set before it.
 */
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
constexpr float battleSpeeds[] = {1, 1.5f, 2, 3, 4, 5, 6};
constexpr float boxCountdownTime = 30;  // the screen shows a countdown for the last 30 seconds until a box appears
// RunTimedEventsBetween leaves out its first argument, so the pair -1 and 0 makes it run second 0,
// which no later frame would start.
constexpr int lastSecondBeforeBattle = -1, firstBattleSecond = 0;
constexpr int fastMusicTime = 10;  // the music is faster in the last 10 seconds of a resource dungeon

// Returns the game speed for `speedStep`, the saved setting from 1 to 7. The settings 4 and 7 need the item
// InGameSpeedX3. Without this item, their speed is 1.
float GetUnlockedBattleSpeed(int speedStep) {
  if (speedStep < 1 || speedStep > int(std::size(battleSpeeds))) return 1;
  const bool needsItem = speedStep == 4 || speedStep == 7;
  const bool hasItem = UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::InGameSpeedX3);
  return needsItem && !hasItem ? 1 : battleSpeeds[speedStep - 1];
}
}  // namespace

void InGameTimeController::Initialize() {
  CurrentTime = 0;
  chosenTimeScale_ = GetUnlockedBattleSpeed(UserDataManager::BattleSpeedStep());
  for (const auto& [spawnSecond, spawnRows] :
       Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(Stage().WaveSourceStage->SpawnInfoIndex))
    for (const InGameStageSpawnInfoData* spawnRow : spawnRows) {
      const bool isBoxWithCountdown = spawnRow->IsBox() && spawnRow->RushHour;
      if (!isBoxWithCountdown) continue;
      // nextBoxIndex_ only moves forward through this list, so the times must be added in
      // ascending order. The break keeps one entry for a second, even if two boxes appear in it.
      boxSpawnTimes_.push_back(float(spawnSecond));
      break;
    }
  InGameDelegateController& delegates = *Stage().Delegate;
  delegates.TimeScaleInfoChange.Initialize([this](auto& signal) { signal.Emit(chosenTimeScale_, IsPaused); });
  delegates.TimeInfoChange.Initialize([this](auto& signal) {
    if (GameStart) signal.Emit(CurrentTime);
  });
  delegates.BoxTimerInfoChange.Initialize([this](auto& signal) {
    if (nextBoxIndex_ < boxSpawnTimes_.size()) signal.Emit(boxSpawnTimes_[nextBoxIndex_] - CurrentTime);
  });
  delegates.RushHourInfoChange.Initialize(
      [this](auto& signal) { signal.Emit(RushHourEndTime - CurrentTime, RushHourEndTime - RushHourStartTime); });
}

void InGameTimeController::Clear() {
  GameStart = IsPaused = false;
  chosenTimeScale_ = 1;
  elapsedSlowMotionSeconds_ = noSlowMotion;
  SetTimeScale();
}

void InGameTimeController::SetGameState(InGameState newState) {
  switch (newState) {
    case InGameState::GameStart:
      GameStart = TimeFlow = TimeFlow_Skill = true;
      CurrentTime = 0;
      RunTimedEventsBetween(lastSecondBeforeBattle, firstBattleSecond);
      return SetTimeScale();
    case InGameState::GamePause: return SetPause(true);
    case InGameState::GameContinue: return SetPause(false);
    case InGameState::GameEnd:
      // A slow motion that is still running is not stopped here: OnUpdate plays it to its end even
      // when GameStart is false.
      GameStart = IsPaused = false;
      chosenTimeScale_ = 1;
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

// Updates the speed of the game. Also changes the length of the fixed steps, so that heroes and monsters fight in the
// same way at any game speed.
void InGameTimeController::SetTimeScale() {
  Time& time = GetWorld().time;
  const bool isSlow = elapsedSlowMotionSeconds_ != noSlowMotion;
  time.scale = IsPaused ? 0
               : isSlow
                   ? bossDieTimeScaleAnimationCurve.GetValue(elapsedSlowMotionSeconds_ / bossDieTimeScaleAnimationTime)
                   : chosenTimeScale_;
  const float gameSecondsPerStep = isSlow ? 0.02f : 0.015f;
  // A step covers 0.015 seconds of the game at any chosen speed: at speed 3 it is 0.015 / 3 =
  // 0.005 real seconds. During a pause the scale is 0, so the last step stays and nothing is
  // divided by zero.
  if (time.scale > 0) {
    const float realSecondsPerStep = gameSecondsPerStep / time.scale;
    time.step = realSecondsPerStep;
  }
  MuteSoundsInSlowMotion();
}

// Mutes the sound effects during the slow motion after a boss's death, but not while the battle is paused.
void InGameTimeController::MuteSoundsInSlowMotion() {
  const bool shouldMute = elapsedSlowMotionSeconds_ != noSlowMotion && !IsPaused;
  // SetTimeScale runs in each frame of the slow motion, so the old value is compared to call
  // StopSFX only on a change.
  const bool wasMuted = std::exchange(isMuted_, shouldMute);
  if (wasMuted != shouldMute && SoundManager::IsInstance()) SoundManager::Instance()->StopSFX(shouldMute);
}

void InGameTimeController::ChangeTimeScale() {
  const bool hasItem = UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::InGameSpeedX3);
  const int maxSpeedStep = hasItem ? 4 : 3;
  // The comparison of floats is exact because chosenTimeScale_ only takes values from
  // battleSpeeds. Speed 2 is step 3: with the item the next is step 4, speed 3, and without it
  // step 1. A saved step above 4 also goes back to 1.
  const int speedStep =
      int(std::find(std::begin(battleSpeeds), std::end(battleSpeeds), chosenTimeScale_) - std::begin(battleSpeeds)) + 1;
  const int nextSpeedStep = speedStep < maxSpeedStep ? speedStep + 1 : 1;
  chosenTimeScale_ = battleSpeeds[nextSpeedStep - 1];
  UserDataManager::SetBattleSpeedStep(nextSpeedStep);
  SetTimeScale();
  Stage().Delegate->TimeScaleInfoChange.Execute();
}

void InGameTimeController::SetBossEffect(bool active) {
  elapsedSlowMotionSeconds_ = active ? 0 : noSlowMotion;
  SetTimeScale();
}

// ---- the passing of time ----

void InGameTimeController::OnUpdate(float seconds) {
  if (IsPaused) return;
  constexpr bool inactive = false;
  if (BerserkTime > 0) {
    BerserkTime -= seconds;
    if (BerserkTime <= 0) Stage().Board->RefreshItemBuff(inactive);
  }
  if (elapsedSlowMotionSeconds_ != noSlowMotion) {
    // Real seconds are counted, since the game's own seconds are stretched by the very slow motion
    // that they would measure.
    elapsedSlowMotionSeconds_ += GetWorld().time.realFrameSeconds;
    if (elapsedSlowMotionSeconds_ > bossDieTimeScaleAnimationTime)
      SetBossEffect(inactive);
    else
      SetTimeScale();
  }
  if (!GameStart) return;
  if (!TimeFlow) return Stage().Spawner->CheckRemainMonster();
  if (!TimeFlow_Skill) return;
  const int previousSecond = int(CurrentTime);
  CurrentTime += seconds;
  RunTimedEventsBetween(previousSecond, int(CurrentTime));
  EmitRushHourAndBoxTimer();
  if (GameStart) EndIfTimeIsUp();
}

// Updates the display of the rush hour and of the countdown to the next box.
void InGameTimeController::EmitRushHourAndBoxTimer() {
  // wasRushHour_ causes one more update after the rush hour is over, in which the seconds left are
  // 0 or less.
  if (wasRushHour_ || IsRushHour()) Stage().Delegate->RushHourInfoChange.Execute();
  wasRushHour_ = IsRushHour();
  if (nextBoxIndex_ < boxSpawnTimes_.size() && CurrentTime >= boxSpawnTimes_[nextBoxIndex_] - boxCountdownTime) {
    Stage().Delegate->BoxTimerInfoChange.Execute();
    if (boxSpawnTimes_[nextBoxIndex_] < CurrentTime) ++nextBoxIndex_;
  }
}

// Starts the monster waves of each second since the previous frame. A slow frame can last several seconds.
void InGameTimeController::RunTimedEventsBetween(int previousSecond, int currentSecond) {
  if (currentSecond <= previousSecond) return;
  for (int second = previousSecond + 1; second <= currentSecond; ++second) Stage().Spawner->ActiveSpawnWave(second);
  Stage().Delegate->TimeInfoChange.Execute();
  const int fastMusicStart = Stage().Info->Time - fastMusicTime;
  // A range is tested, not one second, so that a slow frame can't jump over the start. With a Time
  // of 60 the music changes at 50, also when the frame goes from 49 to 51.
  const bool startsFastMusic = previousSecond < fastMusicStart && currentSecond >= fastMusicStart;
  if (Stage().IsResourceDungeon() && startsFastMusic && SoundManager::IsInstance())
    SoundManager::Instance()->SpeedUpBGM();
  constexpr int secondsBetweenReports = 30;
  if (currentSecond % secondsBetweenReports == 0)
    Analytics::LogDesignEvent(
        fmt::format("StageProgress:{}:{}:{:03}", Stage().Setup.chapterNo, Stage().Setup.stageNo, currentSecond));
}

void InGameTimeController::EndIfTimeIsUp() {
  const bool isTimeUp = CurrentTime >= float(Stage().Info->Time);
  if (!isTimeUp) return;
  // A resource dungeon is lost if a monster is left when the time is up. In other stages living
  // bosses hold the end back: this runs again in each later frame in which the clock runs, until
  // RemainBossCount is 0.
  if (Stage().IsResourceDungeon()) {
    const bool areAllMonstersDead = Stage().Exp->KillCount >= Stage().Spawner->AllMonsterCount;
    if (areAllMonstersDead)
      Stage().SetStageClear();
    else
      Stage().SetStageFail();
  } else if (Stage().Spawner->RemainBossCount <= 0) {
    Stage().SetStageClear();
  }
}
