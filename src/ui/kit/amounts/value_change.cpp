#include "ui/kit/amounts/value_change.h"

COMPONENT(UIValueChange)

// If there is no next value, txt_Next shows the present value, because txt_Next has the larger font.
void UIValueChange::Show(std::string_view currentText, std::string_view nextText) {
  go_Next->SetActive(!nextText.empty());
  txt_Now->SetText(currentText);
  txt_Next->SetText(nextText.empty() ? currentText : nextText);
}
