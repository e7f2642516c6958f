#include "ui/kit/amounts/value_change.h"

COMPONENT(UIValueChange)

// txt_Next has the larger font. So txt_Next shows the present value if there is no next value.
void UIValueChange::Show(std::string_view current, std::string_view next) {
  go_Next->SetActive(!next.empty());
  txt_Now->SetText(current);
  txt_Next->SetText(next.empty() ? current : next);
}
