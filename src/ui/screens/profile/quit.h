// The back key was pressed in the restaurant: is it time to close?
#pragma once

#include "ui/frame/popup.h"

class UIPopup_Quit : public UIPopup<UIPopup_Quit> {
 private:
  void OnClick_Yes();
  CLICKS(OnClick_Yes)
};
