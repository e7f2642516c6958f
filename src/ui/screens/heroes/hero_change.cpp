#include "ui/screens/heroes/hero_change.h"

#include "foundation/values/numbers.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "ui/kit/cards/tier_skin.h"

POPUP(UIPopup_HeroChange)

namespace {
std::string GetRatingText(CharacterType hero) {
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero);
  return row ? Function::FormatNumber(row->GetRating()) : "";
}
}  // namespace

void UIPopup_HeroChange::OnEnter(CharacterType hero) {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  for (size_t i = 0; i < deckSlots.size(); ++i) {
    const CharacterType heroInDeck = heroes.GetDeck(heroes.CurrentDeckNo, int(i) + 1);
    deckSlots[i].Initialize(
        heroInDeck,
        {.ActiveNoti = true, .ActiveLevel = true, .ActiveLevelUp = true, .ActiveGauge = true, .ActiveAwake = true},
        [this](UIItem_Slot& slot) { OnClick_Deck(slot); });
    txt_DeckSlotPowerRatings[i].SetText(GetRatingText(heroInDeck));
  }
  selectedType_ = hero;
  if (const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero))
    ApplyTierSkins(Owner(), row->Tier);
  changeSlot->SetFigure(SpriteManager::GetCharacterSprite(hero, 1));
  txt_ChangeSlotLevel->SetText(std::to_string(heroes.GetHeroCardLevel(hero)));
  txt_ChangeSlotPowerRating->SetText(GetRatingText(hero));
}

void UIPopup_HeroChange::OnClick_Deck(UIItem_Slot& slot) {
  for (size_t i = 0; i < deckSlots.size(); ++i)
    if (&deckSlots[i] == &slot)
      UserDataManager::UserHeroData.SwapDeck(UserDataManager::UserHeroData.CurrentDeckNo, int(i) + 1, selectedType_);
  Dismiss();
}
