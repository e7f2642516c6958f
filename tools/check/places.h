// The game's files, by the names of their assets, and where in them something stands.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "engine/base/data.h"
#include "tools/shared/faults.h"

// The file of an asset by its name, as "tables/Table_Shop". Tables may stand elsewhere while a pack is made of them.
std::string PathOf(std::string_view name);
std::string& TableFolder();

// Visits every value of a file, outer ones first.
void EachNode(std::string_view name, const std::function<void(const DataNode&)>& visit);
void EachNodeUsed(std::string_view name, const std::function<void(const DataNode&)>& visit);  // also by what it uses

std::string Lower(std::string_view name);                            // as pictures are found
std::string_view TextOf(const DataNode& row, std::string_view key);  // "" where it has none

// Things that are told apart by their names.
class Entries {
 public:
  bool Add(std::string name, std::string_view file, int line);  // false if there is one of that name
  bool Has(std::string_view name) const { return places_.contains(name); }
  // Reports at the entry whose name begins most like this one: there it should stand.
  void Miss(std::string_view name, std::string_view message) const;

 private:
  std::map<std::string, std::pair<std::string, int>, std::less<>> places_;
};
