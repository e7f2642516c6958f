// Groups of currencies, and conversions between related ones, such as from a dish to its ingredient.
#pragma once

#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"

namespace Function {

constexpr bool IsBetween(CurrencyType type, CurrencyType start, CurrencyType end) { return type > start && type < end; }
constexpr bool IsIngredient(CurrencyType type) {
  return IsBetween(type, CurrencyType::Ingd_Start, CurrencyType::Ingd_End);
}
constexpr bool IsFood(CurrencyType type) { return IsBetween(type, CurrencyType::Food_Start, CurrencyType::Food_End); }
// Nothing uses it yet.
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
// Heroes and relics that come one by one: draws, and a package's own. Of a card the number says whose it is.
constexpr bool IsGrantedOneByOne(CurrencyType type) {
  return type >= CurrencyType::Hero_Silver && type <= CurrencyType::Hero_Card_Count && !IsHeroCard(type) &&
         !IsRelicCard(type);
}
// Things that the player either has or doesn't have, such as passes.
constexpr bool IsPermanent(CurrencyType type) {
  using enum CurrencyType;
  return type == RemoveAds || type == LevelUpPass01 || type == InGameSpeedX3 || type == InfinityTowerPass01;
}
// Whether the number beside this currency is an amount. Otherwise it says which hero, relic or frame it is, or the
// level of a rift stone.
constexpr bool IsAmount(CurrencyType type) {
  using enum CurrencyType;
  return type != Hero && type != Relic && type != RiftStone && type != ProfileFrame && type != ProfileNameEffect &&
         !IsHeroCard(type) && !IsRelicCard(type);
}
CurrencyType GetIngredient(CurrencyType food);  // None for anything else
CurrencyType GetFood(CurrencyType ingredient);  // None for anything else
CurrencyType GetHeroPice(Tier tier);            // the soul stone of a tier
Tier GetHeroPiceTier(CurrencyType soulStone);   // Normal for anything else
CurrencyType GetStoneType(AttributeType attribute);
AttributeType GetStoneType(CurrencyType stone);  // Normal for anything else

}  // namespace Function
