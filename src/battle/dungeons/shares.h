// What the mine, the vault and the kitchen give, in shares: each time somebody falls who has to, the next one is paid.
// Who runs out of time before the stone or the vault has fallen gets a part of it, never all.
#pragma once

#include "battle/board/drops.h"
#include "playerdata/rules/dungeon_gains.h"

class InGameDropItemController_Dungeon : public InGameDropItemController {
 public:
  using Share = DungeonGains::Amounts;

  void Clear() override;
  void SetDropItem() override;
  void DropItem(MonsterController& monster) override { DropItem(monster, 1); }
  void DropItem(MonsterController& monster, float ratio);
  // What lies about, and this part of what is paid next, is the player's already. It drops and arrives as ever.
  void Advance(float ratio);
  void AddCurrency(CurrencyType type, const BigInteger& value) override;
  const Share& Paid() const { return paid_; }
  Share Part(float ratio) const;  // of what is paid next

  // Into ten of nearly the same size, each with kinds by chance.
  static std::vector<Share> Split(Share all);

 private:
  void BookUpTo(CurrencyType type, const BigInteger& sum);  // what of it the player has not been given yet
  std::vector<Share> shares_;
  Share paid_, arrived_, booked_;
  size_t next_ = 0;
};
