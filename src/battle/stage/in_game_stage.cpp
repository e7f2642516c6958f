/*
 * Leads a battle from Begin to its end and passes each change of state to the controllers. Begin
 * collects them, initializes them and then starts the battle. SetGameState queues changes, so one
 * that is asked for during another waits its turn. openChoiceCount_, isWaitingForPopups_ and
 * IsOver together decide whether a paused battle may go on. End and Abandon both set IsOver first,
 * so the earlier one settles the result; only End goes on to SaveResult.
 */
#include "battle/stage/in_game_stage.h"

#include <fmt/format.h>

#include <algorithm>

#include "battle/board/board.h"
#include "battle/board/collect.h"
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/board/player_skills.h"
#include "battle/stage/camera.h"
#include "battle/stage/clock.h"
#include "battle/stage/display_values.h"
#include "battle/stage/monster_detection.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "engine/base/log.h"
#include "foundation/runtime/popups.h"
#include "platform/analytics.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/monster.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

COMPONENT(InGameStage)
COMPONENT(InGameDelegateController)

void InGameStage::Begin(const BattleSetup& setup, const InGameStageInfoData* stageInfo,
                        const InGameStageInfoData* waveSourceStage, const std::function<void()>& onInitialized) {
  // These come first because controllers read them in Initialize, as the clock does with
  // WaveSourceStage.
  Setup = setup;
  Info = stageInfo;
  WaveSourceStage = waveSourceStage;
  PrepareStage();
  // Finds the controller in the stage's tree by the type of the given pointer. If there is none,
  // the pointer stays as it is and the list gets no entry.
  const auto addController = [this]<class T>(T*& controller) {
    const std::vector<T*> found = Owner().GetAllInTree<T>(includeHidden);
    if (found.empty()) return LogError("The stage has no {}", TypeName<T>());
    controllers_.push_back(controller = found.front());
  };
  // The order of these calls is also the order in which the controllers get Initialize,
  // SetGameState and Clear.
  addController(Delegate), addController(Camera), addController(ScreenEdges), addController(Skill), addController(Wall),
      addController(MonsterDetector), addController(Board), addController(Spawner);
  addController(Drops), addController(Time), addController(DropCollector), addController(Exp);
  // A separate loop, because a controller's Initialize can use others: the clock needs Delegate,
  // so all pointers have to be set before the first call.
  for (InGameStageObject* controller : controllers_) controller->Initialize();
  Listen(PopupsClosed(), [this] {
    if (isWaitingForPopups_) SetGameContinue();
  });
  if (onInitialized) onInitialized();
  constexpr bool isForced = true;  // GameStart is also the initial state
  SetGameState(InGameState::GameStart, isForced);
}

void InGameStage::Clear() {
  for (InGameStageObject* controller : controllers_) controller->Clear();
  controllers_.clear();
}

int InGameStage::GetStageLevel() const { return Function::GetStageLevel(Setup.chapterNo, Setup.stageNo); }

bool InGameStage::IsImmuneDebuff(DebuffType type) const {
  return std::find(immuneDebuffs_.begin(), immuneDebuffs_.end(), type) != immuneDebuffs_.end();
}

float InGameStage::GetResistReduceDamageRatio(AttributeType type) const {
  const float* resist = damageResistances_.Find(type);
  // A resistance of 30 gives the factor (100 - 30) / 100 = 0.7; without an entry the factor is 1.
  return resist ? (100 - *resist) / 100 : 1;
}

std::map<int, MonsterType> InGameStage::DetermineMonsterTypesByNumber() const {
  std::map<int, MonsterType> monsterTypes;
  if (const auto* monsterRows =
          Table_Monster::Instance()->GetMonsterData(WaveSourceStage->Chapter, WaveSourceStage->StageNo))
    for (const auto& [no, monsterRow] : *monsterRows) monsterTypes[no] = monsterRow->MonsterType;
  return monsterTypes;
}

void InGameStage::OnMonsterDied() { Exp->CountKill(); }

