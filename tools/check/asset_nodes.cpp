/*
 * Turns asset names into paths and walks the values of the loaded files. Both walks load through
 * GetAssetPath, so the folder that TableFolder holds at that moment decides which tables they see.
 * ForEachNodeWithUsed starts a further walk for each `use` key that it meets. NameIndex stands
 * apart: Add fills it, and ReportMissing searches its sorted names.
 */
#include "tools/check/asset_nodes.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/files/assets.h"

std::string& TableFolder() {
  static std::string folder = AssetPath("tables");
  return folder;
}

// The slash stays with the name: "tables/Table_Shop" becomes the folder, then "/Table_Shop", then
// ".json".
std::string GetAssetPath(std::string_view name) {
  constexpr std::string_view tables = "tables";
  return (name.starts_with("tables/") ? TableFolder() + std::string(name.substr(tables.size())) : AssetPath(name)) +
         ".json";
}

void ForEachNode(std::string_view name, const std::function<void(const DataNode&)>& visit) {
  const std::function<void(const DataNode&)> walk = [&](const DataNode& node) {
    visit(node);
    for (const DataNode& child : node) walk(child);
  };
  if (const auto file = DataFile::Load(GetAssetPath(name)); file && file->Root()) walk(*file->Root());
}

void ForEachNodeWithUsed(std::string_view name, const std::function<void(const DataNode&)>& visit) {
  ForEachNode(name, [&](const DataNode& node) {
    visit(node);
    if (node.key == "use") ForEachNodeWithUsed(node.text, visit);
  });
}

std::string ToLower(std::string_view name) {
  std::string lower(name);
  // std::tolower is undefined for negative values, which a plain char can have.
  std::ranges::transform(lower, lower.begin(), [](unsigned char c) { return char(std::tolower(c)); });
  return lower;
}

std::string_view GetText(const DataNode& row, std::string_view key) {
  const DataNode* value = row.Find(key);
  return value ? value->text : "";
}

namespace {
size_t GetCommonPrefixLength(std::string_view a, std::string_view b) {
  return size_t(std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin());
}
}  // namespace

bool NameIndex::Add(std::string name, std::string_view file, int line) {
  return locations_.try_emplace(std::move(name), file, line).second;
}

void NameIndex::ReportMissing(std::string_view name, std::string_view message) const {
  // In sorted order, the longest common beginning is at one of the two neighbours. With
  // "Hero_Fire" and "Hero_Ice", a missing "Hero_Fist" lands on "Hero_Ice" (5 letters in common),
  // so the search steps back to "Hero_Fire" (7).
  auto nearest = locations_.lower_bound(name);
  if (locations_.empty()) return LogError("{}", message);
  if (nearest == locations_.end() ||
      (nearest != locations_.begin() &&
       GetCommonPrefixLength(std::prev(nearest)->first, name) >= GetCommonPrefixLength(nearest->first, name)))
    --nearest;
  const auto& [file, line] = nearest->second;
  LogError("{}:{}: {}{}", file, line, message, nearest->first == name ? "" : ". The most similar name is here");
}
