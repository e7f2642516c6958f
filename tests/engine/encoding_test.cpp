/*
 * Checks the checksums, Base64, AES, gzip and random bytes of the engine against known values, by
 * converting data there and back, and with damaged input, for which the decoders must return an
 * empty optional.
 */
#include "engine/base/encoding.h"

#include <gtest/gtest.h>

#include "engine/files/cipher.h"

using namespace std::string_literals;

namespace {
// Returns bytes of all values, in a pattern that can be compressed, but not very much.
std::string Bytes(size_t count) {
  std::string bytes;
  // The product is shifted and then cut to its lowest 8 bits: i = 3 gives 9 >> 3 = 1 and i = 7
  // gives 49 >> 3 = 6.
  for (size_t i = 0; i < count; ++i) bytes += char(i * i >> 3);
  return bytes;
}
// Expects an even number of hexadecimal digits. std::stoi throws on others.
std::string FromHex(std::string_view digits) {
  std::string bytes;
  for (size_t i = 0; i < digits.size(); i += 2) bytes += char(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
  return bytes;
}
}  // namespace

TEST(Encoding, ChecksumsMatchKnownValues) {
  EXPECT_EQ(Crc16("123456789"), 19255);
  EXPECT_EQ(Crc16(""), 65535);
  EXPECT_EQ(Crc32("123456789"), 0xCBF43926);
  EXPECT_EQ(GetSha256Hex("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
}

TEST(Encoding, Base64AcceptsOnlyItsStandardForm) {
  // The suffix s keeps the zero byte at the end of the last text.
  for (const auto& [bytes, text] : std::vector<std::pair<std::string, std::string>>{
           {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"\xFB\xFF\0"s, "+/8A"}}) {
    EXPECT_EQ(ToBase64(bytes), text);
    EXPECT_EQ(FromBase64(text), bytes);
  }
  EXPECT_EQ(FromBase64(ToBase64(Bytes(1000))), Bytes(1000));
  // "Zh==" is rejected because its unused last bits aren't zero, unlike those of "Zg==".
  for (const char* text : {"Zg", "Zg=", "Zg==\n", "Z g=", "Zh==", "Zm9=", "====", "Zg==Zg==", "Zm-v", "Z===", "=Zg="})
    EXPECT_FALSE(FromBase64(text)) << text;
}

TEST(Encoding, AesMatchesTheStandardAndRejectsWrongLengths) {
  // The first block of the example in the standard.
  const std::string key = FromHex("603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4");
  const std::string vector = FromHex("000102030405060708090a0b0c0d0e0f");
  const std::string plain = FromHex("6bc1bee22e409f96e93d7e117393172a");
  const std::string cipher = EncryptAes(plain, key, vector).value();
  EXPECT_EQ(cipher.size(), 32u);  // one block of data and one of padding
  EXPECT_EQ(cipher.substr(0, 16), FromHex("f58c4c04d6e5f1ba779eabfb5f7bfbd6"));
  // The sizes lie around the block size of 16, where the padding changes from one byte to a whole
  // block.
  for (const size_t size : {0, 1, 15, 16, 17, 1000})
    EXPECT_EQ(DecryptAes(EncryptAes(Bytes(size), key, vector).value(), key, vector), Bytes(size));

  EXPECT_FALSE(DecryptAes(cipher.substr(0, 31), key, vector));
  EXPECT_FALSE(DecryptAes(cipher.substr(0, 16), key, vector));  // the padding is missing
  EXPECT_FALSE(DecryptAes("", key, vector));
  EXPECT_FALSE(EncryptAes(plain, key.substr(1), vector));
  EXPECT_FALSE(EncryptAes(plain, key, ""));
}

TEST(Encoding, UngzipRestoresTextsAndRejectsDamagedOnes) {
  for (const std::string& text : {""s, "가 \0 z"s, Bytes(300000), std::string(3 << 20, 'a')})
    EXPECT_EQ(Ungzip(Gzip(text)), text);

  const std::string packed = Gzip(Bytes(500));
  EXPECT_TRUE(Ungzip(packed, 500));
  // The limit is the largest accepted size of the unpacked text, so 500 bytes pass and 499 is too
  // small.
  EXPECT_FALSE(Ungzip(packed, 499));
  for (size_t size = 0; size < packed.size(); ++size) EXPECT_FALSE(Ungzip(packed.substr(0, size))) << size;
  EXPECT_FALSE(Ungzip(packed + "x"));
  std::string damaged = packed;
  // Flips a single bit in the middle and leaves the length unchanged.
  damaged[packed.size() / 2] ^= 1;
  EXPECT_FALSE(Ungzip(damaged));
}

TEST(Encoding, RandomBytesAreDifferentEachTime) {
  EXPECT_EQ(GenerateRandomBytes(1000).size(), 1000u);
  // Two equal results of 16 bytes are practically impossible, with a chance of 1 in 2^128.
  EXPECT_NE(GenerateRandomBytes(16), GenerateRandomBytes(16));
}
