// Encodings: Base64, gzip, UTF-8 letters, and the checksums that files and servers need.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The standard alphabet with "=" at the end and no line breaks. Reading accepts only this form.
std::string ToBase64(std::string_view bytes);
std::optional<std::string> FromBase64(std::string_view text);

// Ungzip returns nothing if the bytes are damaged or incomplete, or if the result is longer than `most` bytes.
std::string Gzip(std::string_view bytes);
std::optional<std::string> Ungzip(std::string_view bytes, size_t most = 64 << 20);

// Decodes the letter of a UTF-8 text that begins at `at`, and moves `at` behind it. All code that reads, writes or
// draws texts uses this function. Invalid bytes give `notALetter`.
constexpr char32_t invalidCodePoint = 0xfffd;
char32_t NextCodePoint(std::string_view text, size_t& at);

uint16_t Crc16(std::string_view bytes);  // CRC-16/MODBUS
uint32_t Crc32(std::string_view bytes);  // as in gzip
