#include "foundation/values/player_names.h"

#include <algorithm>
#include <cstdint>

#include "engine/base/encoding.h"
#include "foundation/values/chance.h"
#include "foundation/values/text_format.h"

namespace {
constexpr char32_t zeros[] = {0x0030, 0x0660, 0x06f0, 0x07c0, 0x0966, 0x09e6, 0x0a66, 0x0ae6, 0x0b66, 0x0be6,
                              0x0c66, 0x0ce6, 0x0d66, 0x0de6, 0x0e50, 0x0ed0, 0x0f20, 0x1040, 0x1090, 0x17e0,
                              0x1810, 0x1946, 0x19d0, 0x1a80, 0x1a90, 0x1b50, 0x1bb0, 0x1c40, 0x1c50, 0xa620,
                              0xa8d0, 0xa900, 0xa9d0, 0xa9f0, 0xaa50, 0xabf0, 0xff10};

bool MayStand(char32_t letter) {
  if ((letter >= 'A' && letter <= 'Z') || (letter >= 'a' && letter <= 'z')) return true;
  if (letter >= 0xac00 && letter <= 0xd7a3) return true;
  return std::ranges::any_of(zeros, [letter](char32_t zero) { return letter >= zero && letter < zero + 10; });
}

std::string Clean(std::string_view text, bool isTyping) {
  std::string clean;
  for (size_t begin = 0, end = 0; begin < text.size(); begin = end) {
    const char32_t letter = NextCodePoint(text, end);
    const bool isPart = letter >= 0x3131 && letter <= 0x318e;
    if (MayStand(letter) || (isTyping && isPart)) clean += text.substr(begin, end - begin);
  }
  return clean;
}
}  // namespace

std::string CleanPlayerName(std::string_view text) { return Clean(text, false); }
std::string CleanTypedPlayerName(std::string_view text) { return Clean(text, true); }

bool IsPlayerName(std::string_view text) {
  const auto letters = std::ranges::count_if(text, [](char c) { return (c & 0xc0) != 0x80; });  // each is one unit
  return !text.empty() && letters <= maxPlayerNameLength && CleanPlayerName(text) == text;
}

namespace {
constexpr int numbers = 100'000'000;
std::string NumberedName(int number) { return FormatText("Chef{0:D8}", number); }
}  // namespace

std::string Function::GetRandomUserName() { return NumberedName(GetRandom().Int(0, numbers - 1)); }
std::string Function::GetUserNameOf(std::string_view userID) { return NumberedName(int(Crc32(userID) % numbers)); }
