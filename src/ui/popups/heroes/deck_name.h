// Names the present deck.
#pragma once

#include "engine/view/text_field.h"
#include "ui/kit/popup.h"

class UIPopup_DeckNameChange : public UIPopup<UIPopup_DeckNameChange> {
 public:
  void Initialize() override;
  void OnEnter();

 protected:
  void LateFrame(float seconds) override;

 private:
  void Clean();  // the field, of what no name may hold
  void OnClick_Change();
  WIDGET(TextField, txt_InputField)
  WIDGET(Label, txt_PrevDeckName)
  WIDGET(Button, go_Change)
  CLICKS(OnClick_Change)
  bool isTyped_ = false;
};
