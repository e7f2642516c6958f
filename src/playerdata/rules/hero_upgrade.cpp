/*
 * Checks and carries out the three upgrades of a hero. Each purchase takes a snapshot of the
 * hero's levels, looks up the table row for his tier, checks the conditions, pays, and only then
 * raises the level and writes a log entry. HasAffordableUpgrade looks at the same tables and
 * balances without changing anything. The snapshot isn't updated by the upgrade, so the code after
 * it still sees the old levels.
 */
#include "playerdata/rules/hero_upgrade.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/character.h"

namespace {
const CharacterData* FindHeroRow(CharacterType hero) { return Table_Character::Instance()->GetCharacterData(hero); }

// Writes the new level of a hero to the logs, for example "HeroUpgrade:Knight:010".
void LogUpgrade(std::string_view upgradeName, CharacterType hero, int newLevel) {
  constexpr float noValue = 0;
  // The level is padded to three digits, so level 7 is written as 007.
  GameCallbacks::Get().LogDesignEvent(fmt::format("{}:{}:{:03}", upgradeName, Name(hero), newLevel), noValue);
}
}  // namespace

HeroLevels HeroLevels::GetPlayerHeroLevels(CharacterType hero) {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  return {hero, heroes.GetHeroCardLevel(hero), heroes.GetHeroCardAwakeLevel(hero), heroes.GetHeroInfusionLevel(hero)};
}

// The maximum depends on the tier, the awakening and the infusion. Without a table row it is 0,
// which makes IsMaxLevel true for such a hero, so callers that need a real maximum must check the
// row too.
int HeroLevels::GetMaxLevel() const {
  const CharacterData* row = FindHeroRow(hero);
  return row ? Table_Character::Instance()->GetMaxLevel(hero, row->Tier, awakening, infusion) : 0;
}

bool HeroLevels::IsFullyAwake() const {
  const CharacterData* row = FindHeroRow(hero);
  return row && Table_Character::Instance()->IsCharacterMaxAwakeLevel(row->Tier, awakening);
}

// Tries the upgrades in a fixed order: awakening first, then the level, and infusion only for a
// hero who is at his maximum level and fully awake. Below the maximum level, the answer depends on
// the level price alone.
bool HasAffordableUpgrade(CharacterType hero) {
  const Table_Character& table = *Table_Character::Instance();
  const UserResourceData& resources = UserDataManager::UserResourceData;
  const CharacterData* row = table.GetCharacterData(hero);
  const HeroLevels levels = HeroLevels::GetPlayerHeroLevels(hero);
  const bool isOwned = levels.level > 0;
  if (!row || !isOwned) return false;

  const bool canAwaken = UserDataManager::UserHeroData.CheckAwakeHeroCard(hero);
  if (canAwaken) return true;
  if (!levels.IsMaxLevel()) {
    const CharacterUpgradeData* price = table.GetCharacterUpgradeData(row->Tier, levels.level);
    // A level costs two currencies, and both balances must suffice. The stone depends on the
    // hero's type, the other currency on the price row.
    return price && resources.CheckCurrencyBalance(Function::GetStoneType(row->Type), price->Currency_Stone) &&
           resources.CheckCurrencyBalance(price->CurrencyType, price->Currency_Money);
  }
  const CharacterInfusionData* infusionPrice = table.GetCharacterInfusionData(row->Tier);
  if (!levels.IsFullyAwake() || !infusionPrice) return false;
  const CurrencyType soulStone = Function::GetHeroPice(row->Tier);
  return resources.CheckCurrencyBalance(soulStone, infusionPrice->GetNeedStoneCount(levels.infusion));
}

bool HasAffordableTeamUpgrade() {
  const auto& team = UserDataManager::UserHeroData.GetDeck();
  // Stops at the first hero in the deck with an affordable upgrade.
  return std::ranges::any_of(team, [](const auto& slot) { return HasAffordableUpgrade(slot.second); });
}

