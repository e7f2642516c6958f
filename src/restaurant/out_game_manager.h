// Loads the restaurant of the selected chapter. Then shows the entry popups, which tell the player about purchases and
// new dishes, for example.
#pragma once

#include "foundation/runtime/singleton.h"

class OutGameManager : public SceneSingleton<OutGameManager> {
 public:
  Routine OnLoad(std::function<void(float)> progress);
  void LoadProcessComplete();  // called when loading has ended: shows the restaurant
  void Clear();                // called when the player leaves the restaurant

  // Whether the game is still showing the popups that open when the player enters the restaurant. No other popup may
  // open before they are closed.
  bool OpenSequence() const { return isShowingEntryPopups_; }
  Signal<> roomLoaded;  // sent when the restaurant is loaded, and its menus can be shown

 private:
  void RemoveRoom();
  Routine ShowEntryPopups();
  void RequestRiftWeek() const;
  Handle<Object> room_;  // the objects of the restaurant
  RoutineHandle entryPopupsRoutine_;
  bool isShowingEntryPopups_ = false;
};
