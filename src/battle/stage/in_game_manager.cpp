/*
 * Runs the loading with its progress callback, makes the stage when told that loading is complete,
 * and destroys it in Clear. The stage exists before stageLoaded fires.
 */
#include "battle/stage/in_game_manager.h"

#include "engine/world/template.h"
#include "foundation/load_list.h"
#include "playerdata/quest_manager.h"
#include "playerdata/user_data_manager.h"

COMPONENT(InGameManager)

void InGameManager::OnLoad(std::function<void(float)> progress, std::function<void()> complete) {
  Function::ExecuteLoadList({[this](auto done) { Load(std::move(done)); }}, std::move(complete), std::move(progress));
}

void InGameManager::LoadProcessComplete() {
  stage_ = Make("templates/stages/meadow", Owner());
  stageLoaded();
  QuestManager::SendUserEventAction(UserEventType::GamePlay, 1);
  // Only the stage right after the player's progress counts: stage 4 if StageNo() is 3, in the
  // current chapter.
  const bool isNext = call_.stageType == StageType::Normal && call_.chapterNo == UserDataManager::Chapter() &&
                      call_.stageNo == UserDataManager::StageNo() + 1;
  if (isNext) UserDataManager::SetLastStagePlayCount(UserDataManager::LastStagePlayCount() + 1);
}

void InGameManager::Clear() {
  if (stage_) stage_->Destroy();
}
