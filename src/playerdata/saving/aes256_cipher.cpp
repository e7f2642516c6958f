/*
 * Encrypts first and then converts the bytes to Base64; decryption reverses these steps. Both
 * directions must use the same initVector.
 */
#include "playerdata/saving/aes256_cipher.h"

#include "engine/base/encoding.h"
#include "engine/files/cipher.h"

namespace {
// The length is explicit, because otherwise the text would end at its first zero character.
constexpr std::string_view initVector("\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 16);
}

std::optional<std::string> AES256Cipher::AES_encrypt(std::string_view input, std::string_view key) {
  const std::optional<std::string> bytes = EncryptAes(input, key, initVector);
  return bytes ? std::optional(ToBase64(*bytes)) : std::nullopt;
}

std::optional<std::string> AES256Cipher::AES_decrypt(std::string_view input, std::string_view key) {
  const std::optional<std::string> bytes = FromBase64(input);
  return bytes ? DecryptAes(*bytes, key, initVector) : std::nullopt;
}
