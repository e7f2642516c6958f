// Stages are counted within their chapter, or over all chapters as a level.
#pragma once

namespace Function {

inline int stageCount = 10;  // stages of a chapter; the tuning record sets it
inline int GetStageLevel(int chapter, int stage) { return stage + stageCount * (chapter - 1); }
inline int GetChapterNo(int level) { return (level - 1) / stageCount + 1; }
inline int GetStageNo(int level) { return (level - 1) % stageCount + 1; }

}  // namespace Function
