// Tells which group a currency belongs to, and converts between related currencies, such as a dish and its ingredient.
#pragma once

#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"

namespace Function {

constexpr bool IsBetween(CurrencyType type, CurrencyType start, CurrencyType end) { return type > start && type < end; }
constexpr bool IsIngredient(CurrencyType type) {
  return IsBetween(type, CurrencyType::Ingd_Start, CurrencyType::Ingd_End);
}
constexpr bool IsFood(CurrencyType type) { return IsBetween(type, CurrencyType::Food_Start, CurrencyType::Food_End); }
constexpr bool IsRecipe(CurrencyType type) {
  return IsBetween(type, CurrencyType::Recipe_Start, CurrencyType::Recipe_End);
}
constexpr bool IsStone(CurrencyType type) {
  return type >= CurrencyType::HeroStone_Normal && type <= CurrencyType::HeroStone_Grass;
}
constexpr bool IsHeroCard(CurrencyType type) {
  return type >= CurrencyType::Hero_Card_Normal && type <= CurrencyType::Hero_Card_Legend;
}
constexpr bool IsRelicCard(CurrencyType type) {
  return type >= CurrencyType::Relic_Card_Normal && type <= CurrencyType::Relic_Card_Legend;
}
constexpr bool IsHero(CurrencyType type) { return type == CurrencyType::Hero || IsHeroCard(type); }
constexpr bool IsRelic(CurrencyType type) { return type == CurrencyType::Relic || IsRelicCard(type); }
constexpr Tier GetCardTier(CurrencyType card) {
  return Tier(int(card) - int(IsRelicCard(card) ? CurrencyType::Relic_Card_Normal : CurrencyType::Hero_Card_Normal));
}
// Whether the amount of this reward tells how many heroes or relics the player gets, for example 10 random heroes.
constexpr bool IsGrantedOneByOne(CurrencyType type) {
  return type >= CurrencyType::Hero_Silver && type <= CurrencyType::Hero_Card_Count && !IsHeroCard(type) &&
         !IsRelicCard(type);
}
// Whether this is an item that the player buys once and then owns for good, for example a pass.
constexpr bool IsOneTimeUnlock(CurrencyType type) {
  using enum CurrencyType;
  return type == RemoveAds || type == LevelUpPass01 || type == InGameSpeedX3 || type == InfinityTowerPass01;
}
// Whether a reward of this type has an amount. Other rewards have an id or a level instead.
constexpr bool IsCountedCurrency(CurrencyType type) {
  using enum CurrencyType;
  const bool hasIdInsteadOfAmount = type == Hero || type == Relic || type == ProfileFrame ||
                                    type == ProfileNameEffect || IsHeroCard(type) || IsRelicCard(type);
  const bool hasLevelInsteadOfAmount = type == RiftStone;
  return !hasIdInsteadOfAmount && !hasLevelInsteadOfAmount;
}
// Whether rewards of this type can be granted (UserResourceManager::Grant). Shops must check this before they charge
// the player. Lists the types that can't be granted. All other types that this build knows can be granted. The function
// is defined in this header, because build/server uses it, too, but is linked only with the engine.
inline bool IsGrantableCurrency(CurrencyType type) {
  using enum CurrencyType;
  switch (type) {
    case None:
    // These types are ways to pay, not rewards.
    case Free:
    case Ad:
    case InApp:
    case AdsCooltime:
    // Each of these types stands for a group of types.
    case Ingredient:
    case HeroStone_Unknown:
    case Recipe:
    case ETC:
    case Box:
    case GoldPouch:
    case GemPouch:
    case Ingd_Start:
    case Ingd_End:
    case Food_Start:
    case Food_End:
    case Recipe_Start:
    case Recipe_End:
    // The shop sells random heroes and relics under these types. The amount of Hero_Card_Count only tells how many hero
    // cards a package contains.
    case Hero_Silver:
    case Hero_Gold:
    case Hero_Special:
    case Hero_Special2:
    case Relic_Silver:
    case Relic_Gold:
    case Hero_Card_Count:
    // UserProfileData and UserRiftData add these types to the player's data, not UserResourceManager.
    case ProfileFrame:
    case ProfileNameEffect:
    case RiftPoint: return false;
    default: return !NamesOf(type).FindName(int(type)).empty();
  }
}
CurrencyType GetIngredient(CurrencyType food);       // None if `food` isn't a dish
CurrencyType GetFood(CurrencyType ingredient);       // None if `ingredient` isn't an ingredient
CurrencyType GetHeroPice(Tier tier);                 // the soul stone of a tier
Tier GetHeroPiceTier(CurrencyType soulStone);        // Normal if the currency isn't a soul stone
CurrencyType GetStoneType(AttributeType attribute);  // HeroStone_Normal for None
AttributeType GetStoneType(CurrencyType stone);      // Normal if the currency isn't a hero stone

}  // namespace Function
