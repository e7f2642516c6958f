// Asks whether to quit the game. It opens when the player presses the back key in the restaurant.
#pragma once

#include "ui/frame/popup.h"

class UIPopup_Quit : public UIPopup<UIPopup_Quit> {
 private:
  void OnClick_Yes();
  CLICKS(OnClick_Yes)
};
