/*
 * Adds up the player's strength from his heroes and relics and the matching table rows. The party
 * rating covers the current deck, the support rating all owned heroes, whether or not they are in
 * the deck. Entries without a table row are skipped.
 */
#include "playerdata/rules/ratings.h"

#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/relic.h"

float GetPartyRating() {
  float rating = 0;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero)) rating += row->GetRating();
  const UserRelicData& relics = UserDataManager::UserRelicData;
  // The relic deck holds keys of owned relics. Each key leads to the relic, whose ID finds the row
  // and whose level sets the rating.
  for (const auto& [slot, key] : relics.GetDeck())
    if (const UserRelicInfo* relic = relics.GetUserRelicInfo(key))
      if (const TableRelicItemData* row = Table_Relic::Instance()->GetRelicData(relic->ID()))
        rating += row->GetRating(relic->Lv);
  return rating;
}

float GetSupportRating() {
  float supportRating = 0;
  for (const auto& [hero, level] : UserDataManager::UserHeroData.HeroCardLevelDictionary) {
    const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero);
    // The dictionary can also hold heroes at level 0, who don't count as owned.
    const bool isOwned = level > 0;
    if (isOwned && row) supportRating += row->GetSupporting(level);
  }
  return supportRating;
}
