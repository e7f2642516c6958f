// The state of the running game: which half runs (battle or restaurant), whether it is loading, the last battle, the
// running lesson. Code in flow/ keeps it up to date, and any code may read it. Every world begins with a new one.
#pragma once

#include "foundation/ids/tutorial_type.h"
#include "foundation/ids/types.h"

struct Session {
  static Session& Current();
  bool IsInDiner() const { return GameStep == ::GameStep::OutGame && !IsLoading; }

  ::GameStep GameStep = ::GameStep::None;
  ::GameStep PrevGameStep = ::GameStep::None;  // the half that was left last
  bool IsLoading = true;                       // until the new half's loading screen hides
  bool IsInitialize = false;                   // a half was loaded since the start or the last full reload

  // The last battle that was entered. In a dungeon the stage is its level or floor.
  StageType LastStageType = StageType::Normal;
  int LastChapterNo = 0, LastStageNo = 0;
  int LastStageTime = 0;  // seconds
  bool IsLastClearStage = false;

  // When the player last played on this computer before this start. It becomes 0 when it is known whether he has played
  // elsewhere since.
  int PlayedUntil = 0;

  TutorialType CurrentTutorial = TutorialType::None;
  bool IsTutorialHidden = false;  // the lesson waits until the player has closed a popup
};
