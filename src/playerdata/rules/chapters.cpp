#include "playerdata/rules/chapters.h"

#include <algorithm>

#include "playerdata/owned/user_data_manager.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

Chapters::State Chapters::GetState(int chapter) {
  const int currentChapter = UserDataManager::Chapter();
  const Table_InGameStage& table = *Table_InGameStage::Instance();
  if (table.IsPlayableChapterLevel(chapter))
    return chapter <= currentChapter ? State::Open : chapter == currentChapter + 1 ? State::Next : State::Hidden;
  // A chapter that the game doesn't have yet is shown as the next one when the player has won the last chapter.
  const int lastStage = table.GetChapterMaxLevel(chapter - 1);
  return lastStage > 0 && UserDataManager::IsClearStage(chapter - 1, lastStage) ? State::Next : State::Hidden;
}

int Chapters::GetNextStage(int chapter) {
  int stage = Function::GetStageCount();
  while (stage > 0 && !UserDataManager::IsClearStage(chapter, stage)) --stage;
  return std::min(stage + 1, Function::GetStageCount());
}

bool Chapters::Select(int chapter) {
  if (chapter == UserDataManager::SelectedChapterNo() || GetState(chapter) != State::Open) return false;
  UserDataManager::SetSelectedStageNo(GetNextStage(chapter));
  UserDataManager::SetSelectedChapterNo(chapter);
  return true;
}
