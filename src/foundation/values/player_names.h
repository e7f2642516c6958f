// The names of players and of their decks: which characters are allowed, and the default names.
#pragma once

#include <string>
#include <string_view>

constexpr int maxPlayerNameLength = 8;  // in UTF-16 units

// Removes all characters that names may not contain. Allowed are Latin letters, the digits of any script, and Hangul
// syllables.
std::string CleanPlayerName(std::string_view text);
// Whether the name can be used: not empty, not too long, and without forbidden characters.
bool IsValidPlayerName(std::string_view text);
// Like CleanPlayerName, but also keeps single Hangul letters, from which the player's input method still forms
// syllables.
std::string CleanTypedPlayerName(std::string_view text);

namespace Function {
std::string GetRandomUserName();  // "Chef" and eight random digits
// Like GetRandomUserName, but always the same name for the same player.
std::string GetUserNameOf(std::string_view userID);
}  // namespace Function