int InGameStage::GetIngredientDropCount(CurrencyType ingredient) const {
  const InGameStageDropInfoData* drops = Table_InGameStage::Instance()->GetStageDropInfoData(GetStageLevel());
  return drops && IsNormal() ? drops->GetDropCount(ingredient) : 0;
}

std::pair<CurrencyType, BigInteger> InGameStage::GetRewardSoFar() const {
  return {CurrencyType::Gold, UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::Gold)};
}

// ---- state ----

void InGameStage::SetGameState(InGameState newState, bool forced) {
  if (newState == State && !forced) return;
  pendingStates_.push_back(newState);
  // Without the queue, a controller that pauses the battle during GameStart would make the ones
  // behind it in the list see the pause before the start. The outer call works off what was added.
  const bool isAnotherStateBeingApplied = std::exchange(isApplyingStates_, true);
  if (isAnotherStateBeingApplied) return;
  while (!pendingStates_.empty()) {
    ApplyGameState(pendingStates_.front());
    pendingStates_.pop_front();
  }
  isApplyingStates_ = false;
}

void InGameStage::ApplyGameState(InGameState newState) {
  State = newState;
  for (InGameStageObject* controller : controllers_) controller->SetGameState(newState);
  const bool isPlaying = newState == InGameState::GameStart || newState == InGameState::GameContinue;
  // During the loop State is the change itself; afterwards only Play or Stop remains, so GameEnd
  // also leads to Stop.
  State = isPlaying ? InGameState::Play : InGameState::Stop;
  if (newState == InGameState::GameStart)
    Analytics::LogProgressEvent(ProgressionStatus::Start, Setup.chapterNo, Setup.stageNo);
}

void InGameStage::SetGamePause() {
  if (!IsOver) SetGameState(InGameState::GamePause);
}

void InGameStage::SetGameContinue() {
  // The flag is remembered so that the listener set in Begin tries again when the popups close.
  isWaitingForPopups_ = OpenPopupCount() > 0;
  if (openChoiceCount_ == 0 && !isWaitingForPopups_ && !IsOver) SetGameState(InGameState::GameContinue);
}

void InGameStage::PauseUntilPlayerReacts() {
  // A counter, because a choice can open while another is open: with two, the battle goes on after
  // the second answer.
  ++openChoiceCount_;
  SetGamePause();
}

void InGameStage::ResumeAfterPlayerReacted() {
  --openChoiceCount_;
  SetGameContinue();
}

bool InGameStage::EnableUserAct() const {
  return openChoiceCount_ == 0 && !IsOver && !Board->IsMoveCharacter() && OpenPopupCount() == 0;
}

// ---- the end ----

void InGameStage::SendEndStatistics(bool isClear) const {
  // Two levels in a row share a number: 1 and 2 give 1, 3 and 4 give 2.
  const int stagePairNo = (GetStageLevel() - 1) / 2 + 1;
  if (IsNormal())
    for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
      for (int step = 1; step <= maxStep; ++step)
        if (const float dps = Board->GetCharacterDPS(hero, step); dps > 0)
          Analytics::LogDesignEvent(fmt::format("DPS:{}:{}:{}", stagePairNo, Name(hero), step), dps);
  Analytics::LogProgressEvent(isClear ? ProgressionStatus::Complete : ProgressionStatus::Fail, Setup.chapterNo,
                              Setup.stageNo);
}

// Sends the result of the player's first battle in a new stage to the analytics service.
void InGameStage::SendFirstTryStatistics(std::string_view result) const {
  // InGameManager raises the count before the battle, so 1 means that this is the first try.
  const bool isFirstTry = UserDataManager::LastStagePlayCount() == 1;
  if (IsNormal() && IsFirstUnclearedStage() && isFirstTry)
    Analytics::LogDesignEvent(fmt::format("StageProgress:{}:{}:FirstTry:{}", Setup.chapterNo, Setup.stageNo, result));
}

