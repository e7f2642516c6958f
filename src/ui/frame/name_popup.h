// The base class of popups in which the player enters a name. The text field ignores characters that names can't have.
// When the player leaves the field, incomplete syllables are removed. If he leaves it by pressing the button, a toast
// tells him about the change first.
#pragma once

#include "engine/view/widgets/text_field.h"
#include "ui/frame/popup.h"

class NamePopup : public IUIPopup {
 public:
  void Initialize() override;

 protected:
  bool IsValidName(const std::string& name);  // if the name isn't valid, shows a toast with the reason
  void LateFrame(float seconds) override;
  WIDGET(TextField, txt_InputField)

 private:
  void CleanEnteredName();
  void ShowErrorToast(std::string_view textKey) const;
  WIDGET(Button, go_Change)
  bool hasEndedTyping_ = false;
  bool isNameInvalid_ = false;  // the text field is activated again, so that the player can correct the name
};
