#include "playerdata/rules/chapters.h"

#include <algorithm>

#include "playerdata/owned/user_data_manager.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

Chapters::State Chapters::GetState(int chapter) {
  const int currentChapter = UserDataManager::Chapter(), previousChapter = chapter - 1;
  const Table_InGameStage& table = *Table_InGameStage::Instance();
  const bool isPlayable = table.IsPlayableChapterLevel(chapter);
  if (isPlayable && chapter <= currentChapter) return State::Open;
  if (isPlayable) return previousChapter == currentChapter ? State::Next : State::Hidden;
  // When the player has cleared the last chapter, he sees a locked chapter after it. This is a placeholder for a
  // chapter that a later update will add.
  const int lastStage = table.GetChapterMaxLevel(previousChapter);
  const bool isPreviousChapterCleared = lastStage > 0 && UserDataManager::IsClearStage(previousChapter, lastStage);
  return isPreviousChapterCleared ? State::Next : State::Hidden;
}

int Chapters::GetNextStage(int chapter) {
  const int lastStage = Function::GetStageCount();
  int highestClearedStage = lastStage;
  while (highestClearedStage > 0 && !UserDataManager::IsClearStage(chapter, highestClearedStage)) --highestClearedStage;
  return std::min(highestClearedStage + 1, lastStage);
}

bool Chapters::Select(int chapter) {
  if (chapter == UserDataManager::SelectedChapterNo() || GetState(chapter) != State::Open) return false;
  UserDataManager::SetSelectedStageNo(GetNextStage(chapter));
  UserDataManager::SetSelectedChapterNo(chapter);
  return true;
}
