// An ability, with the step or tier that unlocks it, and a lock until then: {"use": "layouts/kit/ability-row"}
#pragma once

#include "foundation/ids/types.h"
#include "ui/frame/ui_part.h"

enum class AbilityState : uint8_t { Locked, Open, New };  // New: golden; it was just unlocked, or is the next one

class UIAbilityRow : public UIPart {
 public:
  void Show(int step, std::string_view text, AbilityState state);  // shows the step as a number on a star
  void Show(Tier tier, std::string_view text, AbilityState state);

 private:
  void Show(std::string_view text, AbilityState state);
  WIDGET(Image, img_Step)
  WIDGET(Label, txt_Step)
  WIDGET(Label, txt_Ability)
  WIDGET(Object, go_Open)
  WIDGET(Object, go_Lock)
  WIDGET(Object, go_New)
};