// ---- purchases ----

Signal<>& StonesMissing() {
  // Created at the first call and then shared, so listeners and UpgradeHero use the same signal.
  static Signal<> signal;
  return signal;
}

// Refuses heroes that aren't owned (level 0) or are at their maximum level, before any price is
// looked up.
bool UpgradeHero(CharacterType hero) {
  const CharacterData* row = FindHeroRow(hero);
  const HeroLevels levels = HeroLevels::GetPlayerHeroLevels(hero);
  if (!row || levels.level < 1 || levels.IsMaxLevel()) return false;
  const CharacterUpgradeData* price = Table_Character::Instance()->GetCharacterUpgradeData(row->Tier, levels.level);
  if (!price) return false;
  // A free upgrade skips both the balance checks and the payment, but is still carried out and
  // logged.
  if (!price->IsFreeUpgrade(hero)) {
    UserResourceData& resources = UserDataManager::UserResourceData;
    const CurrencyType stone = Function::GetStoneType(row->Type);
    const bool hasStones = resources.CheckCurrencyBalance(stone, price->Currency_Stone);
    // Only missing stones are announced. If the money is missing, the function just returns false.
    if (!hasStones) return StonesMissing().Emit(), false;
    const bool hasMoney = resources.CheckCurrencyBalance(price->CurrencyType, price->Currency_Money);
    if (!hasMoney) return false;
    const std::string eventName = fmt::format("U_Hero_{}_{:02}", Name(hero), levels.level);
    // Both balances were checked above, before the first charge, so the player can't lose the
    // money and then fail on the stones.
    resources.UseCurrency(price->CurrencyType, price->Currency_Money, eventName);
    resources.UseCurrency(stone, price->Currency_Stone, eventName);
  }
  UserDataManager::UserHeroData.UpgradeLevelHeroCard(hero);
  // `levels` was read before the upgrade, hence the + 1. For a step from 7 to 8, the payment event
  // ends in 07 and the log entry in 008.
  LogUpgrade("HeroUpgrade", hero, levels.level + 1);
  return true;
}

// Awakening uses up no currency here: the hero data checks the cards and carries out the step.
bool AwakenHero(CharacterType hero) {
  const HeroLevels levels = HeroLevels::GetPlayerHeroLevels(hero);
  const bool hasEnoughCards = UserDataManager::UserHeroData.CheckAwakeHeroCard(hero);
  if (levels.IsFullyAwake() || !hasEnoughCards) return false;
  UserDataManager::UserHeroData.UpgradeAwakeHeroCard(hero);
  LogUpgrade("HeroAwake", hero, levels.awakening + 1);
  return true;
}

bool InfuseHero(CharacterType hero) {
  const CharacterData* row = FindHeroRow(hero);
  const HeroLevels levels = HeroLevels::GetPlayerHeroLevels(hero);
  // Infusion needs the hero to be at the maximum for his present awakening and infusion. The row
  // check comes before IsMaxLevel, which would also be true without a row.
  if (!row || levels.level < 1 || !levels.IsMaxLevel()) return false;
  const CharacterInfusionData* price = Table_Character::Instance()->GetCharacterInfusionData(row->Tier);
  if (!price) return false;
  const CurrencyType soulStone = Function::GetHeroPice(row->Tier);
  const std::string eventName = fmt::format("If_Hero_{}_{:02}", Name(hero), levels.level);
  // The price depends on the current infusion. There is no balance check beforehand: the result of
  // UseCurrency decides, and on false the infusion stays as it is.
  const bool isPaid =
      UserDataManager::UserResourceData.UseCurrency(soulStone, price->GetNeedStoneCount(levels.infusion), eventName);
  if (!isPaid) return false;
  UserDataManager::UserHeroData.UpgradeInfusionLevel(hero);
  LogUpgrade("HeroInfusion", hero, levels.infusion + 1);
  return true;
}
