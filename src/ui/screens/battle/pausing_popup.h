// The base class of popups that pause the battle until they are destroyed.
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
