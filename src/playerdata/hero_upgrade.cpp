/*
 * Tells whether the player can improve a hero now, without changing anything. An awakening that is
 * ready is enough by itself. Otherwise the hero's level decides which price counts: the next
 * level's below the maximum, the infusion's at the maximum.
 */
#include "playerdata/hero_upgrade.h"

#include "foundation/function.h"
#include "playerdata/hero_data.h"
#include "playerdata/resource_data.h"
#include "playerdata/user_data_manager.h"
#include "tables/character.h"

bool CanUpgradeHero(CharacterType hero) {
  const Table_Character& table = *Table_Character::Instance();
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  const UserResourceData& resources = UserDataManager::UserResourceData;
  const CharacterData* row = table.GetCharacterData(hero);
  const int level = heroes.GetHeroCardLevel(hero);
  if (!row || level < 1) return false;

  const int awakening = heroes.GetHeroCardAwakeLevel(hero), infusion = heroes.GetHeroInfusionLevel(hero);
  if (heroes.CheckAwakeHeroCard(hero)) return true;
  if (!table.IsCharacterMaxLevel(hero, row->Tier, level, awakening, infusion)) {
    const CharacterUpgradeData* price = table.GetCharacterUpgradeData(row->Tier, level);
    // Both the stones and the money must suffice; a missing price row means no upgrade.
    return price && resources.CheckCurrencyBalance(Function::GetStoneType(row->Type), price->Currency_Stone) &&
           resources.CheckCurrencyBalance(price->CurrencyType, price->Currency_Money);
  }
  const CharacterInfusionData* price = table.GetCharacterInfusionData(row->Tier);
  // At the maximum level with awakening 3, the answer is false however many stones the player has.
  return awakening >= 4 && price &&
         resources.CheckCurrencyBalance(Function::GetHeroPice(row->Tier), price->GetNeedStoneCount(infusion));
}
