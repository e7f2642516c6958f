/*
 * Divides a dungeon's rewards into portions, drops them from monsters, and keeps account of what
 * has been granted. SetDropItem has to run before the drops, because it fills lootPortions_ and
 * resets the totals. DropItem then uses up the portions in order. Collected items arrive through
 * AddCurrency, while GrantEarnedLoot doesn't wait for collection; both end in GrantUpToTotal,
 * which pays only the difference to what was granted before.
 */
#include "battle/dungeons/portions.h"

#include "battle/actors/boss_drops.h"
#include "battle/actors/monster.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/game_random.h"
#include "foundation/values/money.h"

COMPONENT(InGameDropItemController_Dungeon)

void InGameDropItemController_Dungeon::Clear() {
  InGameDropItemController::Clear();
  lootPortions_.clear();
}

void InGameDropItemController_Dungeon::SetDropItem() {
  const BattleSetup& setup = Stage().Setup;
  const Loot allRewards = DungeonRewards::GetRewards(setup.stageType, setup.stageNo, setup.stone);
  nextLootPortionIndex_ = 0;
  droppedAmounts_.clear();
  collectedAmounts_.clear();
  grantedAmounts_.clear();
  lootPortions_ =
      setup.stageType == StageType::Dungeon_Ingredient ? SplitIntoRandomPortions(allRewards) : std::vector{allRewards};
}

std::vector<InGameDropItemController_Dungeon::Loot> InGameDropItemController_Dungeon::SplitIntoRandomPortions(
    Loot allRewards) {
  constexpr int portionCount = 10;
  int itemCount = 0;
  for (const auto& [type, amount] : allRewards) itemCount += amount.ToInt();
  // For example, 23 items give 2 items per portion and 3 extra items, so the probability of an
  // extra item is 0.3.
  const int itemsPerPortion = itemCount / portionCount;
  const float extraItemProbability = float(itemCount % portionCount) / portionCount;
  std::vector<Loot> portions(portionCount);
  for (int index = 0, remainingExtraItems = itemCount % portionCount; index < portionCount; ++index) {
    const bool isLastPortion = index == portionCount - 1;
    // The first nine portions get at most one extra item each, and the last one takes all that
    // remain. So the portions together contain exactly itemCount items.
    const int extraItems =
        isLastPortion ? remainingExtraItems : remainingExtraItems > 0 && GetRandom().Float() < extraItemProbability;
    remainingExtraItems -= extraItems;
    for (int item = 0; item < itemsPerPortion + extraItems; ++item) {
      const std::vector<CurrencyType> remainingTypes = allRewards.Keys();
      // Picks among the types and not among the items, so a rare type is as likely as a common one
      // until it is used up.
      const CurrencyType type = GetRandom().Pick(remainingTypes);
      portions[size_t(index)][type] += 1;
      if ((allRewards[type] -= 1) <= 0) allRewards.erase(type);
    }
  }
  return portions;
}

InGameDropItemController_Dungeon::Loot InGameDropItemController_Dungeon::GetPartOfNextLootPortion(
    float nextPortionFraction) const {
  if (nextLootPortionIndex_ >= lootPortions_.size()) return {};
  if (nextPortionFraction >= 1) return lootPortions_[nextLootPortionIndex_];
  Loot partialPortion;
  for (const auto& [type, amount] : lootPortions_[nextLootPortionIndex_]) {
    const BigInteger scaledAmount =
        Function::MoneyFormatter::ScaleToBigInteger(amount, std::max(nextPortionFraction, 0.f));
    // With an amount of 10, a fraction of 0.5 gives 5, and the result can't exceed 9. An amount of
    // 1 gives 0.
    partialPortion[type] = std::min<BigInteger>(scaledAmount, amount - 1);  // never the whole amount
  }
  return partialPortion;
}

void InGameDropItemController_Dungeon::GrantEarnedLoot(float nextPortionFraction) {
  Loot totalAmounts = GetPartOfNextLootPortion(nextPortionFraction);
  for (const auto& [type, amount] : droppedAmounts_) totalAmounts[type] += amount;
  for (const auto& [type, amount] : totalAmounts) GrantUpToTotal(type, amount);
}

void InGameDropItemController_Dungeon::AddCurrency(CurrencyType type, const BigInteger& value) {
  // A type that no monster has dropped here isn't part of this account, so it is granted directly.
  if (!droppedAmounts_.contains(type)) return InGameDropItemController::AddCurrency(type, value);
  GrantUpToTotal(type, collectedAmounts_[type] += value);
}

void InGameDropItemController_Dungeon::GrantUpToTotal(CurrencyType type, const BigInteger& totalAmount) {
  // If 30 are already granted, a total of 35 grants 5 more, and a total of 20 grants nothing. That
  // is why collecting loot after GrantEarnedLoot doesn't pay it again.
  const BigInteger missingAmount = totalAmount - grantedAmounts_[type];
  if (missingAmount <= 0) return;
  grantedAmounts_[type] = totalAmount;
  // Must name the base class, because the override would call this method again.
  InGameDropItemController::AddCurrency(type, missingAmount);
}

void InGameDropItemController_Dungeon::DropItem(MonsterController& monster, float nextPortionFraction) {
  constexpr float dropRadius = 0.9f;
  const Vec2 center = monster.GetCenter();
  for (const auto& [type, amount] : GetPartOfNextLootPortion(nextPortionFraction)) {
    // Entered before the items appear, so that AddCurrency recognizes the type when the player
    // collects them.
    droppedAmounts_[type] += amount;
    if (amount <= 0) continue;
    if (Function::IsIngredient(type))
      GenerateIngredient(type, amount.ToInt(), center + GetRandom().GetPointInCircle(0.5f));
    else
      SplitAndDropCurrency(type, amount, center, dropRadius);
  }
  // Moves on even after a partial drop, so the rest of that portion can't drop any more.
  ++nextLootPortionIndex_;
}
