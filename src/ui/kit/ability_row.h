// One ability of a hero and the step that brings it, with a lock until then: {"use": "layouts/kit/ability-row"}
#pragma once

#include "ui/kit/ui_part.h"

class UIAbilityRow : public UIPart {
 public:
  void Show(int step, std::string_view text, bool isLocked);

 private:
  WIDGET(Label, txt_Step)
  WIDGET(Label, txt_Ability)
  WIDGET(Image, img_Star)
  WIDGET(Object, go_Open)
  WIDGET(Object, go_Lock)
};
