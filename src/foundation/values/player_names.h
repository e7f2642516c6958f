// The names that players give to themselves and their decks.
#pragma once

#include <string>
#include <string_view>

constexpr int maxPlayerNameLength = 8;  // in UTF-16 units

// Removes all letters that names may not have. Allowed are Latin letters, the digits of any script, and Hangul
// syllables.
std::string CleanPlayerName(std::string_view text);
bool IsPlayerName(std::string_view text);  // clean, not too long, and not empty
// The same while the player types. This also allows single parts of syllables, from which the input method makes whole
// ones.
std::string CleanTypedPlayerName(std::string_view text);

namespace Function {
std::string GetRandomUserName();                     // "Chef" and eight digits
std::string GetUserNameOf(std::string_view userID);  // the same, but always the same one for a player
}  // namespace Function
