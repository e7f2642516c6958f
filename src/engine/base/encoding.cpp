#include "engine/base/encoding.h"

#include <zlib.h>

#include <algorithm>
#include <array>

namespace {
constexpr std::string_view base64Alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr std::array<int8_t, 256> base64Values = [] {
  std::array<int8_t, 256> table{};
  table.fill(-1);
  for (size_t i = 0; i < base64Alphabet.size(); ++i) table[uint8_t(base64Alphabet[i])] = int8_t(i);
  return table;
}();

Bytef* ToZlibBytes(const char* text) { return reinterpret_cast<Bytef*>(const_cast<char*>(text)); }
constexpr int gzipWindowBits = 15 + 16;  // window bits for zlib: the largest window, with gzip's header and trailer
}  // namespace

std::string ToBase64(std::string_view bytes) {
  std::string text((bytes.size() + 2) / 3 * 4, '=');
  for (size_t at = 0, to = 0; at < bytes.size(); at += 3, to += 4) {
    const size_t count = std::min<size_t>(3, bytes.size() - at);
    uint32_t bits = 0;
    for (size_t i = 0; i < count; ++i) bits |= uint8_t(bytes[at + i]) << (16 - 8 * i);
    for (size_t i = 0; i <= count; ++i) text[to + i] = base64Alphabet[bits >> (18 - 6 * i) & 63];
  }
  return text;
}

std::optional<std::string> FromBase64(std::string_view text) {
  if (text.size() % 4 != 0) return {};
  if (text.empty()) return std::string();
  const size_t padding = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
  std::string bytes(text.size() / 4 * 3, 0);
  uint32_t bits = 0;
  for (size_t at = 0, to = 0; at < text.size(); ++at) {
    const int value = at < text.size() - padding ? base64Values[uint8_t(text[at])] : 0;
    if (value < 0) return {};
    bits = bits << 6 | uint32_t(value);
    if (at % 4 != 3) continue;
    for (const int shift : {16, 8, 0}) bytes[to++] = char(bits >> shift);
  }
  // The unused bits before the padding must be 0, so that each text has only one encoded form.
  if (bits & ((1u << 8 * padding) - 1)) return {};
  bytes.resize(bytes.size() - padding);
  return bytes;
}

std::string Gzip(std::string_view bytes) {
  z_stream stream{};
  deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, gzipWindowBits, 8, Z_DEFAULT_STRATEGY);
  std::string packed(deflateBound(&stream, bytes.size()), 0);
  stream.next_in = ToZlibBytes(bytes.data());
  stream.avail_in = uInt(bytes.size());
  stream.next_out = ToZlibBytes(packed.data());
  stream.avail_out = uInt(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

std::optional<std::string> Ungzip(std::string_view bytes, size_t maxBytes) {
  z_stream stream{};
  inflateInit2(&stream, gzipWindowBits);
  stream.next_in = ToZlibBytes(bytes.data());
  stream.avail_in = uInt(bytes.size());
  std::string text;
  int result = Z_OK;
  while (result == Z_OK && text.size() <= maxBytes) {
    const size_t at = text.size();
    text.resize(at + std::clamp<size_t>(bytes.size() * 4, 4096, 1 << 20));
    stream.next_out = ToZlibBytes(text.data() + at);
    stream.avail_out = uInt(text.size() - at);
    result = inflate(&stream, Z_NO_FLUSH);
    text.resize(text.size() - stream.avail_out);
  }
  inflateEnd(&stream);
  if (result != Z_STREAM_END || stream.avail_in > 0 || text.size() > maxBytes) return {};
  return text;
}

char32_t NextCodePoint(std::string_view text, size_t& at) {
  const auto byte = [&](size_t i) { return i < text.size() ? uint8_t(text[i]) : 0; };
  const uint8_t first = byte(at++);
  if (first < 0x80) return first;
  const int followingBytes = first >= 0xf0 && first < 0xf5 ? 3 : first >= 0xe0 ? 2 : first >= 0xc2 ? 1 : 0;
  if (followingBytes == 0 || first >= 0xf5) return invalidCodePoint;
  char32_t codePoint = first & (0x3f >> followingBytes);
  for (int i = 0; i < followingBytes; ++i) {
    if ((byte(at + size_t(i)) & 0xc0) != 0x80) return invalidCodePoint;
    codePoint = codePoint << 6 | (byte(at + size_t(i)) & 0x3f);
  }
  at += size_t(followingBytes);
  const bool isValid = codePoint >= (followingBytes == 3   ? 0x10000u
                                     : followingBytes == 2 ? 0x800u
                                                           : 0x80u) &&
                       codePoint < 0x110000 && (codePoint < 0xd800 || codePoint > 0xdfff);
  return isValid ? codePoint : invalidCodePoint;
}

uint16_t Crc16(std::string_view bytes) {
  static constexpr std::array<uint16_t, 256> table = [] {
    std::array<uint16_t, 256> table{};
    for (int i = 0; i < 256; ++i) {
      uint16_t value = uint16_t(i);
      for (int round = 0; round < 8; ++round) value = uint16_t(value >> 1 ^ (value & 1 ? 0xA001 : 0));
      table[i] = value;
    }
    return table;
  }();
  uint16_t crc = 0xFFFF;
  for (const char byte : bytes) crc = uint16_t(table[(crc ^ uint8_t(byte)) & 0xFF] ^ crc >> 8);
  return crc;
}

uint32_t Crc32(std::string_view bytes) { return uint32_t(crc32_z(0, ToZlibBytes(bytes.data()), bytes.size())); }
