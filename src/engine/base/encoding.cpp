/*
 * Converts byte strings to and from base64 and gzip, decodes UTF-8 one code point at a time and
 * computes 16-bit and 32-bit checksums. The functions keep no state between calls and share only
 * constants. Malformed input gives an empty optional from the base64 and gzip decoders, and
 * invalidCodePoint from the UTF-8 decoder.
 */
#include "engine/base/encoding.h"

#include <zlib.h>

#include <algorithm>
#include <array>

namespace {
constexpr std::string_view base64Alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// Maps a character to its 6-bit value, or to -1 outside the alphabet. '=' is -1 too, so padding
// must be handled before the lookup.
constexpr std::array<int8_t, 256> base64Values = [] {
  std::array<int8_t, 256> table{};
  table.fill(-1);
  for (size_t i = 0; i < base64Alphabet.size(); ++i) table[uint8_t(base64Alphabet[i])] = int8_t(i);
  return table;
}();

// zlib's stream fields take non-const pointers even for input, which it only reads.
Bytef* ToZlibBytes(const char* text) { return reinterpret_cast<Bytef*>(const_cast<char*>(text)); }
constexpr int gzipWindowBits = 15 + 16;  // window bits for zlib: the largest window, with gzip's header and trailer
}  // namespace

// Packs 3 bytes into 24 bits and cuts these into four 6-bit characters. A last group of n bytes
// sets n + 1 characters and keeps the '=' prefilled for the rest: "M" (0x4D) gives the values 19
// and 16, so "TQ==".
std::string ToBase64(std::string_view bytes) {
  std::string text((bytes.size() + 2) / 3 * 4, '=');
  for (size_t byteIndex = 0, textIndex = 0; byteIndex < bytes.size(); byteIndex += 3, textIndex += 4) {
    const size_t byteCount = std::min<size_t>(3, bytes.size() - byteIndex);
    uint32_t bits = 0;
    for (size_t i = 0; i < byteCount; ++i) bits |= uint8_t(bytes[byteIndex + i]) << (16 - 8 * i);
    for (size_t i = 0; i <= byteCount; ++i) text[textIndex + i] = base64Alphabet[bits >> (18 - 6 * i) & 63];
  }
  return text;
}

std::optional<std::string> FromBase64(std::string_view text) {
  if (text.size() % 4 != 0) return {};
  if (text.empty()) return std::string();
  const size_t paddingLength = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
  std::string bytes(text.size() / 4 * 3, 0);
  uint32_t bits = 0;
  for (size_t textIndex = 0, byteIndex = 0; textIndex < text.size(); ++textIndex) {
    const bool isPadding = textIndex >= text.size() - paddingLength;
    // Padding counts as zero bits. A '=' anywhere else looks up -1 and is rejected.
    const int value = isPadding ? 0 : base64Values[uint8_t(text[textIndex])];
    if (value < 0) return {};
    bits = bits << 6 | uint32_t(value);
    const bool isGroupOfFourComplete = textIndex % 4 == 3;
    if (!isGroupOfFourComplete) continue;
    // Older groups may remain in the upper bits; the cast to char keeps just the 8 bits wanted.
    for (const int shift : {16, 8, 0}) bytes[byteIndex++] = char(bits >> shift);
  }
  // The unused bits of the last character must be 0.
  const uint32_t unusedBits = bits & ((1u << 8 * paddingLength) - 1);
  // Without this check, several texts would decode to the same bytes: "TR==" would give "M" just
  // like "TQ==".
  if (unusedBits != 0) return {};
  bytes.resize(bytes.size() - paddingLength);
  return bytes;
}

std::string Gzip(std::string_view bytes) {
  z_stream stream{};
  deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, gzipWindowBits, 8, Z_DEFAULT_STRATEGY);
  // deflateBound covers the worst case, so the single deflate call with Z_FINISH can complete.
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

