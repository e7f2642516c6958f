// Bytes in other forms: Base64, gzip, letters, and the checksums that files and servers ask for.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The standard alphabet with "=" at the end and no line breaks. Reading takes exactly what writing gives.
std::string ToBase64(std::string_view bytes);
std::optional<std::string> FromBase64(std::string_view text);

// Unpacking gives nothing for damaged or cut bytes, and for more than `most` bytes.
std::string Gzip(std::string_view bytes);
std::optional<std::string> Ungzip(std::string_view bytes, size_t most = 64 << 20);

// The letter that begins at a place of a UTF-8 text, which moves behind it. Whatever writes, reads or draws texts asks
// here what is one; bytes that are none give this sign.
constexpr char32_t notALetter = 0xfffd;
char32_t NextLetter(std::string_view text, size_t& at);

uint16_t Crc16(std::string_view bytes);  // CRC-16/MODBUS
uint32_t Crc32(std::string_view bytes);  // as in gzip
