// Bytes in other forms: Base64, gzip, and the checksums that files and servers ask for.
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

uint16_t Crc16(std::string_view bytes);  // CRC-16/MODBUS
uint32_t Crc32(std::string_view bytes);  // as in gzip
