/*
 * Opens the user's settings and warns about unknown names and wrong key lengths. The list of known
 * names comes from the GAME_SETTINGS macro, so a setting added there is recognised here without
 * further changes.
 */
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
  // Without test mode or one of these two addresses, the keys aren't checked, so their empty
  // defaults cause no warnings.
  const bool needsEncryptionKeys =
      settings.Value(testMode) || !settings.Value(address).empty() || !settings.Value(addressData).empty();
  if (!needsEncryptionKeys) return;
  for (const auto* encryptionKeySetting : {&encryptKey, &saveServerKey})
    if (!HasValidKeyLength(*encryptionKeySetting))
      LogWarning("The setting \"{}\" must have 32 characters. It is {}", encryptionKeySetting->name,
                 encryptionKeySetting->description);
}

bool HasValidKeyLength(const Setting<const char*>& encryptionKeySetting) {
  return Settings::Get().Value(encryptionKeySetting).size() == 32;
}
}  // namespace GameSettings
