// Functions for Base64, gzip, UTF-8 and checksums.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Base64 with "=" at the end and without line breaks. FromBase64 returns nothing if the text is invalid.
std::string ToBase64(std::string_view bytes);
std::optional<std::string> FromBase64(std::string_view text);

std::string Gzip(std::string_view bytes);
// Unpacks gzip data. Returns nothing if the data is damaged or incomplete, or if the result is longer than `maxBytes`.
std::optional<std::string> Ungzip(std::string_view bytes, size_t maxBytes = 64 << 20);

// Returns the Unicode character at position `at` of a UTF-8 text, and moves `at` to the next character. Returns
// invalidCodePoint for invalid bytes.
constexpr char32_t invalidCodePoint = 0xfffd;
char32_t NextCodePoint(std::string_view text, size_t& at);
constexpr bool IsHangulSyllable(char32_t codePoint) { return codePoint >= 0xac00 && codePoint <= 0xd7a3; }

uint16_t Crc16(std::string_view bytes);  // CRC-16/MODBUS
uint32_t Crc32(std::string_view bytes);  // CRC-32, as in gzip
