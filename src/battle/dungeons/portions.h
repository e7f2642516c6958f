// The rewards of the mine, the vault and the kitchen. The stone and the vault contain one portion. In the kitchen, each
// dead cook drops one of ten portions.
#pragma once

#include "battle/board/drops.h"
#include "playerdata/rules/dungeon_rewards.h"

class InGameDropItemController_Dungeon : public InGameDropItemController {
 public:
  using Portion = DungeonRewards::Amounts;

  void Clear() override;
  void SetDropItem() override;
  void DropItem(MonsterController& monster) override { DropItem(monster, 1); }
  // Drops a part of the next portion. If `ratio` is 1, drops the whole portion.
  void DropItem(MonsterController& monster, float ratio);
  // Grants the items on the field, and `ratio` of the next portion. The player doesn't get these items again when he
  // collects them.
  void GrantPartOfNextPortion(float ratio);
  void AddCurrency(CurrencyType type, const BigInteger& value) override;
  const Portion& GetDroppedItems() const { return dropped_; }
  Portion GetPartOfNextPortion(float ratio) const;  // doesn't grant anything

  // Divides the rewards into ten portions with nearly the same number of items. The kinds of items are random.
  static std::vector<Portion> Split(Portion allRewards);

 private:
  // Increases the granted amount of this item to `totalAmount`. Does nothing if the player already has more.
  void GrantUpTo(CurrencyType type, const BigInteger& totalAmount);
  std::vector<Portion> portions_;
  // The total amounts since the battle began.
  Portion dropped_, collected_, granted_;
  size_t nextPortion_ = 0;
};
