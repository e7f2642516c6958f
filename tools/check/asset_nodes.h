// Finds the files of the game's assets by name, and reads their values with file and line.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "engine/base/data.h"
#include "tools/shared/error_collector.h"

// Returns the path of an asset's file, such as "tables/Table_Shop". The tables may be in another folder while a pack is
// checked.
std::string GetAssetPath(std::string_view name);
std::string& TableFolder();

// Calls `visit` for each value in a file, from the outermost to the innermost. ForEachNodeWithUsed also visits the
// files in its `use` keys.
void ForEachNode(std::string_view name, const std::function<void(const DataNode&)>& visit);
void ForEachNodeWithUsed(std::string_view name, const std::function<void(const DataNode&)>& visit);

std::string ToLower(std::string_view name);  // in lower case, because names of pictures ignore case
std::string_view GetText(const DataNode& row, std::string_view key);  // "" if there is no such key

// The file and line of entries, by their names.
class NameIndex {
 public:
  bool Add(std::string name, std::string_view file, int line);  // returns false if the name exists already
  bool Has(std::string_view name) const { return locations_.contains(name); }
  // Logs that an entry is missing, with the line of the entry that has the most similar beginning, because the missing
  // one often belongs there.
  void ReportMissing(std::string_view name, std::string_view message) const;

 private:
  std::map<std::string, std::pair<std::string, int>, std::less<>> locations_;
};
