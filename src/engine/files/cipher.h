// Encryption, hashes and secure random bytes. The parameters and results may contain any bytes, not only text.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// AES-256 in CBC mode with PKCS7 padding. `key` has 32 bytes, `initVector` has 16 bytes. With a wrong key, DecryptAes
// returns nothing or random bytes.
std::optional<std::string> EncryptAes(std::string_view bytes, std::string_view key, std::string_view initVector);
std::optional<std::string> DecryptAes(std::string_view bytes, std::string_view key, std::string_view initVector);

std::string GetSha256Hex(std::string_view bytes);  // as 64 lowercase hexadecimal digits

// Returns secure random bytes for encryption keys. For random numbers in the game, use random.h.
std::string GenerateRandomBytes(size_t count);
