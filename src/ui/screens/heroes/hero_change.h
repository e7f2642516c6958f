// The popup in which the player selects the hero of the deck that the given hero replaces.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/slots.h"

class UIPopup_HeroChange : public UIPopup<UIPopup_HeroChange> {
 public:
  void OnEnter(CharacterType hero);
  bool EnableBackButton() override { return btn_Close->IsEnabled() && backButton; }

  Button& CloseButton() const { return *btn_Close; }  // tutorials disable it until a hero is selected

 private:
  void OnClick_Deck(UIItem_Slot& slot);
  WIDGETS(UIItem_Slot_Hero, deckSlots)
  WIDGETS(Label, txt_DeckSlotPowerRatings)
  WIDGET(FigureImage, changeSlot)
  WIDGET(Label, txt_ChangeSlotLevel)
  WIDGET(Label, txt_ChangeSlotPowerRating)
  WIDGET(Button, btn_Close)
  CharacterType selectedType_ = CharacterType::None;
};
