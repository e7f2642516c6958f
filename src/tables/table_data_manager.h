// Loads all tables at the start: from the asset pack "table" where one has come, otherwise the built-in ones. The two
// are never mixed: a pack that lacks a table, or has an empty one, is not used at all. Of a bad row only that row is
// lost.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "foundation/runtime/singleton.h"
#include "tables/table.h"

class TableDataManager : public SceneSingleton<TableDataManager> {
 public:
  void Load() override;
  bool IsInitialize = false;  // from the moment the tables can be read

  using Tables = std::vector<std::unique_ptr<ITable>>;  // in the order of TableKind::All
  // All tables, from a folder. They answer after Initialize; one whose file can't be read has no rows.
  static Tables ReadFolder(const std::string& folder, bool* isWhole = nullptr);
  // Why the tables of a folder that came from outside can't take the place of those that are played (the built-in ones
  // if no folder is given), or "": all lists have rows, the tuning record can be read if there is one, and nothing is
  // lost. A number up to which the game would count for hours is only left out itself (RANGES).
  static std::string FindFault(const std::string& folder, const std::string& played = "");
  // The first row of ours that they lack although players may own it or have come so far, or "". They may have more.
  static std::string FindLost(const Tables& ours, const Tables& theirs);

  // The folder of the loaded pack, which is whole, or "": set by whoever loads packs.
  static std::function<std::string()> packFolder;

 private:
  Tables tables_;
};
