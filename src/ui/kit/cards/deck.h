// Shows the five heroes of a deck: {"use": "layouts/kit/deck", "name": "Deck"}
#pragma once

#include "playerdata/owned/hero_data.h"
#include "ui/kit/cards/slots.h"

class UIDeck : public UIPart {
 public:
  // `onclick` is called when the player taps a hero. If `onclick` is empty, a tap opens the popup with the hero's
  // details.
  void Show(const UserHeroData::Deck& deck, const SlotParts& visibleParts = {}, UIItem_Slot::TapCallback onclick = {});

 private:
  WIDGETS(UIItem_Slot_Hero, item_Heroes)
};