// Unpacks in steps so that the output size needn't be known. The limit is checked after each step,
// so the buffer can exceed it by one step at most.
std::optional<std::string> Ungzip(std::string_view packed, size_t maxUnpackedSize) {
  z_stream stream{};
  inflateInit2(&stream, gzipWindowBits);
  stream.next_in = ToZlibBytes(packed.data());
  stream.avail_in = uInt(packed.size());
  constexpr size_t minAddedSize = 4096, maxAddedSize = 1 << 20;
  std::string unpacked;
  int status = Z_OK;
  // Must be <=: output of exactly the maximum size may need one more round before inflate reports
  // Z_STREAM_END.
  while (status == Z_OK && unpacked.size() <= maxUnpackedSize) {
    const size_t previousSize = unpacked.size();
    // For example, 10,000 packed bytes add 40,000 bytes per round.
    const size_t addedSize = std::clamp<size_t>(packed.size() * 4, minAddedSize, maxAddedSize);
    unpacked.resize(previousSize + addedSize);
    stream.next_out = ToZlibBytes(unpacked.data() + previousSize);
    stream.avail_out = uInt(unpacked.size() - previousSize);
    status = inflate(&stream, Z_NO_FLUSH);
    unpacked.resize(unpacked.size() - stream.avail_out);
  }
  inflateEnd(&stream);
  // Truncated input never reaches Z_STREAM_END, and bytes left after the end of the stream are
  // refused as well.
  if (status != Z_STREAM_END || stream.avail_in > 0 || unpacked.size() > maxUnpackedSize) return {};
  return unpacked;
}

// Moves `position` forward by at least one byte per call, so a loop over the text ends even if the
// text is invalid. At the end of the text it returns 0, the same as for a zero byte.
char32_t NextCodePoint(std::string_view text, size_t& position) {
  const auto byteAt = [&](size_t index) { return index < text.size() ? uint8_t(text[index]) : 0; };
  const uint8_t firstByte = byteAt(position++);
  const bool isAscii = firstByte < 0x80;
  if (isAscii) return firstByte;
  const int followingByteCount = firstByte >= 0xf0 && firstByte < 0xf5 ? 3
                                 : firstByte >= 0xe0                   ? 2
                                 : firstByte >= 0xc2                   ? 1
                                                                       : 0;
  if (followingByteCount == 0 || firstByte >= 0xf5) return invalidCodePoint;
  // Keeps the payload bits of the first byte. For E2 82 AC the mask is 0x0F, and the result grows
  // from 2 to 0x82 to 0x20AC.
  char32_t codePoint = firstByte & (0x3f >> followingByteCount);
  for (int i = 0; i < followingByteCount; ++i) {
    const uint8_t followingByte = byteAt(position + size_t(i));
    const bool isFollowingByte = (followingByte & 0xc0) == 0x80;
    // `position` is still just after the first byte here, so the next call starts at the byte that
    // didn't fit. A sequence cut off by the end of the text also lands here.
    if (!isFollowingByte) return invalidCodePoint;
    codePoint = codePoint << 6 | (followingByte & 0x3f);
  }
  position += size_t(followingByteCount);
  // Rejects values written with more bytes than they need, such as E0 80 80 for 0.
  const char32_t minCodePoint = followingByteCount == 3 ? 0x10000 : followingByteCount == 2 ? 0x800 : 0x80;
  const bool isSurrogate = codePoint >= 0xd800 && codePoint <= 0xdfff;
  const bool isValid = codePoint >= minCodePoint && codePoint < 0x110000 && !isSurrogate;
  return isValid ? codePoint : invalidCodePoint;
}

uint16_t Crc16(std::string_view bytes) {
  static constexpr uint16_t reversedPolynomial = 0xA001;
  // Each entry is the result of shifting one byte through the CRC bit by bit, so the loop below
  // needs one lookup per byte.
  static constexpr std::array<uint16_t, 256> crcByByte = [] {
    std::array<uint16_t, 256> crcs{};
    for (int i = 0; i < 256; ++i) {
      uint16_t crcOfByte = uint16_t(i);
      for (int bit = 0; bit < 8; ++bit) crcOfByte = uint16_t(crcOfByte >> 1 ^ (crcOfByte & 1 ? reversedPolynomial : 0));
      crcs[i] = crcOfByte;
    }
    return crcs;
  }();
  // This start value is also the result for empty input, as there is no final inversion.
  uint16_t crc = 0xFFFF;
  for (const char byte : bytes) crc = uint16_t(crcByByte[(crc ^ uint8_t(byte)) & 0xFF] ^ crc >> 8);
  return crc;
}

// crc32_z takes the length as size_t, so it isn't narrowed to uInt.
uint32_t Crc32(std::string_view bytes) { return uint32_t(crc32_z(0, ToZlibBytes(bytes.data()), bytes.size())); }