bool InGameStage::IsFirstUnclearedStage() const {
  return Setup.chapterNo == UserDataManager::Chapter() && Setup.stageNo == UserDataManager::StageNo() + 1;
}

void InGameStage::SetStageClear() { End(true); }
void InGameStage::SetStageFail() { End(false); }

void InGameStage::End(bool isClear) {
  const bool wasOver = std::exchange(IsOver, true);
  if (wasOver) return;
  if (isClear)
    QuestManager::SendUserEventAction(UserEventType::StageClear, 1);
  else
    SendFirstTryStatistics("Fail");
  OnEnd(isClear);
  SetGameState(InGameState::GameEnd);
  if (isClear) Board->Cheer();
  SendEndStatistics(isClear);
  SaveResult(isClear);
}

void InGameStage::SaveResult(bool isClear) {
  if (isClear && IsNormal()) SaveNormalStageClear();
  NotifyResult(isClear, isClear ? cheerTime : 0);
}

void InGameStage::Abandon() {
  const bool wasOver = std::exchange(IsOver, true);
  if (wasOver) return;
  constexpr bool isClear = false;
  SendFirstTryStatistics("Exit");
  OnEnd(isClear);
  // Leaving ends the battle for the controllers too, but without SaveResult: no clear is recorded
  // and NotifyResult is not called.
  SetGameState(InGameState::GameEnd);
  SendEndStatistics(isClear);
}

// Saves the progress when the player minimises the program, because the device may close the program.
void InGameStage::OnPaused(bool paused) {
  if (paused && !IsOver) SaveProgress();
}

void InGameStage::SaveProgress() {
  Exp->GrantGoldOfUnopenedBoxes();
  Drops->GrantAllDrops();
}

void InGameStage::SaveNormalStageClear() {
  // The cut to a whole number makes 99.6 percent 99, so PerfectClear needs a full wall, and
  // HalfClear at least 50.
  const int wallPercent = int(Wall->HP().HPRatio() * 100);
  SendFirstTryStatistics(wallPercent > 99 ? "PerfectClear" : wallPercent > 49 ? "HalfClear" : "Clear");
  UserAchievementData& achievements = UserDataManager::UserAchievementData;
  for (const UserEventType event : {UserEventType::RemainHP50, UserEventType::RemainHP100}) {
    const BigInteger savedPercent = achievements.GetAchievementCount(QuestType::Stage, GetStageLevel(), event);
    // The achievement holds the best percentage so far: with 60 saved and 85 now, 25 is added. A
    // worse result changes nothing.
    if (savedPercent < wallPercent)
      achievements.AddAchievementCount(QuestType::Stage, GetStageLevel(), event, wallPercent - savedPercent);
  }

  // Read before AddClearStage, which may move the progress that IsFirstUnclearedStage compares
  // with.
  const bool isFirstClear = IsFirstUnclearedStage();
  UserDataManager::AddClearStage(Setup.chapterNo, Setup.stageNo);
  if (isFirstClear) {
    Analytics::SendEvent(fmt::format("cf_stage_normal_{}", GetStageLevel()));
    Analytics::LogDesignEvent(fmt::format("StageProgress:{}:{}:ClearCount", Setup.chapterNo, Setup.stageNo),
                              float(UserDataManager::LastStagePlayCount()));
    // The count is reset after it has been logged; the plays of the next stage start from 0.
    UserDataManager::SetLastStagePlayCount(0);
    UserDataManager::UserRestaurantData.LogRestaurantTime();
    UserDataManager::SetSelectedStageNo(Setup.stageNo + 1);
    // On a first clear both chapters were equal before AddClearStage, so the player's is higher
    // only if that call has moved it on.
    if (Setup.chapterNo < UserDataManager::Chapter()) UserDataManager::AddNewOpenChapter(UserDataManager::Chapter());
    GameCallbacks::Get().RequestUpdateUserInfo();
  }
  UserDataManager::UserHeroData.AddStageClearHeroInfo();
  UserDataManager::UserRelicData.AddStageClearRelicInfo();
}
