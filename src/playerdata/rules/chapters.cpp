#include "playerdata/rules/chapters.h"

#include <algorithm>

#include "playerdata/owned/user_data_manager.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

Chapters::State Chapters::StateOf(int chapter) {
  const int reached = UserDataManager::Chapter();
  const Table_InGameStage& table = *Table_InGameStage::Instance();
  if (table.IsPlayableChapterLevel(chapter))
    return chapter <= reached ? State::Open : chapter == reached + 1 ? State::Next : State::Hidden;
  // One that is yet to come awaits who has won the last.
  const int last = table.GetChapterMaxLevel(chapter - 1);
  return last > 0 && UserDataManager::IsClearStage(chapter - 1, last) ? State::Next : State::Hidden;
}

int Chapters::NextStage(int chapter) {
  int stage = Function::StageCount();
  while (stage > 0 && !UserDataManager::IsClearStage(chapter, stage)) --stage;
  return std::min(stage + 1, Function::StageCount());
}

bool Chapters::Select(int chapter) {
  if (chapter == UserDataManager::SelectedChapterNo() || StateOf(chapter) != State::Open) return false;
  UserDataManager::SetSelectedStageNo(NextStage(chapter));
  UserDataManager::SetSelectedChapterNo(chapter);
  return true;
}
