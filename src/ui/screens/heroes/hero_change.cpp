/*
 * Fills the popup from the saved deck and the hero table, then waits for a tap on a deck slot.
 * Each slot gets a callback that puts the new hero into that slot and closes the popup. The swap
 * depends on newHero_, which OnEnter stores.
 */
#include "ui/screens/heroes/hero_change.h"

#include "foundation/values/numbers.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "ui/kit/cards/tier_skin.h"

POPUP(UIPopup_HeroChange)

namespace {
// A hero without table data gets an empty text.
std::string GetRatingText(CharacterType hero) {
  const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(hero);
  return heroData ? Function::FormatNumber(heroData->GetRating()) : "";
}
}  // namespace

void UIPopup_HeroChange::OnEnter(CharacterType newHero) {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  for (size_t i = 0; i < deckSlots.size(); ++i) {
    // Deck slots count from 1, but widgets from 0: deckSlots[0] shows slot 1.
    const CharacterType heroInDeck = heroes.GetDeck(heroes.CurrentDeckNo, int(i) + 1);
    deckSlots[i].Initialize(
        heroInDeck,
        {.ActiveNoti = true, .ActiveLevel = true, .ActiveLevelUp = true, .ActiveGauge = true, .ActiveAwake = true},
        [this](UIItem_Slot& tappedSlot) { PutNewHeroInSlotAndClose(tappedSlot); });
    txt_DeckSlotPowerRatings[i].SetText(GetRatingText(heroInDeck));
  }
  newHero_ = newHero;
  if (const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(newHero))
    ApplyTierSkins(Owner(), heroData->Tier);
  changeSlot->SetArt(SpriteManager::GetCharacterSprite(newHero));
  txt_ChangeSlotLevel->SetText(std::to_string(heroes.GetHeroCardLevel(newHero)));
  txt_ChangeSlotPowerRating->SetText(GetRatingText(newHero));
}

void UIPopup_HeroChange::PutNewHeroInSlotAndClose(const UIItem_Slot& deckSlot) {
  UserHeroData& heroes = UserDataManager::UserHeroData;
  // The callback passes only the widget, so its address tells the position. The third widget has i
  // = 2 and changes slot 3.
  for (size_t i = 0; i < deckSlots.size(); ++i)
    if (&deckSlots[i] == &deckSlot) heroes.SwapDeck(heroes.CurrentDeckNo, int(i) + 1, newHero_);
  ForceClose();
}
