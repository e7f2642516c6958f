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
  const Portion allRewards = DungeonRewards::GetRewards(setup.stageType, setup.stageNo, setup.stone);
  nextPortionIndex_ = 0;
  droppedAmounts_.clear();
  collectedAmounts_.clear();
  grantedAmounts_.clear();
  portions_ = setup.stageType == StageType::Dungeon_Ingredient ? Split(allRewards) : std::vector{allRewards};
}

std::vector<InGameDropItemController_Dungeon::Portion> InGameDropItemController_Dungeon::Split(Portion allRewards) {
  constexpr int portionCount = 10;
  int itemCount = 0;
  for (const auto& [type, amount] : allRewards) itemCount += amount.ToInt();
  const int itemsPerPortion = itemCount / portionCount;
  const float extraItemProbability = float(itemCount % portionCount) / portionCount;
  std::vector<Portion> portions(portionCount);
  for (int index = 0, undistributedItems = itemCount % portionCount; index < portionCount; ++index) {
    const bool isLastPortion = index == portionCount - 1;
    const int extraItems =
        isLastPortion ? undistributedItems : undistributedItems > 0 && GetRandom().Float() < extraItemProbability;
    undistributedItems -= extraItems;
    for (int item = 0; item < itemsPerPortion + extraItems; ++item) {
      const std::vector<CurrencyType> remainingTypes = allRewards.Keys();
      const CurrencyType type = GetRandom().Pick(remainingTypes);
      portions[size_t(index)][type] += 1;
      if ((allRewards[type] -= 1) <= 0) allRewards.erase(type);
    }
  }
  return portions;
}

InGameDropItemController_Dungeon::Portion InGameDropItemController_Dungeon::GetPartOfNextPortion(
    float portionRatio) const {
  if (nextPortionIndex_ >= portions_.size()) return {};
  if (portionRatio >= 1) return portions_[nextPortionIndex_];
  Portion partialPortion;
  for (const auto& [type, amount] : portions_[nextPortionIndex_]) {
    const BigInteger scaledAmount = Function::MoneyFormatter::ScaleToBigInteger(amount, std::max(portionRatio, 0.f));
    partialPortion[type] = std::min<BigInteger>(scaledAmount, amount - 1);  // never the whole amount
  }
  return partialPortion;
}

void InGameDropItemController_Dungeon::GrantDropsAndPartOfNextPortion(float portionRatio) {
  Portion totalAmounts = GetPartOfNextPortion(portionRatio);
  for (const auto& [type, amount] : droppedAmounts_) totalAmounts[type] += amount;
  for (const auto& [type, amount] : totalAmounts) GrantUpToTotal(type, amount);
}

void InGameDropItemController_Dungeon::AddCurrency(CurrencyType type, const BigInteger& value) {
  if (!droppedAmounts_.contains(type)) return InGameDropItemController::AddCurrency(type, value);
  GrantUpToTotal(type, collectedAmounts_[type] += value);
}

void InGameDropItemController_Dungeon::GrantUpToTotal(CurrencyType type, const BigInteger& totalAmount) {
  const BigInteger missingAmount = totalAmount - grantedAmounts_[type];
  if (missingAmount <= 0) return;
  grantedAmounts_[type] = totalAmount;
  InGameDropItemController::AddCurrency(type, missingAmount);
}

void InGameDropItemController_Dungeon::DropItem(MonsterController& monster, float portionRatio) {
  constexpr float dropRadius = 0.9f;
  const Vec2 center = monster.GetCenter();
  for (const auto& [type, amount] : GetPartOfNextPortion(portionRatio)) {
    droppedAmounts_[type] += amount;
    if (amount <= 0) continue;
    if (Function::IsIngredient(type))
      GenerateIngredient(type, amount.ToInt(), center + GetRandom().GetPointInCircle(0.5f));
    else
      SplitAndDropCurrency(type, amount, center, dropRadius);
  }
  ++nextPortionIndex_;
}
