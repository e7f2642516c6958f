#include "tables/table.h"

#include <fmt/format.h>

#include "foundation/runtime/log_manager.h"
#include "foundation/values/money.h"

void ReportTableError(std::string_view table, std::string_view errorLog) {
  LogManager::DebugLogError(fmt::format("Table Error!!!!!! : {} : {}", table, errorLog));
}

BigInteger ReadAmount(const std::string& text) {
  BigInteger amount;
  Function::MoneyFormatter::TryParse(text, amount);
  return amount;
}

Rewards ReadRewards(std::initializer_list<RewardSlot> slots) {
  Rewards rewards;
  for (const RewardSlot& slot : slots) {
    if (slot.type == CurrencyType::None || slot.amount.empty()) continue;
    BigInteger amount;
    if (!Function::MoneyFormatter::TryParse(slot.amount, amount)) continue;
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
