// Converts between the number of a stage within its chapter and its stage level, which is its number over all chapters.
#pragma once

#include "tables/game_config_manager.h"

namespace Function {

// The number of stages in a chapter, from GameConfigManager. Tools that run without this manager get the default value.
inline int GetStageCount() {
  static const int defaultCount = GameConfigManager().StageCount;
  return GameConfigManager::IsInstance() ? GameConfigManager::Instance()->StageCount : defaultCount;
}
inline int GetStageLevel(int chapter, int stage) { return stage + GetStageCount() * (chapter - 1); }
inline int GetChapterNo(int level) { return (level - 1) / GetStageCount() + 1; }
inline int GetStageNo(int level) { return (level - 1) % GetStageCount() + 1; }

}  // namespace Function
