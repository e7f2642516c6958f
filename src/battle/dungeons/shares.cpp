/*
 * Divides a dungeon's reward into shares and pays one per call of DropItem. Three tallies per
 * currency keep the payment right: what has been dropped, what has arrived, and what the player
 * has been given. Advance can give currency before its drop arrives, and GrantUpTo then keeps the
 * arrival from counting twice.
 */
#include "battle/dungeons/shares.h"

#include "battle/actors/monster.h"
#include "battle/actors/treasure.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/chance.h"
#include "foundation/values/money.h"

COMPONENT(InGameDropItemController_Dungeon)

void InGameDropItemController_Dungeon::Clear() {
  InGameDropItemController::Clear();
  shares_.clear();
}

void InGameDropItemController_Dungeon::SetDropItem() {
  const BattleSetup& call = Stage().Setup;
  const Portion all = DungeonRewards::Of(call.stageType, call.stageNo, call.stone);
  next_ = 0;
  paid_.clear();
  arrived_.clear();
  granted_.clear();
  shares_ = call.stageType == StageType::Dungeon_Ingredient ? Split(all) : std::vector{all};
}

std::vector<InGameDropItemController_Dungeon::Portion> InGameDropItemController_Dungeon::Split(Portion all) {
  constexpr int count = 10;
  // With 47 units, each share gets 4, and 7 are left over. Each share but the last takes one of
  // these with a chance of 0.7 while there are any, and the last takes the rest, so the sum stays
  // 47.
  int sum = 0;
  for (const auto& [type, amount] : all) sum += amount.ToInt();
  const int size = sum / count;
  const float ratio = float(sum % count) / count;
  std::vector<Portion> shares(count);
  for (int i = 0, more = sum % count; i < count; ++i) {
    const int extra = i == count - 1 ? more : more > 0 && GetRandom().Float() < ratio;
    more -= extra;
    for (int unit = 0; unit < size + extra; ++unit) {
      const std::vector<CurrencyType> kinds = all.Keys();
      const CurrencyType type = GetRandom().Pick(kinds);
      shares[size_t(i)][type] += 1;
      if ((all[type] -= 1) <= 0) all.erase(type);
    }
  }
  return shares;
}

InGameDropItemController_Dungeon::Portion InGameDropItemController_Dungeon::Part(float ratio) const {
  if (next_ >= shares_.size() || ratio >= 1) return next_ < shares_.size() ? shares_[next_] : Portion();
  Portion part;
  // A partial share stays at least one unit short of the whole: 10 units at 0.95 give at most 9,
  // and a single unit gives 0.
  for (const auto& [type, amount] : shares_[next_])
    part[type] =
        std::min<BigInteger>(Function::MoneyFormatter::ScaleToBigInteger(amount, std::max(ratio, 0.f)), amount - 1);
  return part;
}

void InGameDropItemController_Dungeon::Advance(float ratio) {
  Portion earned = Part(ratio);
  for (const auto& [type, amount] : paid_) earned[type] += amount;
  for (const auto& [type, amount] : earned) GrantUpTo(type, amount);
}

void InGameDropItemController_Dungeon::AddCurrency(CurrencyType type, const BigInteger& value) {
  if (!paid_.contains(type)) return InGameDropItemController::AddCurrency(type, value);
  // If 120 were granted in advance and 100 arrive, nothing is added. When the arrivals reach 140,
  // the missing 20 follow.
  GrantUpTo(type, arrived_[type] += value);
}

void InGameDropItemController_Dungeon::GrantUpTo(CurrencyType type, const BigInteger& sum) {
  const BigInteger missing = sum - granted_[type];
  if (missing <= 0) return;
  granted_[type] = sum;
  InGameDropItemController::AddCurrency(type, missing);
}

void InGameDropItemController_Dungeon::DropItem(MonsterController& monster, float ratio) {
  const Vec2 place = monster.GetCenter();
  for (const auto& [type, amount] : Part(ratio)) {
    // Entered before the drop is created, because AddCurrency recognizes dropped currency by its
    // entry here.
    paid_[type] += amount;
    if (amount <= 0) continue;
    if (Function::IsIngredient(type))
      GenerateIngredient(type, amount.ToInt(), place + GetRandom().InCircle(0.5f));
    else
      Scatter(type, amount, place, 0.9f);
  }
  ++next_;
}
