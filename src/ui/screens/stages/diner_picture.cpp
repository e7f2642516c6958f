/*
 * Fills the diner from three sources: the skin of the chapter, the player's deck and the chapter's
 * list of foods.
 */
#include "ui/screens/stages/diner_picture.h"

#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/restaurant.h"
#include "ui/kit/cards/chapter_skin.h"

COMPONENT(UIDinerPicture)

void UIDinerPicture::Show(int chapter) {
  ApplyChapterSkins(Owner(), chapter);
  const UserHeroData::Deck& deck = UserDataManager::UserHeroData.GetDeck();
  for (size_t i = 0; i < img_Cooks.size(); ++i) {
    // Deck slots count from 1, so the first picture shows slot 1. A missing slot and a slot with
    // None both hide the cook.
    const CharacterType* cook = deck.Find(int(i) + 1);
    const bool hasCook = cook && *cook != CharacterType::None;
    img_Cooks[i].Owner().SetActive(hasCook);
    if (hasCook) img_Cooks[i].SetArt("figure/" + Name(*cook));
  }
  const std::vector<CurrencyType>& foods = Table_Food::Instance()->GetFoodIDList(chapter);
  img_Dish->SetPicture(foods.empty() ? "" : SpriteManager::GetSprite(foods.front()));
}
