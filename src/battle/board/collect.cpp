/*
 * Turns a tap beside the heroes, or a timer in OnUpdate, into one call that collects experience
 * orbs, drops and boxes.
 */
#include "battle/board/collect.h"

#include "battle/board/board.h"
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/stage/waves.h"
#include "media/input_manager.h"
#include "playerdata/owned/user_data_manager.h"

COMPONENT(InGameCollectController)

void InGameCollectController::Clear() { tapSubscription_.End(); }

void InGameCollectController::SetGameState(InGameState newState) {
  const bool isPlaying = newState == InGameState::GameStart || newState == InGameState::GameContinue;
  if (newState == InGameState::GameStart) EnableLevelUp = true;
  // From here on OnUpdate stops collecting, and InGameExpController::ArriveExp ignores orbs that
  // still arrive.
  if (newState == InGameState::GameEnd) EnableLevelUp = false;
  AutoCollect = isPlaying && UserDataManager::AutoCollect();
  // Ends the old listener in every state change, so that none stays active outside of GameStart
  // and GameContinue.
  tapSubscription_.End();
  if (isPlaying && InputManager::IsInstance())
    tapSubscription_ =
        InputManager::Instance()->AddListener(InputManager::Touch::M1_Down, [this](Vec2 pixel) { OnTouchDown(pixel); });
}

void InGameCollectController::OnTouchDown(Vec2 pixel) {
  const bool isHeroTouched = Stage().Board->GetCharacterControllerTouchPosition(pixel) != nullptr;
  if (!isHeroTouched) CollectAllItems();
}

void InGameCollectController::CollectAllItems() {
  Stage().Exp->CollectExp();
  Stage().Drops->CollectIngredient();
  Stage().Spawner->CollectBox();
}

void InGameCollectController::OnUpdate(float seconds) {
  if (!EnableLevelUp || !AutoCollect) return;
  secondsSinceCollect_ += seconds;
  if (secondsSinceCollect_ < autoCollectTime) return;
  // Keeps the overshoot: if 2.1 seconds have passed at an interval of 2, the next interval starts
  // at 0.1.
  secondsSinceCollect_ -= autoCollectTime;
  CollectAllItems();
}
