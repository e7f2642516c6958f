/*
 * Swaps leftover cards one for one for the soul stone that matches the hero's tier.
 */
#include "playerdata/rules/spare_cards.h"

#include "foundation/ids/currency_kinds.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"

Rewards ConvertSpareCardsToSoulStones() {
  Rewards soulStoneCounts;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  for (const CharacterType hero : heroes.HeroCardAwakeDictionary.Keys()) {
    const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero);
    // Heroes that aren't fully awake count as having no spare cards and keep them.
    const int spareCardCount = heroes.IsFullyAwake(hero) ? heroes.GetHeroCardCount(hero) : 0;
    const CurrencyType soulStone = row ? Function::GetHeroPice(row->Tier) : CurrencyType::None;
    // Tested before the removal, so no cards are lost when a hero has no matching soul stone.
    if (spareCardCount < 1 || soulStone == CurrencyType::None) continue;
    heroes.RemoveHeroCard(hero, spareCardCount);
    soulStoneCounts[soulStone] += spareCardCount;
  }
  for (const auto& [soulStone, count] : soulStoneCounts)
    UserDataManager::UserResourceData.AddCurrency(soulStone, count);
  return soulStoneCounts;
}
