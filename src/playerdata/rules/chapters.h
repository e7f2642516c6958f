// The chapters from the player's side: each has its battles and its diner, and he is in one of them.
#pragma once

struct Chapters {
  enum class State {
    Open,
    Next,    // shown, but closed until the one before it is won
    Hidden,  // further ahead
  };
  static State StateOf(int chapter);
  static int NextStage(int chapter);  // to play there
  // Makes it the selected one. The restaurant has to be entered anew. False: it is that already, or not open.
  static bool Select(int chapter);
};
