// All settings that a user may write into settings.json: name, default, and meaning. Names that aren't in this list are
// never read.
//
//   if (Settings::Get().Value(GameSettings::testMode)) ...
//
// Addresses begin with https, except those of this computer. If one is empty, nothing is sent there. Keys have 32
// letters.
#pragma once

#include "engine/files/settings.h"

#define GAME_SETTINGS(X)                                                                                            \
  /* ---- servers ---- */                                                                                           \
  X(testMode, false, "true: all of them are on this computer, as build/server starts them")                         \
  X(address, "", "the game's own server: start check, accounts, mails")                                             \
  X(addressData, "", "the server of saves")                                                                         \
  X(serverAddress, "", "the server of the rift's board and of players' profiles")                                   \
  X(serverAddressRank, "", "the server of the tower's board")                                                       \
  X(warehouseAddress, "", "the server of rows about how the game is played")                                        \
  X(encryptKey, "", "hides accounts on their way, the same in all games of a server; nobody signs in without it")   \
  X(saveServerKey, "", "closes saves on their server, the same in all its games; nobody signs in without it")       \
  X(warehouseKey, "", "whoever sends rows must know it")                                                            \
  X(gamesServiceAccount, "", "this computer's account, a password: another one with the same line finds its diner") \
  /* ---- copies and packs ---- */                                                                                  \
  X(copyKey, "", "closes the copy of the save in a file where there is no saveServerKey; made with the first copy") \
  X(bundleInfoURL, "", "where newer design data is found: a web server or a folder")                                \
  X(downloadURL, "", "where its packs are, if they are elsewhere")                                                  \
  /* ---- people ---- */                                                                                            \
  X(supportMail, "help@hearth-and-horde.example", "who helps players")                                              \
  X(privacyPage, "https://hearth-and-horde.example/privacy", "what is kept of players")                             \
  X(termsPage, "https://hearth-and-horde.example/terms", "the terms of service")                                    \
  X(developmentBuild, false, "true: whoever plays makes the game, so his play counts nowhere, and no advert is awaited")

namespace GameSettings {
#define SETTING(name, otherwise, meaning) inline constexpr Setting name{#name, otherwise, meaning};
GAME_SETTINGS(SETTING)
#undef SETTING

// Reads the user's file. Warns of unknown names, names that occur twice, and missing keys that the configured servers
// need.
void Open();
bool HasKey(const Setting<const char*>& key);
}  // namespace GameSettings
