#include "tools/check/places.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/base/log.h"
#include "engine/files/assets.h"

Place::Place(std::string_view file, int line) { now_ = fmt::format("{}:{}", file, line); }

namespace {
size_t SameBeginning(std::string_view a, std::string_view b) {
  return size_t(std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin());
}
}  // namespace

bool Place::IsNamedIn(std::string_view report) {
  const size_t colon = report.find(':');
  if (colon == std::string_view::npos || report.substr(0, colon).find(' ') != std::string_view::npos) return false;
  const size_t end = report.find_first_not_of("0123456789", colon + 1);
  return end != std::string_view::npos && end > colon + 1 && report[end] == ':';
}

std::string Place::Complete(std::string_view report) {
  if (report.starts_with("Table Error!!!!!!"))  // the game's word for a row that it leaves out
    return fmt::format("{}: a row is there twice, or lacks another one: {}", now_,
                       report.substr(report.rfind(" : ") + 3));
  if (report.starts_with("Localize Table Error"))  // and for a text that it couldn't fill in
    return fmt::format("{}: marks such as <b> and {{0}} need both ends, no blanks, and each number once:{}", now_,
                       report.substr(report.find(" : ") + 2));
  return now_.empty() || IsNamedIn(report) ? std::string(report) : fmt::format("{}: {}", now_, report);
}

std::string& TableFolder() {
  static std::string folder = AssetPath("tables");
  return folder;
}

std::string PathOf(std::string_view name) {
  constexpr std::string_view tables = "tables";
  return (name.starts_with("tables/") ? TableFolder() + std::string(name.substr(tables.size())) : AssetPath(name)) +
         ".json";
}

void EachNode(const std::string& path, const std::function<void(const DataNode&)>& visit) {
  const std::function<void(const DataNode&)> walk = [&](const DataNode& node) {
    visit(node);
    for (const DataNode& inner : node) walk(inner);
  };
  if (const auto file = DataFile::Load(path); file && file->Root()) walk(*file->Root());
}

bool Entries::Add(std::string name, std::string_view file, int line) {
  return places_.try_emplace(std::move(name), file, line).second;
}

void Entries::Miss(std::string_view name, std::string_view message) const {
  auto nearest = places_.lower_bound(name);
  if (nearest == places_.end() || (nearest != places_.begin() && SameBeginning(std::prev(nearest)->first, name) >=
                                                                     SameBeginning(nearest->first, name)))
    if (nearest != places_.begin()) --nearest;
  if (nearest == places_.end()) return LogError("{}", message);
  LogError("{}:{}: {}", nearest->second.first, nearest->second.second, message);
}
