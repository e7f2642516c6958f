// Shows a value and its next value: "Power 980 > 1040". If `nextText` is empty, it shows only the present value.
//
//   {"use": "layouts/kit/change", "name": "Power",
//    "parts": {"txt_Title": {"Label": {"translationKey": "Label_Power"}}}}
//   Power->Show("980", "1040");
#pragma once

#include "ui/frame/ui_part.h"

class UIValueChange : public UIPart {
 public:
  void Show(std::string_view currentText, std::string_view nextText = {});

 private:
  WIDGET(Label, txt_Now)
  WIDGET(Label, txt_Next)
  WIDGET(Object, go_Next)
};
