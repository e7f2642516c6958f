// The base class of popups in which the player enters a name. The text field accepts only characters that a name can
// have. When the player leaves the text field, incomplete syllables are removed.
#pragma once

#include "engine/view/widgets/text_field.h"
#include "ui/frame/popup.h"

class NamePopup : public IUIPopup {
 public:
  void Initialize() override;

 protected:
  // If the name isn't valid, shows the reason and lets the player correct the name.
  bool IsValidName(const std::string& name);
  void LateFrame(float seconds) override;
  WIDGET(TextField, txt_InputField)

 private:
  void CleanEnteredName();
  void ShowErrorToast(std::string_view textKey) const;
  WIDGET(Button, go_Change)
  bool hasEndedTyping_ = false;
  bool mustCorrectName_ = false;  // whether LateFrame activates the text field again
};
