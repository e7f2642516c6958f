#include "tables/table.h"

#include <fmt/format.h>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/values/money.h"

void ReportTableError(std::string_view table, std::string_view errorLog) {
  LogManager::DebugLogError(fmt::format("Table Error!!!!!! : {} : {}", table, errorLog));
}

namespace {
bool TryRead(const std::string& text, BigInteger& amount) {
  if (!Function::MoneyFormatter::TryParse(text, amount)) return false;
  if (amount >= 0) return true;
  LogManager::DebugLogError(fmt::format("the amount {} is below 0", text));
  amount = 0;
  return false;
}
}  // namespace

BigInteger ReadAmount(const std::string& text) {
  BigInteger amount;
  TryRead(text, amount);
  return amount;
}

BigInteger LimitCount(const BigInteger& count, std::string_view what) {
  constexpr int most = 1000;
  if (count <= most) return count;
  LogManager::DebugLogError(fmt::format("{} {} would come one by one: {} are the most", count.ToString(), what, most));
  return most;
}

Rewards ReadRewards(std::initializer_list<RewardSlot> slots) {
  Rewards rewards;
  for (const RewardSlot& slot : slots) {
    if (slot.type == CurrencyType::None || slot.amount.empty()) continue;
    BigInteger amount;
    if (!TryRead(slot.amount, amount)) continue;
    if (Function::IsGrantedOneByOne(slot.type)) amount = LimitCount(amount, Name(slot.type));
    if (!rewards.TryAdd(slot.type, amount))
      LogManager::DebugLogError(fmt::format("A row gives {} twice; the first counts", Name(slot.type)));
  }
  return rewards;
}

namespace {
std::vector<TableKind>& Kinds() {
  static std::vector<TableKind> kinds;
  return kinds;
}
}  // namespace

const std::vector<TableKind>& TableKind::All() { return Kinds(); }
bool TableKind::Register(const TableKind& kind) { return Kinds().push_back(kind), true; }
