// Shows the five heroes of a deck: {"use": "layouts/kit/deck", "name": "Deck"}
#pragma once

#include "playerdata/owned/hero_data.h"
#include "ui/kit/cards/slots.h"

class UIDeck : public UIPart {
 public:
  // `onclick` is called for a tap on a hero. Without it, the tap opens the popup of the hero.
  void Show(const UserHeroData::Deck& deck, const SlotParts& parts = {}, UIItem_Slot::Callback onclick = {});

 private:
  WIDGETS(UIItem_Slot_Hero, item_Heroes)
};
