// Asks whether to give up the running battle. It stands still meanwhile.
#pragma once

#include "ui/kit/popup.h"

class UIPopup_WarningExit : public UIPopup<UIPopup_WarningExit> {
 public:
  void OnEnter();
  void Close() override;

 private:
  void OnClick_Exit();
  CLICKS(OnClick_Exit)
};
