// The battle that is to run, from its loading to its end. The stage itself is a template, made when all is loaded.
#pragma once

#include "foundation/singleton.h"
#include "foundation/travel.h"

class InGameManager : public SceneSingleton<InGameManager> {
 public:
  void OnLoad(std::function<void(float)> progress, std::function<void()> complete);
  void SetStage(const BattleCall& call) { call_ = call; }
  const BattleCall& Stage() const { return call_; }
  void LoadProcessComplete();  // the battle begins
  void Clear();                // it is left

  Signal<> stageLoaded;  // before anything happens on it: its display appears

 private:
  BattleCall call_;
  Handle<Object> stage_;
};
