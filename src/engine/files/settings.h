// Values that people may edit: server addresses, keys. The file holds names and values, in JSON with comments:
//   {
//     // where the game's servers are
//     "gameServer": "http://localhost:8080/",
//   }
// What is wrong in it is reported with file and line, but never with the value, which may be secret; the rest counts.
#pragma once

#include <functional>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/base/data.h"

// One of them, as a game lists its own.
template <class T>
struct Setting {
  std::string_view name;
  T otherwise;  // what counts where the file lacks it
  std::string_view meaning;
};
template <class T>
Setting(std::string_view, T, std::string_view) -> Setting<T>;

class Settings {
 public:
  static Settings& Get();  // the game's own; empty until the game opens a file

  void Open(const std::string& path);  // a missing file holds nothing

  // False if the file is broken somewhere. What seems to be missing may then stand in the broken part, so don't replace
  // a key that saves depend on: ask the player to mend the file.
  bool IsWhole() const { return isWhole_; }

  bool Has(std::string_view name) const { return Find(name); }
  template <class T>
  T Value(std::string_view name, T otherwise = {}) const {
    const DataNode* node = Find(name);
    T value{};
    if (node && Read(value, *node, DataStyle::Save)) return value;
    if (node && complained_.emplace(name).second)
      node->Complain("\"" + std::string(name) + "\" has the wrong kind of value");
    return otherwise;
  }
  template <class T>
  auto Value(const Setting<T>& setting) const {
    return Value<std::conditional_t<std::is_same_v<T, const char*>, std::string, T>>(setting.name, setting.otherwise);
  }

  // Writes down a value that the file lacks, such as a key made at the first start. What people wrote stays as it is.
  // False, with a report, if that was not possible.
  bool Add(std::string_view name, std::string_view value);

  // Warns of whatever has none of these names, which nobody reads, and of what stands twice.
  void ReportStray(std::span<const std::string_view> known) const;

 private:
  const DataNode* Find(std::string_view name) const;
  std::string path_, text_;
  std::unique_ptr<DataFile> file_;
  bool isWhole_ = true;
  mutable std::set<std::string, std::less<>> complained_;  // about these values, once
};
