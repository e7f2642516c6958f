// Asks the player whether he wants to give up the running battle.
#pragma once

#include "ui/screens/battle/pausing_popup.h"

class UIPopup_WarningExit : public UIPopup<UIPopup_WarningExit, UIPausingPopup> {
 private:
  void OnClick_Exit();
  CLICKS(OnClick_Exit)
};
