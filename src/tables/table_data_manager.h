// Loads all tables at the start: from the asset pack "table" if there is one, otherwise the built-in ones. The two are
// never mixed: a pack is ignored if a table is missing or empty. A bad row is left out; the rest of its table loads.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "tables/table.h"

class TableDataManager : public SceneSingleton<TableDataManager> {
 public:
  void Load() override;
  bool IsInitialize = false;  // the tables can be used

  using Tables = std::vector<std::unique_ptr<ITable>>;  // in the order of TableKind::All
  // Reads all tables from a folder. Call Initialize before using them. A table whose file can't be read has no rows.
  static Tables ReadFolder(const std::string& folder, bool* isWhole = nullptr);
  // Checks tables that were downloaded. Returns why they can't replace those in `played` (the built-in ones if it is
  // empty), or "". They are good if all lists have rows, GameConfigManager.json can be read if there is one, and
  // nothing is lost that players may own. A number that is far too large (see RANGES) is no reason: only this value is
  // ignored.
  static std::string FindError(const std::string& folder, const std::string& played = "");
  // The first row of `ours` that `theirs` lacks, although players may own it or have come so far. "" if there is none.
  // `theirs` may have more rows.
  static std::string FindMissingRow(const Tables& ours, const Tables& theirs);

  // Returns the folder of the loaded and checked pack, or "". Set by the code that loads packs.
  static std::function<std::string()> packFolder;

 private:
  Tables tables_;
};
