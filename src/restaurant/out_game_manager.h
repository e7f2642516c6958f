// Loads the restaurant of the selected chapter, and shows popups to the player when he enters it, such as received
// purchases and new dishes. OutGameStage runs the restaurant itself.
#pragma once

#include "foundation/runtime/singleton.h"

class OutGameManager : public SceneSingleton<OutGameManager> {
 public:
  Routine OnLoad(std::function<void(float)> progress);
  void LoadProcessComplete();  // called when loading has ended: shows the restaurant
  void Clear();                // called when the player leaves the restaurant

  // Whether the popups of the entry are still being shown. Other popups must wait for their end.
  bool OpenSequence() const { return isShowingEntryPopups_; }
  Signal<> stageLoaded;  // sent when the room is loaded, so that its menus can be shown

 private:
  void Unload();
  Routine ShowEntryPopups();
  void RequestRiftWeek() const;
  Handle<Object> room_;  // the objects of the restaurant
  RoutineHandle entryPopups_;
  bool isShowingEntryPopups_ = false;
};
