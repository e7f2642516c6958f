// Checks and creates the names of players and of their decks.
#pragma once

#include <string>
#include <string_view>

constexpr int maxPlayerNameLength = 8;  // characters

// Removes all forbidden characters. Names may only contain Latin letters, digits of any script, and Hangul syllables.
std::string RemoveForbiddenNameCharacters(std::string_view text);
// Whether the name isn't empty, isn't too long, and contains no forbidden characters.
bool IsValidPlayerName(std::string_view text);
// Like RemoveForbiddenNameCharacters, but for a name that the player is still typing. Also keeps single Hangul letters,
// because the device combines them to syllables during typing.
std::string CleanTypedPlayerName(std::string_view text);

namespace Function {
// Returns "Chef" and eight random digits.
std::string GetRandomUserName();
// Returns "Chef" and eight digits, which depend on `userID`. So a player always gets the same name.
std::string GetUserNameOf(std::string_view userID);
}  // namespace Function
