// Stages are counted within their chapter, or over all chapters as a level.
#pragma once

#include "tables/game_config_manager.h"

namespace Function {

// Of each chapter, as the tuning record says; tools that load none count by its default.
inline int StageCount() {
  static const int usual = GameConfigManager().StageCount;
  return GameConfigManager::IsInstance() ? GameConfigManager::Instance()->StageCount : usual;
}
inline int GetStageLevel(int chapter, int stage) { return stage + StageCount() * (chapter - 1); }
inline int GetChapterNo(int level) { return (level - 1) / StageCount() + 1; }
inline int GetStageNo(int level) { return (level - 1) % StageCount() + 1; }

}  // namespace Function
