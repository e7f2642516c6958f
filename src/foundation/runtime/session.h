// The state of the running game: the current scene (battle or restaurant), whether it is loading, the last battle, and
// the running tutorial. The code in flow/ keeps it up to date, and any code may read it. Each World starts with a new
// Session.
#pragma once

#include "foundation/ids/tutorial_type.h"
#include "foundation/ids/types.h"

struct Session {
  static Session& Current();
  bool IsInRestaurant() const { return GameStep == ::GameStep::OutGame && !IsLoading; }

  ::GameStep GameStep = ::GameStep::None;
  ::GameStep PrevGameStep = ::GameStep::None;  // the scene that ran before
  bool IsLoading = true;                       // true until the loading screen of the new scene closes
  bool HasLoadedScene = false;  // whether a scene was loaded since the start or the last SceneChanger::ReloadGame

  // The last battle that the player entered. For a dungeon, LastStageNo is the level or floor.
  StageType LastStageType = StageType::Normal;
  int LastChapterNo = 0, LastStageNo = 0;
  int LastStageTime = 0;  // seconds
  bool IsLastClearStage = false;

  // The time of the player's last tap before he left the game. The game uses this time to find out whether he has
  // played on another device since then.
  int AbsenceStartTime = 0;

  TutorialType CurrentTutorial = TutorialType::None;
  bool IsTutorialHidden = false;  // whether the tutorial waits until the player has closed a popup
};
