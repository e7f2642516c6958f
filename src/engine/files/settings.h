// Reads settings from a file that users may edit, for example the addresses of servers. The file contains names and
// values in JSON with comments:
//   {
//     // where the game's servers are
//     "gameServer": "http://localhost:8080/",
//   }
// Error messages never contain the value of a setting, because the value may be secret.
#pragma once

#include <functional>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/base/data.h"

// Describes a setting. game_settings.h lists all settings of the game.
template <class T>
struct Setting {
  std::string_view name;
  T defaultValue;  // used if the file doesn't contain the setting
  std::string_view description;
};
template <class T>
Setting(std::string_view, T, std::string_view) -> Setting<T>;

class Settings {
 public:
  static Settings& Get();  // the settings of the game; empty until Open is called

  void Open(const std::string& path);  // reads all settings; there are none if the file is missing

  // Whether the file is undamaged. If the file is damaged, don't create new encryption keys: the old keys may still be
  // in the file.
  bool IsValid() const { return isFileValid_; }

  bool Has(std::string_view name) const { return Find(name); }
  template <class T>
  T GetValue(std::string_view name, T defaultValue = {}) const {
    const DataNode* node = Find(name);
    T value{};
    if (node && Read(value, *node, failOnAnyError)) return value;
    if (node && namesWithLoggedError_.emplace(name).second)
      node->ReportError("\"" + std::string(name) + "\" has the wrong kind of value");
    return defaultValue;
  }
  template <class T>
  auto Value(const Setting<T>& setting) const {
    return GetValue<std::conditional_t<std::is_same_v<T, const char*>, std::string, T>>(setting.name,
                                                                                        setting.defaultValue);
  }

  // Adds a new setting to the file, for example an encryption key. Returns false if the setting can't be added.
  bool AddMissingSetting(std::string_view name, std::string_view valueIfNotOnDisk);

  // Logs a warning for each name in the file that isn't in `knownNames`, and for each name that occurs twice.
  void ReportUnknownAndRepeatedNames(std::span<const std::string_view> knownNames) const;

 private:
  // DataSource::Save makes the reading fail at any error. So a damaged settings file isn't repaired, and its content,
  // which may be secret, isn't logged.
  static constexpr DataSource failOnAnyError = DataSource::Save;

  const DataNode* Find(std::string_view name) const;
  std::string path_, loadedText_;
  std::unique_ptr<DataFile> loadedFile_;
  bool isFileValid_ = true;
  mutable std::set<std::string, std::less<>> namesWithLoggedError_;
};
