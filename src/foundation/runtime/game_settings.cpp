#include "foundation/runtime/game_settings.h"

#include "engine/base/log.h"
#include "engine/files/folders.h"

namespace GameSettings {
void Open() {
#define NAME(name, defaultValue, meaning) #name,
  static constexpr std::string_view names[] = {GAME_SETTINGS(NAME)};
#undef NAME
  Settings& settings = Settings::Get();
  settings.Open(GetDataPath("settings.json"));
  settings.ReportUnknownNames(names);
  const bool needsKeys =
      settings.Value(testMode) || !settings.Value(address).empty() || !settings.Value(addressData).empty();
  if (!needsKeys) return;
  for (const auto* key : {&encryptKey, &saveServerKey})
    if (!HasValidKey(*key))
      LogWarning("The setting \"{}\" must have 32 characters. It is {}", key->name, key->description);
}

bool HasValidKey(const Setting<const char*>& key) { return Settings::Get().Value(key).size() == 32; }
}  // namespace GameSettings
