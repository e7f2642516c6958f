/*
 * Finds asset files by name, walks through their nodes and remembers where named things stand.
 * EachNode and EachNodeUsed open files through PathOf, which takes the folder of the tables from
 * TableFolder, so a change of that folder affects all later calls.
 */
#include "tools/check/places.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/files/assets.h"

std::string& TableFolder() {
  static std::string folder = AssetPath("tables");
  return folder;
}

std::string PathOf(std::string_view name) {
  constexpr std::string_view tables = "tables";
  // The part cut off excludes the slash: "tables/Table_Shop" becomes the folder, "/Table_Shop" and
  // ".json".
  return (name.starts_with("tables/") ? TableFolder() + std::string(name.substr(tables.size())) : AssetPath(name)) +
         ".json";
}

void EachNode(std::string_view name, const std::function<void(const DataNode&)>& visit) {
  // A std::function, because the lambda has to call itself by name.
  const std::function<void(const DataNode&)> walk = [&](const DataNode& node) {
    visit(node);
    for (const DataNode& inner : node) walk(inner);
  };
  if (const auto file = DataFile::Load(PathOf(name)); file && file->Root()) walk(*file->Root());
}

void EachNodeUsed(std::string_view name, const std::function<void(const DataNode&)>& visit) {
  EachNode(name, [&](const DataNode& node) {
    visit(node);
    // Files must not use each other in a circle, as visited ones aren't remembered.
    if (node.key == "use") EachNodeUsed(node.text, visit);
  });
}

std::string Lower(std::string_view name) {
  std::string lower(name);
  // std::tolower is undefined for negative values, hence unsigned char.
  std::ranges::transform(lower, lower.begin(), [](unsigned char c) { return char(std::tolower(c)); });
  return lower;
}

std::string_view TextOf(const DataNode& row, std::string_view key) {
  const DataNode* value = row.Find(key);
  return value ? value->text : "";
}

namespace {
size_t SameBeginning(std::string_view a, std::string_view b) {
  return size_t(std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin());
}
}  // namespace

bool Entries::Add(std::string name, std::string_view file, int line) {
  return places_.try_emplace(std::move(name), file, line).second;
}

void Entries::Miss(std::string_view name, std::string_view message) const {
  // The best match is a neighbor in sorted order. For "icon/Bird" between "icon/Bear" and
  // "icon/Wolf", "icon/Bear" wins with 6 equal characters against 5.
  auto nearest = places_.lower_bound(name);
  if (places_.empty()) return LogError("{}", message);
  if (nearest == places_.end() || (nearest != places_.begin() && SameBeginning(std::prev(nearest)->first, name) >=
                                                                     SameBeginning(nearest->first, name)))
    --nearest;
  LogError("{}:{}: {}", nearest->second.first, nearest->second.second, message);
}
