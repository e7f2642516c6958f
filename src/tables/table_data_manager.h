// Loads all tables at the start. If the downloaded asset pack "table" is complete, its tables replace the built-in
// tables. If a row contains an error, only this row is left out.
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
  // Reads all tables from a folder. Call Initialize before you use a table. `areTablesComplete` tells whether all
  // tables have rows.
  static Tables ReadFolder(const std::string& folder, bool* areTablesComplete = nullptr);
  // Checks downloaded tables before the game uses them. Compares them with the tables in `oldFolder`, or with the
  // built-in tables if `oldFolder` is empty. Returns the first error, or "" if there is none.
  static std::string FindErrorInNewTables(const std::string& folder, const std::string& oldFolder = "");
  // Describes a permanent row (see KeyRule) that is missing in `newTables`, or a list that is empty only there. Returns
  // "" if there is neither.
  static std::string GetMissingRowError(const Tables& oldTables, const Tables& newTables);

  // Returns the folder of the downloaded asset pack, or "" if there is none. AssetBundleManager sets this function.
  static std::function<std::string()> getPackFolder;

 private:
  Tables tables_;
};
