/*
 * Filters names one code point at a time and builds default names from a number. Two predicates
 * decide which characters may stay, and one shared loop copies those that pass. The validity check
 * runs the same filter and compares the result with the input, so filter and check can't disagree.
 */
#include "foundation/values/player_names.h"

#include <algorithm>
#include <cstdint>

#include "engine/base/encoding.h"
#include "foundation/values/game_random.h"
#include "foundation/values/text_format.h"

namespace {
// The code points of the digit 0 in all scripts. In each script, the digits 1 to 9 follow directly.
constexpr char32_t zeroDigitsOfAllScripts[] = {
    0x0030, 0x0660, 0x06f0, 0x07c0, 0x0966, 0x09e6, 0x0a66, 0x0ae6, 0x0b66, 0x0be6, 0x0c66, 0x0ce6, 0x0d66,
    0x0de6, 0x0e50, 0x0ed0, 0x0f20, 0x1040, 0x1090, 0x17e0, 0x1810, 0x1946, 0x19d0, 0x1a80, 0x1a90, 0x1b50,
    0x1bb0, 0x1c40, 0x1c50, 0xa620, 0xa8d0, 0xa900, 0xa9d0, 0xa9f0, 0xaa50, 0xabf0, 0xff10};

bool IsAllowedInPlayerName(char32_t codePoint) {
  const bool isLatinLetter = (codePoint >= 'A' && codePoint <= 'Z') || (codePoint >= 'a' && codePoint <= 'z');
  const auto isDigitOfScript = [codePoint](char32_t zeroDigit) {
    return codePoint >= zeroDigit && codePoint < zeroDigit + 10;
  };
  return isLatinLetter || IsHangulSyllable(codePoint) || std::ranges::any_of(zeroDigitsOfAllScripts, isDigitOfScript);
}

// Accepts more than a finished name may contain. A lone U+3131 survives CleanTypedPlayerName but
// fails IsValidPlayerName, so a typed name still needs that check.
bool IsAllowedWhileTyping(char32_t codePoint) {
  const bool isHangulLetter = codePoint >= 0x3131 && codePoint <= 0x318e;
  return isHangulLetter || IsAllowedInPlayerName(codePoint);
}

std::string RemoveForbiddenCharacters(std::string_view text, bool (*isAllowed)(char32_t codePoint)) {
  std::string allowedText;
  for (size_t begin = 0, end = 0; begin < text.size(); begin = end) {
    const char32_t codePoint = NextCodePoint(text, end);  // moves `end` behind this character
    // Copies the original bytes instead of encoding the code point again. IsValidPlayerName relies
    // on this: a text without forbidden characters must come back unchanged.
    if (isAllowed(codePoint)) allowedText += text.substr(begin, end - begin);
  }
  return allowedText;
}
}  // namespace

std::string RemoveForbiddenNameCharacters(std::string_view text) {
  return RemoveForbiddenCharacters(text, IsAllowedInPlayerName);
}
std::string CleanTypedPlayerName(std::string_view text) {
  return RemoveForbiddenCharacters(text, IsAllowedWhileTyping);
}

bool IsValidPlayerName(std::string_view text) {
  // Counts the first byte of each character. In UTF-8, all other bytes begin with the bits 10.
  const auto length = std::ranges::count_if(text, [](char c) { return (c & 0xc0) != 0x80; });
  // The limit counts characters, not bytes: eight Hangul syllables take 24 bytes and still fit.
  return !text.empty() && length <= maxPlayerNameLength && RemoveForbiddenNameCharacters(text) == text;
}

namespace {
// Numbers stay below this count, so they have at most eight digits and D8 pads them to exactly
// eight: 12345 becomes "Chef00012345".
constexpr int maxNameCount = 100'000'000;
std::string MakeDefaultName(int number) { return FormatText("Chef{0:D8}", number); }
}  // namespace

std::string Function::GetRandomUserName() { return MakeDefaultName(GetRandom().Int(0, maxNameCount - 1)); }
std::string Function::GetUserNameOf(std::string_view userID) {
  // The remainder fits in an int. Different IDs can share a remainder, so this name doesn't
  // identify a player.
  return MakeDefaultName(int(Crc32(userID) % maxNameCount));
}
