// Who makes room for a hero in the present deck?
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/slots.h"

class UIPopup_HeroChange : public UIPopup<UIPopup_HeroChange> {
 public:
  void OnEnter(CharacterType hero);
  bool EnableBackButton() override { return btn_Close->IsEnabled() && backButton; }

  Button& CloseButton() const { return *btn_Close; }  // switched off while a lesson waits for the choice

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
