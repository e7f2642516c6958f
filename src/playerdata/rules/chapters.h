// The state of the chapters. Each chapter has its stages and its restaurant, and one chapter is selected.
#pragma once

struct Chapters {
  enum class State {
    Open,
    Next,    // shown, but locked until the chapter before it is won
    Hidden,  // not shown yet
  };
  static State GetState(int chapter);
  static int GetNextStage(int chapter);  // the stage to play next in this chapter
  // Selects a chapter. The restaurant must be loaded again afterwards. Returns false if the chapter is already selected
  // or isn't open.
  static bool Select(int chapter);
};
