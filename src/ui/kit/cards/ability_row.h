// A row that shows an ability of a hero or relic, and the awakening or tier that unlocks it. While the ability is
// locked, the row is dimmed and has a lock: {"use": "layouts/kit/ability-row"}
#pragma once

#include "foundation/ids/types.h"
#include "ui/frame/ui_part.h"

// `New`: the player has just unlocked the ability, or the next upgrade unlocks it. Such a row is golden.
enum class AbilityState : uint8_t { Locked, Open, New };

class UIAbilityRow : public UIPart {
 public:
  // For an ability that an awakening of a hero unlocks. The number of the awakening is shown on a star.
  void Show(int neededAwakening, std::string_view text, AbilityState state);
  void Show(Tier neededTier, std::string_view text, AbilityState state);  // for an ability that a tier unlocks

 private:
  void ShowTextAndState(std::string_view text, AbilityState state);
  WIDGET(Image, img_Step)
  WIDGET(Label, txt_Step)
  WIDGET(Label, txt_Ability)
  WIDGET(Object, go_Open)
  WIDGET(Object, go_Lock)
  WIDGET(Object, go_New)
};
