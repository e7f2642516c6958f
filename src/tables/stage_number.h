// Converts between a stage number within its chapter, and the stage level, which counts over all chapters.
#pragma once

#include "tables/game_config_manager.h"

namespace Function {

// The number of stages in a chapter, from GameConfigManager. In tools without that manager, its default.
inline int StageCount() {
  static const int usual = GameConfigManager().StageCount;
  return GameConfigManager::IsInstance() ? GameConfigManager::Instance()->StageCount : usual;
}
inline int GetStageLevel(int chapter, int stage) { return stage + StageCount() * (chapter - 1); }
inline int GetChapterNo(int level) { return (level - 1) / StageCount() + 1; }
inline int GetStageNo(int level) { return (level - 1) % StageCount() + 1; }

}  // namespace Function
