// A popup in which the player thinks of a name. What no name may hold can't be typed, and once the player has left the
// field it is cleaned of unfinished syllables; who leaves it for the button is told first.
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
  void Tell(std::string_view reason) const;
  WIDGET(Button, go_Change)
  bool isTyped_ = false;
};
