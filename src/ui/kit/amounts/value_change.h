// Shows a value and its next value: "Power 980 > 1040". If `next` is empty, it shows only the present value.
//
//   {"use": "layouts/kit/change", "name": "Power", "parts": {"txt_Title": {"Label": {"key": "Label_Power"}}}}
//   Power->Show("980", "1040");
#pragma once

#include "ui/frame/ui_part.h"

class UIValueChange : public UIPart {
 public:
  void Show(std::string_view current, std::string_view next = {});

 private:
  WIDGET(Label, txt_Now)
  WIDGET(Label, txt_Next)
  WIDGET(Object, go_Next)
};
