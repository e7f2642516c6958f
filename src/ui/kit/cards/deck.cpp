#include "ui/kit/cards/deck.h"

#include "foundation/runtime/popups.h"

COMPONENT(UIDeck)

void UIDeck::Show(const UserHeroData::Deck& deck, const SlotParts& parts, UIItem_Slot::Callback onclick) {
  if (!onclick)
    onclick = [](UIItem_Slot& slot) {
      OpenPopup("UIPopup_HeroInfo", static_cast<UIItem_Slot_Hero&>(slot).CharacterType, true);
    };
  for (size_t i = 0; i < item_Heroes.size(); ++i) {
    const CharacterType* hero = deck.Find(int(i) + 1);
    const bool hasHero = hero && *hero != CharacterType::None;
    item_Heroes[i].Initialize(hasHero ? *hero : CharacterType::None, parts, hasHero ? onclick : nullptr);
  }
}
