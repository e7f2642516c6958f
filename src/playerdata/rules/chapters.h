// Which chapters the player can select. Each chapter has its own stages and its own restaurant.
#pragma once

struct Chapters {
  enum class State {
    Open,    // the player can select this chapter
    Next,    // the player sees this chapter, but must first clear the previous chapter
    Hidden,  // the player doesn't see this chapter yet
  };
  static State GetState(int chapter);
  static int GetNextStage(int chapter);  // returns the stage that the player plays next in this chapter
  // Selects a chapter. The caller must then reload the restaurant. Returns false if the chapter isn't open or is
  // already selected.
  static bool Select(int chapter);
};
