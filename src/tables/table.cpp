/*
 * Reads amounts and rewards from the texts of table rows, and keeps the list of all table kinds. A
 * bad amount becomes 0 or is skipped, and a count that is too high is lowered, so loading can go
 * on with the other entries. The TABLE macro adds kinds to the list during static initialization,
 * before the loader walks through it.
 */
#include "tables/table.h"

#include "engine/base/log.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/money.h"

void ReportTableError(std::string_view table, std::string_view errorLog) {
  LogError("Table Error!!!!!! : {} : {}", table, errorLog);
}

namespace {
bool TryReadAmount(const std::string& text, BigInteger& amount) {
  if (!Function::MoneyFormatter::TryParse(text, amount)) return false;
  if (amount >= 0) return true;
  LogError("The amount {} is below 0.", text);
  // ParseAmount ignores the result of this function, so the amount itself must not stay negative.
  amount = 0;
  return false;
}
}  // namespace

BigInteger ParseAmount(const std::string& text) {
  BigInteger amount;
  TryReadAmount(text, amount);
  return amount;
}

BigInteger LimitGrantedCount(const BigInteger& count, std::string_view itemName) {
  constexpr int maxCount = 1000;
  if (count <= maxCount) return count;
  LogError("{} {} are too many, because the game grants them one by one. The limit is {}.", count.ToString(), itemName,
           maxCount);
  return maxCount;
}

Rewards ReadRewards(std::initializer_list<RewardSlot> slots) {
  Rewards rewards;
  for (const RewardSlot& slot : slots) {
    if (slot.type == CurrencyType::None || slot.amount.empty()) continue;
    BigInteger amount;
    if (!TryReadAmount(slot.amount, amount)) continue;
    if (Function::IsGrantedOneByOne(slot.type)) amount = LimitGrantedCount(amount, Name(slot.type));
    if (!rewards.TryAdd(slot.type, amount))
      LogError("A row contains the reward {} twice. The first one is used.", Name(slot.type));
  }
  return rewards;
}

namespace {
std::vector<TableKind>& Kinds() {
  // Created on first use, so that tables can register from any source file, whatever the order in
  // which the static objects of these files are initialized.
  static std::vector<TableKind> kinds;
  return kinds;
}
}  // namespace

const std::vector<TableKind>& TableKind::All() { return Kinds(); }
bool TableKind::Register(const TableKind& kind) { return Kinds().push_back(kind), true; }
