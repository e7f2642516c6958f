// All settings that a user may write into settings.json: name, default value, and meaning. If settings.json contains
// other names, the game ignores them.
//
//   if (Settings::Get().Value(GameSettings::testMode)) ...
//
// The address of a server must begin with https, unless the server runs on this computer. If the address of a server is
// empty, the game sends nothing to this server. Keys have 32 characters.
#pragma once

#include "engine/files/settings.h"

#define GAME_SETTINGS(X)                                                                                            \
  /* ---- servers ---- */                                                                                           \
  X(testMode, false, "true: the game uses the servers that build/server starts on this computer")                   \
  X(address, "", "the game server: start check, accounts, mails")                                                   \
  X(addressData, "", "the server of saves")                                                                         \
  X(serverAddress, "", "the server of the rift's leaderboard and of players' profiles")                             \
  X(serverAddressRank, "", "the server of the tower's leaderboard")                                                 \
  X(warehouseAddress, "", "the server that collects analytics events")                                              \
  X(encryptKey, "", "the key that encrypts account ids in requests, the same for all games of a server")            \
  X(saveServerKey, "", "the key that encrypts saves on their server, the same for all games of a server")           \
  X(warehouseKey, "", "the password for sending analytics events")                                                  \
  X(gamesServiceAccount, "", "this computer's account, secret like a password: all computers with it share a save") \
  /* ---- backups and packs ---- */                                                                                 \
  X(copyKey, "", "the key that encrypts backup files if saveServerKey is empty; created with the first backup")     \
  X(bundleInfoURL, "", "a web server or folder with the list of the newest asset packs")                            \
  X(downloadURL, "", "a web server or folder with the packs themselves, if it isn't bundleInfoURL")                 \
  /* ---- contact ---- */                                                                                           \
  X(supportMail, "help@hearth-and-horde.example", "the mail address for players who need help")                     \
  X(privacyPage, "https://hearth-and-horde.example/privacy", "the privacy policy")                                  \
  X(termsPage, "https://hearth-and-horde.example/terms", "the terms of service")                                    \
  X(developmentBuild, false, "true for developers of the game: it sends no analytics events, and skips adverts")

namespace GameSettings {
#define SETTING(name, defaultValue, meaning) inline constexpr Setting name{#name, defaultValue, meaning};
GAME_SETTINGS(SETTING)
#undef SETTING

// Reads the user's settings.json. Logs warnings about unknown settings, repeated settings and missing encryption keys.
void OpenSettingsFile();
bool HasValidKeyLength(const Setting<const char*>& encryptionKeySetting);
}  // namespace GameSettings
