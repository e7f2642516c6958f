// Where we are: which half runs, whether it loads, the last battle, the running lesson. The flow keeps it up to date,
// and everybody may ask it without knowing the flow. Every world begins with a fresh one.
#pragma once

#include "foundation/ids/tutorial_type.h"
#include "foundation/ids/types.h"

struct Session {
  static Session& Current();
  bool IsInDiner() const { return GameStep == ::GameStep::OutGame && !IsLoading; }

  ::GameStep GameStep = ::GameStep::None;
  ::GameStep PrevGameStep = ::GameStep::None;  // the half that was left last
  bool IsLoading = true;                       // until the new half's loading screen hides
  bool IsInitialize = false;                   // a half has been loaded since the start or the last full reload

  // The last battle that was entered. In a dungeon the stage is its level or floor.
  StageType LastStageType = StageType::Normal;
  int LastChapterNo = 0, LastStageNo = 0;
  int LastStageTime = 0;  // seconds
  bool IsLastClearStage = false;

  // When he last played here before he came; 0 once it is known whether he has played elsewhere since.
  int PlayedUntil = 0;

  TutorialType CurrentTutorial = TutorialType::None;
  bool IsLessonAside = false;  // it waits until the player has closed a popup
};
