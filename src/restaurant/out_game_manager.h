// Leads the restaurant's half from its loading to its end. It builds the room of the selected chapter, and shows one
// after the other the notices for a player who comes in. The room itself runs in OutGameStage.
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
  void RequestRiftWeek() const;
  Handle<Object> room_;
  RoutineHandle opening_;
  bool openSequence_ = false;
};
