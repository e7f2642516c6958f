// The restaurant's half, from its loading to its end: builds the room of the selected chapter, and shows in their order
// what has to be shown to somebody who comes in.
#pragma once

#include "foundation/runtime/singleton.h"

class OutGameManager : public SceneSingleton<OutGameManager> {
 public:
  Routine OnLoad(std::function<void(float)> progress);
  void LoadProcessComplete();  // the player comes in
  void Clear();                // and leaves

  // Notices are being shown one after another: wait with others.
  bool OpenSequence() const { return openSequence_; }
  Signal<> stageLoaded;  // the room stands: its menus appear

 private:
  void Unload();
  Routine Open();
  void AskForWeek() const;
  Handle<Object> room_;
  RoutineHandle opening_;
  bool openSequence_ = false;
};
