// Converts between stage numbers and stage levels. The stage number begins with 1 in each chapter. The stage level
// counts the stages of all chapters. If each chapter has ten stages, stage 1 of chapter 2 has the stage level 11.
#pragma once

#include "tables/game_config_manager.h"

namespace Function {

// Returns the number of stages in each chapter. Without a GameConfigManager, returns the default number.
inline int GetStageCount() {
  static const int defaultCount = GameConfigManager().StageCount;
  return GameConfigManager::IsInstance() ? GameConfigManager::Instance()->StageCount : defaultCount;
}
// Returns whether `number` is the number of a chapter. In the column Chapter of the tables, dungeons have the value of
// their StageType, which is higher.
inline bool IsChapter(int number) {
  constexpr int maxChapter = 899;
  return number >= 1 && number <= maxChapter;
}
inline int GetStageLevel(int chapter, int stage) { return stage + GetStageCount() * (chapter - 1); }
inline int GetChapterNo(int level) { return (level - 1) / GetStageCount() + 1; }
inline int GetStageNo(int level) { return (level - 1) % GetStageCount() + 1; }

}  // namespace Function
