#include "foundation/runtime/game_settings.h"

#include "engine/base/log.h"
#include "engine/files/folders.h"

namespace GameSettings {
void OpenSettingsFile() {
#define NAME(name, defaultValue, meaning) #name,
  static constexpr std::string_view names[] = {GAME_SETTINGS(NAME)};
#undef NAME
  Settings& settings = Settings::Get();
  settings.Open(GetDataPath("settings.json"));
  settings.ReportUnknownAndRepeatedNames(names);
  const bool needsKeys =
      settings.Value(testMode) || !settings.Value(address).empty() || !settings.Value(addressData).empty();
  if (!needsKeys) return;
  for (const auto* keySetting : {&encryptKey, &saveServerKey})
    if (!HasValidKeyLength(*keySetting))
      LogWarning("The setting \"{}\" must have 32 characters. It is {}", keySetting->name, keySetting->description);
}

bool HasValidKeyLength(const Setting<const char*>& keySetting) {
  return Settings::Get().Value(keySetting).size() == 32;
}
}  // namespace GameSettings
