/*
 * Fills the hero slots from a deck, whose positions count from 1.
 */
#include "ui/kit/cards/deck.h"

#include "foundation/runtime/popups.h"

COMPONENT(UIDeck)

void UIDeck::Show(const UserHeroData::Deck& deck, const SlotParts& visibleParts, UIItem_Slot::TapCallback onclick) {
  if (!onclick)
    onclick = [](UIItem_Slot& slot) {
      constexpr bool hasButtonsToOtherHeroes = true;
      // The cast is valid because item_Heroes holds only UIItem_Slot_Hero.
      OpenPopup<UIPopup_HeroInfo>(static_cast<UIItem_Slot_Hero&>(slot).CharacterType, hasButtonsToOtherHeroes);
    };
  for (size_t i = 0; i < item_Heroes.size(); ++i) {
    const int slotNo = int(i) + 1;
    const CharacterType* hero = deck.Find(slotNo);
    // A position may be missing from the deck or hold None. Both give an empty slot without a
    // callback.
    const bool hasHero = hero && *hero != CharacterType::None;
    item_Heroes[i].Initialize(hasHero ? *hero : CharacterType::None, visibleParts, hasHero ? onclick : nullptr);
  }
}
