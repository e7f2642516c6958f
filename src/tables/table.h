// Design data: everything a designer may change about heroes, monsters, stages, prices and texts.
//
//   class Table_Tips : public Table<Table_Tips> { std::vector<TableTipsData> Tips; FIELDS(Tips) ... };
//   TABLE(Table_Tips)  // in the .cpp
//
// The lists come from assets/tables/<class name>.json. Initialize builds the look-ups from them. Where a key is
// repeated, the first row counts and the others are reported; a missing key answers null, 0 or an empty list. Nobody
// writes a row after loading.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/fields.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

class ITable {
 public:
  virtual ~ITable() = default;
  virtual void Initialize() = 0;
  virtual void Check() = 0;
  virtual void DebugErrorLog(std::string_view errorLog) = 0;
};

void ReportTableError(std::string_view table, std::string_view errorLog);

template <class T>
class Table : public ITable {
 public:
  // Null before the tables are loaded.
  static T* Instance() { return instance_; }

  ~Table() override {
    if (instance_ == this) instance_ = nullptr;
  }
  void Initialize() override { instance_ = static_cast<T*>(this); }
  void Check() override {}
  void DebugErrorLog(std::string_view errorLog) override { ReportTableError(TypeName<T>(), errorLog); }

 private:
  static inline T* instance_ = nullptr;
};

// What a row gives: amounts by currency, in the order of the row's slots.
using Rewards = OrderedMap<CurrencyType, BigInteger>;

// A slot of a row as it is written: a currency and the text of its amount ("250k"). None is an empty slot.
struct RewardSlot {
  CurrencyType type;
  const std::string& amount;
};
// Leaves out empty slots and those without a good amount. A currency that stands twice is reported, and counts
// once.
Rewards ReadRewards(std::initializer_list<RewardSlot> slots);

BigInteger ReadAmount(const std::string& text);  // 0, with a report, if it can't be read or is below 0
// Of what comes one by one, so that the game counts up to it: never more than a thousand, with a report.
BigInteger LimitCount(const BigInteger& count, std::string_view what);

// Look-ups from keys to rows. The rows must stay where they are. Keys of text only look at the row's own text, so that
// nobody needs a string to ask.
template <class Key, class Row>
using RowMap = OrderedMap<Key, const Row*>;

// Puts every row into the map, by a field or what `keyOf(row)` says; `repeated(row)` hears of those whose key is taken.
template <class Key, class Row, class KeyOf, class Repeated>
void IndexRows(RowMap<Key, Row>& map, std::vector<Row>& rows, KeyOf keyOf, Repeated repeated) {
  static_assert(!std::is_same_v<Key, std::string_view> || std::is_reference_v<std::invoke_result_t<KeyOf, Row&>>,
                "the text of the key has to last");
  map.clear();
  for (Row& row : rows)
    if (!map.TryAdd(std::invoke(keyOf, row), &row)) repeated(row);
}

// The row of a key, or null.
template <class Map, class Key>
auto FindRow(const Map& map, const Key& key) -> typename Map::mapped_type {
  const auto* found = map.Find(key);
  return found ? *found : nullptr;
}
template <class Map, class Key, class... Keys>
requires(sizeof...(Keys) > 0) auto FindRow(const Map& map, const Key& key, const Keys&... keys) {
  const auto* inner = map.Find(key);
  return inner ? FindRow(*inner, keys...) : nullptr;
}

// ---- the tables by name, for the loader and the tools ----

struct TableKind {
  std::string_view name;
  ITable* (*create)();
  const DataType& (*data)();
  void* (*rows)(ITable&);  // where the data's offsets count from

  static const std::vector<TableKind>& All();
  static bool Register(const TableKind& kind);
};

#define TABLE(Class)                                                                                     \
  static const bool registered##Class =                                                                  \
      TableKind::Register({TypeName<Class>(), []() -> ITable* { return new Class; }, &DataTypeOf<Class>, \
                           [](ITable& table) -> void* { return static_cast<Class*>(&table); }});
