/*
 * Makes the tables from the curves again and compares each text with the file in assets/, so a
 * table that was edited by hand or not written again is reported.
 */
#include <utility>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "tools/balance/parameters.h"
#include "tools/balance/table_maker.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/check.h"

void CheckCurves(const Curves& curves) {
  for (const auto& [table, text] : MakeTables(curves, TableFolder())) {
    // A file that can't be read counts as empty, so it is reported like any other difference.
    const std::string path = GetAssetPath("tables/" + table), present = ReadFile(path).value_or("");
    if (text == present) continue;
    const std::vector<RowChange> changes = CompareTables(table, present, text);
    std::string list;  // the list of the last reported change; only the first change of each list is reported
    // std::exchange remembers the new list and returns the previous one: of changes in the lists
    // A, A, B, the first and third are reported.
    for (const RowChange& change : changes)
      if (std::exchange(list, change.list) != change.list)
        LogError(
            "{}:{}: {} is {}, and build/balance makes it {}. If you changed {}, run it. "
            "If you changed the table, your change would be lost: change this value instead: {}",
            path, change.line, change.column, change.oldValue, change.newValue, Curves::Path(), change.parameters);
    if (changes.empty()) LogError("{}:1: isn't as build/balance writes it: run it again", path);
  }
}
