#include "ui/kit/amounts/change.h"

COMPONENT(UIChange)

// The larger label always holds what counts in the end.
void UIChange::Show(std::string_view now, std::string_view next) {
  go_Next->SetActive(!next.empty());
  txt_Now->SetText(now);
  txt_Next->SetText(next.empty() ? now : next);
}
