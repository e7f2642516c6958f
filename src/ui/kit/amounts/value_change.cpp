#include "ui/kit/amounts/value_change.h"

COMPONENT(UIValueChange)

// If there is no next value, txt_Next shows the present value, because txt_Next has the larger font.
void UIValueChange::Show(std::string_view current, std::string_view next) {
  go_Next->SetActive(!next.empty());
  txt_Now->SetText(current);
  txt_Next->SetText(next.empty() ? current : next);
}
