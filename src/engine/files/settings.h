// Values that people may edit: server addresses, keys. The file holds names and values, in JSON with comments:
//   {
//     // where the game's servers are
//     "gameServer": "http://localhost:8080/",
//   }
// Errors in it are reported with file and line, but without the value, which may be secret. Everything else in the file
// still counts.
#pragma once

#include <functional>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/base/data.h"

// One setting. The game has a list of them.
template <class T>
struct Setting {
  std::string_view name;
  T defaultValue;  // the value if the file doesn't have it
  std::string_view meaning;
};
template <class T>
Setting(std::string_view, T, std::string_view) -> Setting<T>;

class Settings {
 public:
  static Settings& Get();  // the game's own; empty until the game opens a file

  void Open(const std::string& path);  // a missing file counts as an empty one

  // False if the file has a syntax error. A value that seems to be missing may then be in the part that couldn't be
  // read. So don't replace a key that saves depend on: ask the player to correct the file.
  bool IsWhole() const { return isWhole_; }

  bool Has(std::string_view name) const { return Find(name); }
  template <class T>
  T Value(std::string_view name, T otherwise = {}) const {
    const DataNode* node = Find(name);
    T value{};
    if (node && Read(value, *node, DataStyle::Save)) return value;
    if (node && reportedNames_.emplace(name).second)
      node->ReportError("\"" + std::string(name) + "\" has the wrong kind of value");
    return otherwise;
  }
  template <class T>
  auto Value(const Setting<T>& setting) const {
    return Value<std::conditional_t<std::is_same_v<T, const char*>, std::string, T>>(setting.name,
                                                                                     setting.defaultValue);
  }

  // Adds a value that isn't in the file, such as a key made at the first start. The rest of the file stays as it was
  // written. False, with a report, if it failed.
  bool Add(std::string_view name, std::string_view value);

  // Warns of names that are not in this list, as nothing reads them, and of names that occur twice.
  void ReportStray(std::span<const std::string_view> known) const;

 private:
  const DataNode* Find(std::string_view name) const;
  std::string path_, text_;
  std::unique_ptr<DataFile> file_;
  bool isWhole_ = true;
  mutable std::set<std::string, std::less<>> reportedNames_;  // values that were reported already
};
