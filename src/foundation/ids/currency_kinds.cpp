/*
 * Converts between related ids by adding or subtracting a fixed distance, which works only while
 * both groups keep the same order and spacing. Input outside a group gives None or the Normal
 * member. For example, ingredient 10001001 + 10000000 is dish 20001001.
 */
#include "foundation/ids/currency_kinds.h"

namespace Function {

namespace {
// These offsets convert enum values: ingredient + foodOffset = dish, tier + soulStoneOffset = soul stone, and element +
// stoneOffset = hero stone.
constexpr int foodOffset = int(CurrencyType::Food_Start) - int(CurrencyType::Ingd_Start);
constexpr int soulStoneOffset = int(CurrencyType::HeroSoulStone_Normal);
constexpr int stoneOffset = int(CurrencyType::HeroStone_Normal) - int(AttributeType::Normal);
}  // namespace

CurrencyType GetIngredient(CurrencyType food) {
  return IsFood(food) ? CurrencyType(int(food) - foodOffset) : CurrencyType::None;
}

CurrencyType GetFood(CurrencyType ingredient) {
  return IsIngredient(ingredient) ? CurrencyType(int(ingredient) + foodOffset) : CurrencyType::None;
}

CurrencyType GetHeroPice(Tier tier) {
  return tier >= Tier::Normal && tier <= Tier::Legend ? CurrencyType(int(tier) + soulStoneOffset) : CurrencyType::None;
}

Tier GetHeroPiceTier(CurrencyType soulStone) {
  // The tier is computed before it is checked: 42 - 40 gives Tier(2), while an unrelated currency
  // gives a number that GetHeroPice rejects, and so Normal.
  const Tier tier = Tier(int(soulStone) - soulStoneOffset);
  return GetHeroPice(tier) != CurrencyType::None ? tier : Tier::Normal;
}

CurrencyType GetStoneType(AttributeType attribute) {
  const CurrencyType stone = CurrencyType(int(attribute) + stoneOffset);
  return IsStone(stone) ? stone : CurrencyType::HeroStone_Normal;
}

AttributeType GetStoneType(CurrencyType stone) {
  return IsStone(stone) ? AttributeType(int(stone) - stoneOffset) : AttributeType::Normal;
}

}  // namespace Function
