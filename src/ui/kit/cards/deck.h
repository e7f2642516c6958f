// The five heroes of a deck: {"use": "layouts/kit/deck", "name": "Deck"}
#pragma once

#include "playerdata/owned/hero_data.h"
#include "ui/kit/cards/slots.h"

class UIDeck : public UIPart {
 public:
  // A tap tells about the hero, if nothing else is said.
  void Show(const UserHeroData::Deck& deck, const SlotParts& parts = {}, UIItem_Slot::Callback onclick = {});

 private:
  WIDGETS(UIItem_Slot_Hero, item_Heroes)
};
