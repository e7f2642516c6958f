// The base class of popups in which the player enters a name. The text field accepts only characters that are allowed
// in names. When the player leaves the text field, incomplete Korean syllables are removed.
#pragma once

#include "engine/view/widgets/text_field.h"
#include "ui/frame/popup.h"

class NamePopup : public IUIPopup {
 public:
  void Initialize() override;

 protected:
  // Returns whether the name is valid. If it isn't, tells the player the reason.
  bool IsValidName(const std::string& name);
  void OnLateUpdate(float seconds) override;
  WIDGET(TextField, txt_InputField)

 private:
  void CleanEnteredName();
  void ShowErrorToast(std::string_view textKey) const;
  WIDGET(Button, go_Change)
  bool hasEndedTyping_ = false;
  bool mustCorrectName_ = false;  // whether OnLateUpdate activates the text field again
};
