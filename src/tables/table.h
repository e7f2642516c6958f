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
  // Returns null before the tables are loaded.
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

// The rewards of a table row: an amount for each currency, in the order of the columns.
using Rewards = OrderedMap<CurrencyType, BigInteger>;

// A reward in a table row. One column contains the currency, another one the amount as a text, such as "250k".
struct RewardSlot {
  CurrencyType type;
  const std::string& amount;
};
// Reads the rewards of a table row. Skips empty rewards, and amounts that can't be read. If a row contains the same
// currency twice, logs an error and uses only the first amount.
Rewards ReadRewards(std::initializer_list<RewardSlot> slots);

// Converts a text such as "250k" to an amount. If the text can't be read or the amount is below 0, logs an error and
// returns 0.
BigInteger ParseAmount(const std::string& text);
// Returns `count`, but at most 1000. If `count` is larger, logs an error. Use this function for items that the game
// grants one by one, because very many of them would take too long.
BigInteger LimitGrantedCount(const BigInteger& count, std::string_view itemName);

// A map from keys to the rows of a table. The map contains pointers to the rows, so the rows must not move in memory.
template <class Key, class Row>
using RowMap = OrderedMap<Key, const Row*>;

// Fills the map with all rows. `getKey` returns the key of a row. If several rows have the same key, uses the first
// row, and calls `reportRepeatedKey` for the others.
template <class Key, class Row, class GetKey, class OnRepeated>
void IndexRows(RowMap<Key, Row>& rowsByKey, std::vector<Row>& rows, GetKey getKey, OnRepeated reportRepeatedKey) {
  static_assert(!std::is_same_v<Key, std::string_view> || std::is_reference_v<std::invoke_result_t<GetKey, Row&>>,
                "the row must own the text of the key");
  rowsByKey.clear();
  for (Row& row : rows)
    if (!rowsByKey.TryAdd(std::invoke(getKey, row), &row)) reportRepeatedKey(row);
}

// Returns the row with this key, or null. For maps that contain maps, pass several keys: FindRow(stages_, chapter,
// stageNo).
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
  void* (*getData)(ITable&);         // the object to which the field offsets in DataType refer

  static const std::vector<TableKind>& All();
  static bool Register(const TableKind& kind);
};

#define TABLE(Class)                                                                                     \
  static const bool registered##Class =                                                                  \
      TableKind::Register({TypeName<Class>(), []() -> ITable* { return new Class; }, &DataTypeOf<Class>, \
                           [](ITable& table) -> void* { return static_cast<Class*>(&table); }});
