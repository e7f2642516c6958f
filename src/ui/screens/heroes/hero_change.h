// The popup that puts a new hero into the current deck. The player chooses the hero that the new hero replaces.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/slots.h"

class UIPopup_HeroChange : public UIPopup<UIPopup_HeroChange> {
 public:
  void OnEnter(CharacterType newHero);
  bool EnableBackButton() override { return btn_Close->IsEnabled() && backButton; }

  Button& CloseButton() const { return *btn_Close; }  // tutorials disable the button until a hero is selected

 private:
  void PutNewHeroInSlotAndClose(const UIItem_Slot& deckSlot);
  WIDGETS(UIItem_Slot_Hero, deckSlots)
  WIDGETS(Label, txt_DeckSlotPowerRatings)
  WIDGET(FigureImage, changeSlot)
  WIDGET(Label, txt_ChangeSlotLevel)
  WIDGET(Label, txt_ChangeSlotPowerRating)
  WIDGET(Button, btn_Close)
  CharacterType newHero_ = CharacterType::None;
};
