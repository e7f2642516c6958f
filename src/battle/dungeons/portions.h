// The rewards of the mine, the vault and the kitchen. They are divided into portions. Each death of a monster that has
// to die (placed_monsters.h) pays the next portion. If the time is up before the stone or the vault is destroyed, the
// player gets a part of the portion, but never all of it.
#pragma once

#include "battle/board/drops.h"
#include "playerdata/rules/dungeon_rewards.h"

class InGameDropItemController_Dungeon : public InGameDropItemController {
 public:
  using Portion = DungeonRewards::Amounts;

  void Clear() override;
  void SetDropItem() override;
  void DropItem(MonsterController& monster) override { DropItem(monster, 1); }
  void DropItem(MonsterController& monster, float ratio);  // drops `ratio` of the next portion
  // Grants at once what was dropped on the field, and `ratio` of the next portion. The drops still fall and fly as
  // usual, but aren't counted twice.
  void GrantPartOfNext(float ratio);
  void AddCurrency(CurrencyType type, const BigInteger& value) override;
  const Portion& GetDropped() const { return dropped_; }
  Portion GetPartOfNext(float ratio) const;  // `ratio` of the next portion

  // Divides the rewards into ten portions of nearly the same size, with random kinds in each.
  static std::vector<Portion> Split(Portion all);

 private:
  // Grants the difference between `sum` and what was granted before.
  void GrantUpTo(CurrencyType type, const BigInteger& sum);
  std::vector<Portion> portions_;
  Portion dropped_, collected_, granted_;
  size_t nextPortion_ = 0;
};
