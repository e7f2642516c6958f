/*
 * Fills one row and makes it visible; each call sets both the locked and the unlocked look, so a
 * row can be reused.
 */
#include "ui/kit/ability_row.h"

COMPONENT(UIAbilityRow)

void UIAbilityRow::Show(int step, std::string_view text, bool isLocked) {
  Owner().SetActive(true);
  txt_Step->SetText(std::to_string(step));
  txt_Ability->SetText(text);
  txt_Ability->tint = Color().WithAlpha(isLocked ? 0.6f : 1);
  img_Star->SetPicture(isLocked ? "ui/level-star-off" : "ui/level-star");
  go_Open->SetActive(!isLocked);
  go_Lock->SetActive(isLocked);
}
