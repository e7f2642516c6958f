// A popup under which the battle stands still, until it is gone, whatever closes it.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "ui/frame/popup.h"

class UIPausingPopup : public IUIPopup {
 public:
  void Initialize() override { InGameStage::Instance()->SetGamePause(); }
  void Destroy() override {
    if (InGameStage::IsInstance()) InGameStage::Instance()->SetGameContinue();
  }
};
