#include "foundation/ids/currency_kinds.h"

namespace Function {

namespace {
constexpr int toFood = int(CurrencyType::Food_Start) - int(CurrencyType::Ingd_Start);
constexpr int toSoulStone = int(CurrencyType::HeroSoulStone_Normal);
constexpr int toStone = int(CurrencyType::HeroStone_Normal) - int(AttributeType::Normal);
}  // namespace

CurrencyType GetIngredient(CurrencyType food) {
  return IsFood(food) ? CurrencyType(int(food) - toFood) : CurrencyType::None;
}

CurrencyType GetFood(CurrencyType ingredient) {
  return IsIngredient(ingredient) ? CurrencyType(int(ingredient) + toFood) : CurrencyType::None;
}

CurrencyType GetHeroPice(Tier tier) {
  return tier >= Tier::Normal && tier <= Tier::Legend ? CurrencyType(int(tier) + toSoulStone) : CurrencyType::None;
}

Tier GetHeroPiceTier(CurrencyType soulStone) {
  const Tier tier = Tier(int(soulStone) - toSoulStone);
  return GetHeroPice(tier) != CurrencyType::None ? tier : Tier::Normal;
}

CurrencyType GetStoneType(AttributeType attribute) {
  const CurrencyType stone = CurrencyType(int(attribute) + toStone);
  return IsStone(stone) ? stone : CurrencyType::HeroStone_Normal;
}

AttributeType GetStoneType(CurrencyType stone) {
  return IsStone(stone) ? AttributeType(int(stone) - toStone) : AttributeType::Normal;
}

}  // namespace Function
