// Ciphers, hashes and keys. A std::string holds bytes here.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// AES-256 in CBC mode with PKCS7 padding. The key has 32 bytes, the initialisation vector 16. The result is empty for
// other lengths, and for bytes that can't be decrypted. About 1 of 300 wrong keys isn't noticed and gives garbage, so
// important data needs its own checksum.
std::optional<std::string> EncryptAes(std::string_view bytes, std::string_view key, std::string_view vector);
std::optional<std::string> DecryptAes(std::string_view bytes, std::string_view key, std::string_view vector);

std::string Sha256(std::string_view bytes);  // 64 lowercase hexadecimal digits

// Secure random bytes from the system, for keys. For random numbers in the game use random.h.
std::string RandomBytes(size_t count);
