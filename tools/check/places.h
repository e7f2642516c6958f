// Where a fault is: every report names a file and a line. Who knows the node complains there (DataNode::Complain), a
// loader's own words get the place that is being looked at, and what is missing is reported where it belongs.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "engine/base/data.h"

// While it lives, reports that name no place get this one.
class Place {
 public:
  Place(std::string_view file, int line);
  ~Place() { now_ = before_; }
  Place(const Place&) = delete;
  static std::string Complete(std::string_view report);
  static bool IsNamedIn(std::string_view report);  // "assets/art/colors.json:12: ..."

 private:
  static inline std::string now_;
  std::string before_ = now_;
};

// The file of an asset by its name, as "tables/Table_Shop". Tables may stand elsewhere while a pack is made of them.
std::string PathOf(std::string_view name);
std::string& TableFolder();

// Visits every value of a file, outer ones first.
void EachNode(const std::string& path, const std::function<void(const DataNode&)>& visit);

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
