// What the mine, the vault and the kitchen give. It comes in shares: each time one falls of those that have to fall
// (placed.h), the next share is paid. If time is up before the stone or the vault has fallen, the player gets a part of
// it, never all.
#pragma once

#include "battle/board/drops.h"
#include "playerdata/rules/dungeon_gains.h"

class InGameDropItemController_Dungeon : public InGameDropItemController {
 public:
  using Portion = DungeonRewards::Amounts;

  void Clear() override;
  void SetDropItem() override;
  void DropItem(MonsterController& monster) override { DropItem(monster, 1); }
  void DropItem(MonsterController& monster, float ratio);
  // What lies about, and this part of what is paid next, is the player's already. It drops and arrives as ever.
  void Advance(float ratio);
  void AddCurrency(CurrencyType type, const BigInteger& value) override;
  const Portion& Paid() const { return paid_; }
  Portion Part(float ratio) const;  // of what is paid next

  // Into ten of nearly the same size, each with kinds by chance.
  static std::vector<Portion> Split(Portion all);

 private:
  void GrantUpTo(CurrencyType type, const BigInteger& sum);  // what of it the player has not been given yet
  std::vector<Portion> shares_;
  Portion paid_, arrived_, granted_;
  size_t next_ = 0;
};
