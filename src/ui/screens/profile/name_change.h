// The popup in which the player changes his name. The first change is free.
#pragma once

#include "ui/frame/name_popup.h"

class UIPopup_ProfileNameChange : public UIPopup<UIPopup_ProfileNameChange, NamePopup> {
 public:
  void OnEnter();

 private:
  void OnClick_Change();
  WIDGET(Label, txt_Name)
  WIDGET(Object, go_FreeChange)
  CLICKS(OnClick_Change)
};
