/*
 * Fills the row of one ability. Each Show overload sets the step that unlocks it, either a star
 * with a number or a tier icon without text, and leaves the rest to ShowTextAndState.
 */
#include "ui/kit/cards/ability_row.h"

COMPONENT(UIAbilityRow)

void UIAbilityRow::Show(int neededAwakening, std::string_view text, AbilityState state) {
  img_Step->SetPicture(state == AbilityState::Locked ? "ui/level-star-off" : "ui/level-star");
  txt_Step->SetText(std::to_string(neededAwakening));
  ShowTextAndState(text, state);
}

void UIAbilityRow::Show(Tier neededTier, std::string_view text, AbilityState state) {
  img_Step->SetPicture("icon/Tier_" + Name(neededTier));
  txt_Step->SetText("");
  ShowTextAndState(text, state);
}

// Also makes the row visible, and sets each of the three state objects, so a reused row keeps no
// mark of its earlier state.
void UIAbilityRow::ShowTextAndState(std::string_view text, AbilityState state) {
  const bool isLocked = state == AbilityState::Locked, isNew = state == AbilityState::New;
  Owner().SetActive(true);
  txt_Ability->SetText(text);
  txt_Ability->tint = Color().WithAlpha(isLocked ? 0.7f : 1);
  Image& background = *Owner().Get<Image>();
  background.SetPicture(isNew ? "ui/tile-gold" : "ui/inset");
  constexpr Color white, cream{0xff, 0xe9, 0xb0, 0xff};
  background.tint = isNew ? white : isLocked ? white.WithAlpha(0.5f) : cream;
  go_Open->SetActive(state == AbilityState::Open);
  go_Lock->SetActive(isLocked);
  go_New->SetActive(isNew);
}
