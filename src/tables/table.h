// Design data: everything that designers may change about heroes, monsters, stages, prices and texts.
//
//   class Table_Tips : public Table<Table_Tips> { std::vector<TableTipData> Tips; FIELDS(Tips) ... };
//   TABLE(Table_Tips)  // in the .cpp
//
// The lists of a table are loaded from assets/tables/<class name>.json. Initialize then builds the maps that find rows
// by key. If a key occurs twice, the first row is used and the others are reported. For an unknown key, the functions
// of a table return null, 0 or an empty list. Rows never change after loading.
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
  // null before the tables are loaded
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

// The rewards of a row: an amount for each currency, in the order of the row's columns.
using Rewards = OrderedMap<CurrencyType, BigInteger>;

// One reward of a row: a currency, and the text of its amount ("250k"). If the type is None, the row has no such
// reward.
struct RewardSlot {
  CurrencyType type;
  const std::string& amount;
};
// Reads the rewards of a row. Leaves out empty rewards, and amounts that can't be read. If a currency occurs twice, the
// first one is used and an error is reported.
Rewards ReadRewards(std::initializer_list<RewardSlot> slots);

// 0 if the text can't be read or the amount is below 0, which is reported.
BigInteger ParseAmount(const std::string& text);
// Limits a number of items that the game grants one by one to 1000, and reports an error if it is larger. `what` names
// the items in this error.
BigInteger LimitCount(const BigInteger& count, std::string_view what);

// Finds rows by key. The map points to the rows, so the rows must not move in memory. A text key is a string_view of
// the text in the row, so that FindRow needs no std::string.
template <class Key, class Row>
using RowMap = OrderedMap<Key, const Row*>;

// Fills the map with all rows. `getKey` is a field of the row, or a function that returns the key of a row. Calls
// `onRepeated` for each row whose key is taken.
template <class Key, class Row, class GetKey, class OnRepeated>
void IndexRows(RowMap<Key, Row>& map, std::vector<Row>& rows, GetKey getKey, OnRepeated onRepeated) {
  static_assert(!std::is_same_v<Key, std::string_view> || std::is_reference_v<std::invoke_result_t<GetKey, Row&>>,
                "the row must own the text of the key");
  map.clear();
  for (Row& row : rows)
    if (!map.TryAdd(std::invoke(getKey, row), &row)) onRepeated(row);
}

// The row of a key, or null. With several keys, the map contains other maps.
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

// ---- all tables by name, for the loader and the tools ----

struct TableKind {
  std::string_view name;
  ITable* (*create)();
  const DataType& (*getDataType)();  // describes the lists of the table
  void* (*getData)(ITable&);         // the object to which the offsets in `data` refer

  static const std::vector<TableKind>& All();
  static bool Register(const TableKind& kind);
};

#define TABLE(Class)                                                                                     \
  static const bool registered##Class =                                                                  \
      TableKind::Register({TypeName<Class>(), []() -> ITable* { return new Class; }, &DataTypeOf<Class>, \
                           [](ITable& table) -> void* { return static_cast<Class*>(&table); }});
