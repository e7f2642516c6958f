// The loot of the mine, the vault and the kitchen. In the kitchen, the loot is divided into ten portions, and each dead
// cook drops one of them. In the mine and the vault, all loot is a single portion.
#pragma once

#include "battle/board/drops.h"
#include "playerdata/rules/dungeon_rewards.h"

class InGameDropItemController_Dungeon : public InGameDropItemController {
 public:
  using Loot = DungeonRewards::Amounts;

  void Clear() override;
  void SetDropItem() override;
  void DropItem(MonsterController& monster) override { DropItem(monster, 1); }
  // Drops a part of the next portion beside the monster. A `nextPortionFraction` of 1 means the whole portion.
  void DropItem(MonsterController& monster, float nextPortionFraction);
  // Grants all dropped loot, even if the player hasn't collected it yet. Also grants a part of the next portion: half
  // of it if `nextPortionFraction` is 0.5. No loot is granted twice.
  void GrantEarnedLoot(float nextPortionFraction);
  void AddCurrency(CurrencyType type, const BigInteger& value) override;
  const Loot& GetDroppedItems() const { return droppedAmounts_; }
  Loot GetPartOfNextLootPortion(float nextPortionFraction) const;  // doesn't grant anything

  // Divides the loot at random into ten portions with nearly the same number of items.
  static std::vector<Loot> SplitIntoRandomPortions(Loot allRewards);

 private:
  // Grants more of this item, until the player has got `totalAmount` in this battle.
  void GrantUpToTotal(CurrencyType type, const BigInteger& totalAmount);
  std::vector<Loot> lootPortions_;
  // The loot since the battle began: dropped by monsters, collected by the player, and already granted to him.
  Loot droppedAmounts_, collectedAmounts_, grantedAmounts_;
  size_t nextLootPortionIndex_ = 0;
};
