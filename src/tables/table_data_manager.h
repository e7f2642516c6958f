// Loads all tables at the start: those of the downloaded asset pack "table", or the built-in ones if there is no pack
// or one of its tables is missing or empty. A row with an error is left out; the rest of its table is loaded.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "tables/table.h"

class TableDataManager : public SceneSingleton<TableDataManager> {
 public:
  void Load() override;
  bool IsInitialize = false;  // whether the tables are loaded

  using Tables = std::vector<std::unique_ptr<ITable>>;  // in the order of TableKind::All
  // Reads all tables from a folder. Call Initialize of each table before using it. A table whose file can't be read has
  // no rows. `isComplete` tells whether all tables have rows.
  static Tables ReadFolder(const std::string& folder, bool* isComplete = nullptr);
  // Checks downloaded tables before they replace the present ones in the folder `presentFolder` (if empty: the built-in
  // ones). Returns the first error that it finds, or "". It is an error if a list is empty, if GameConfigManager.json
  // can't be read, or if a row is missing that players may need. A number outside of its RANGES is no error: only this
  // value is ignored.
  static std::string FindError(const std::string& folder, const std::string& presentFolder = "");
  // Returns the first row of `presentTables` that `newTables` lacks although players may need it, because they own the
  // item or have reached the level. "" if there is none. `newTables` may contain more rows.
  static std::string FindMissingRow(const Tables& presentTables, const Tables& newTables);

  // Returns the folder of the downloaded asset pack, or "" if there is none. Set by AssetBundleManager.
  static std::function<std::string()> packFolder;

 private:
  Tables tables_;
};
