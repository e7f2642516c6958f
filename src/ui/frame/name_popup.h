// A popup in which the player enters a name. Letters that names may not have can't be typed. When the player leaves the
// text field, unfinished syllables are removed. If he leaves it by pressing the button, a notice tells him first.
#pragma once

#include "engine/view/widgets/text_field.h"
#include "ui/frame/popup.h"

class NamePopup : public IUIPopup {
 public:
  void Initialize() override;

 protected:
  bool IsValidName(const std::string& name);  // if not, shows a notice with the reason
  void LateFrame(float seconds) override;
  WIDGET(TextField, txt_InputField)

 private:
  void Clean();
  void ShowToast(std::string_view reason) const;
  WIDGET(Button, go_Change)
  bool isTyped_ = false;
  bool isRefused_ = false;  // the name; the player can type another one at once
};
