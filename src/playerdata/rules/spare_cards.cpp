#include "playerdata/rules/spare_cards.h"

#include "foundation/ids/currency_kinds.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"

Rewards ConvertSpareCards() {
  Rewards stones;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  for (const CharacterType hero : heroes.HeroCardAwakeDictionary.Keys()) {
    const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero);
    const int cards = heroes.GetHeroCardCount(hero);
    const CurrencyType stone = row ? Function::GetHeroPice(row->Tier) : CurrencyType::None;
    if (!heroes.IsFullyAwake(hero) || cards < 1 || stone == CurrencyType::None) continue;
    heroes.RemoveHeroCard(hero, cards);
    stones[stone] += cards;
  }
  for (const auto& [stone, count] : stones) UserDataManager::UserResourceData.AddCurrency(stone, count);
  return stones;
}
