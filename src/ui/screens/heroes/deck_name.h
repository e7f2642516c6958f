// The popup in which the player names the current deck.
#pragma once

#include "ui/frame/name_popup.h"

class UIPopup_DeckNameChange : public UIPopup<UIPopup_DeckNameChange, NamePopup> {
 public:
  void OnEnter();

 private:
  void OnClick_Change();
  WIDGET(Label, txt_PrevDeckName)
  CLICKS(OnClick_Change)
};
