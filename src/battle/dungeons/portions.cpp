#include "battle/dungeons/portions.h"

#include "battle/actors/boss_drops.h"
#include "battle/actors/monster.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/game_random.h"
#include "foundation/values/money.h"

COMPONENT(InGameDropItemController_Dungeon)

void InGameDropItemController_Dungeon::Clear() {
  InGameDropItemController::Clear();
  portions_.clear();
}

void InGameDropItemController_Dungeon::SetDropItem() {
  const BattleSetup& setup = Stage().Setup;
  const Portion all = DungeonRewards::GetRewards(setup.stageType, setup.stageNo, setup.stone);
  nextPortion_ = 0;
  dropped_.clear();
  collected_.clear();
  granted_.clear();
  portions_ = setup.stageType == StageType::Dungeon_Ingredient ? Split(all) : std::vector{all};
}

std::vector<InGameDropItemController_Dungeon::Portion> InGameDropItemController_Dungeon::Split(Portion all) {
  constexpr int count = 10;
  int sum = 0;
  for (const auto& [type, amount] : all) sum += amount.ToInt();
  const int size = sum / count;
  const float extraProbability = float(sum % count) / count;
  std::vector<Portion> portions(count);
  for (int i = 0, remainder = sum % count; i < count; ++i) {
    const int extraUnits = i == count - 1 ? remainder : remainder > 0 && GetRandom().Float() < extraProbability;
    remainder -= extraUnits;
    for (int unit = 0; unit < size + extraUnits; ++unit) {
      const std::vector<CurrencyType> kinds = all.Keys();
      const CurrencyType type = GetRandom().Pick(kinds);
      portions[size_t(i)][type] += 1;
      if ((all[type] -= 1) <= 0) all.erase(type);
    }
  }
  return portions;
}

InGameDropItemController_Dungeon::Portion InGameDropItemController_Dungeon::GetPartOfNext(float ratio) const {
  if (nextPortion_ >= portions_.size() || ratio >= 1)
    return nextPortion_ < portions_.size() ? portions_[nextPortion_] : Portion();
  Portion part;
  for (const auto& [type, amount] : portions_[nextPortion_])
    part[type] =
        std::min<BigInteger>(Function::MoneyFormatter::ScaleToBigInteger(amount, std::max(ratio, 0.f)), amount - 1);
  return part;
}

void InGameDropItemController_Dungeon::GrantPartOfNext(float ratio) {
  Portion earned = GetPartOfNext(ratio);
  for (const auto& [type, amount] : dropped_) earned[type] += amount;
  for (const auto& [type, amount] : earned) GrantUpTo(type, amount);
}

void InGameDropItemController_Dungeon::AddCurrency(CurrencyType type, const BigInteger& value) {
  if (!dropped_.contains(type)) return InGameDropItemController::AddCurrency(type, value);
  GrantUpTo(type, collected_[type] += value);
}

void InGameDropItemController_Dungeon::GrantUpTo(CurrencyType type, const BigInteger& sum) {
  const BigInteger missing = sum - granted_[type];
  if (missing <= 0) return;
  granted_[type] = sum;
  InGameDropItemController::AddCurrency(type, missing);
}

void InGameDropItemController_Dungeon::DropItem(MonsterController& monster, float ratio) {
  const Vec2 center = monster.GetCenter();
  for (const auto& [type, amount] : GetPartOfNext(ratio)) {
    dropped_[type] += amount;
    if (amount <= 0) continue;
    if (Function::IsIngredient(type))
      GenerateIngredient(type, amount.ToInt(), center + GetRandom().GetPointInCircle(0.5f));
    else
      DropInPieces(type, amount, center, 0.9f);
  }
  ++nextPortion_;
}
