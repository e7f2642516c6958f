// Design data: everything that designers may change about heroes, monsters, stages, prices and texts.
//
//   class Table_Tips : public Table<Table_Tips> { std::vector<TableTipsData> Tips; FIELDS(Tips) ... };
//   TABLE(Table_Tips)  // in the .cpp
//
// The lists come from assets/tables/<class name>.json. Initialize builds the look-ups. If a key occurs twice, the first
// row counts and the others are reported. Look-ups return null, 0 or an empty list for an unknown key. Rows never
// change after loading.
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

// The rewards of a row: amounts by currency, in the order of the row's slots.
using Rewards = OrderedMap<CurrencyType, BigInteger>;

// A reward as written in a row: a currency and the text of its amount ("250k"). A slot with None is empty.
struct RewardSlot {
  CurrencyType type;
  const std::string& amount;
};
// Leaves out empty slots, and those whose amount is 0 or wrong. If a currency occurs twice, that is reported, and only
// one counts.
Rewards ReadRewards(std::initializer_list<RewardSlot> slots);

BigInteger ReadAmount(const std::string& text);  // 0, with a report, if it can't be read or is below 0
// For things that the game gives one at a time: limits a count to a thousand, with a report.
BigInteger LimitCount(const BigInteger& count, std::string_view what);

// Look-ups from keys to rows. They point to the rows, which therefore must not move. A text key is a string_view of the
// row's own text, so that a look-up needs no std::string.
template <class Key, class Row>
using RowMap = OrderedMap<Key, const Row*>;

// Adds every row to the map. The key is a field, or the result of `keyOf(row)`. For a row whose key is taken,
// `repeated(row)` is called.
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
  void* (*rows)(ITable&);  // the address from which the offsets of the data count

  static const std::vector<TableKind>& All();
  static bool Register(const TableKind& kind);
};

#define TABLE(Class)                                                                                     \
  static const bool registered##Class =                                                                  \
      TableKind::Register({TypeName<Class>(), []() -> ITable* { return new Class; }, &DataTypeOf<Class>, \
                           [](ITable& table) -> void* { return static_cast<Class*>(&table); }});
