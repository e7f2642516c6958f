// A popup in which the player thinks of a name. The field is cleaned of what no name may hold once the player has left
// it; who leaves it for the button is told first.
#pragma once

#include "engine/view/widgets/text_field.h"
#include "ui/frame/popup.h"

class NamePopup : public IUIPopup {
 public:
  void Initialize() override;

 protected:
  bool IsValidName(const std::string& name);  // tells why not
  void LateFrame(float seconds) override;
  WIDGET(TextField, txt_InputField)

 private:
  void Clean();
  WIDGET(Button, go_Change)
  bool isTyped_ = false;
};
