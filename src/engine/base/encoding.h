// Base64, gzip, UTF-8, and the checksums that files and servers use.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Base64 with the standard alphabet, "=" at the end and no line breaks. FromBase64 returns nothing for any other form.
std::string ToBase64(std::string_view bytes);
std::optional<std::string> FromBase64(std::string_view text);

// Ungzip returns nothing if the bytes are damaged or incomplete, or if the result is longer than `maxBytes`.
std::string Gzip(std::string_view bytes);
std::optional<std::string> Ungzip(std::string_view bytes, size_t maxBytes = 64 << 20);

// Returns the Unicode character that begins at `at` in a UTF-8 text, and moves `at` behind it. Returns invalidCodePoint
// for invalid bytes. All code that reads, writes or draws texts uses this function.
constexpr char32_t invalidCodePoint = 0xfffd;
char32_t NextCodePoint(std::string_view text, size_t& at);

uint16_t Crc16(std::string_view bytes);  // CRC-16/MODBUS
uint32_t Crc32(std::string_view bytes);  // CRC-32, as in gzip
