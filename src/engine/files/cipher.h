// Encryption, hashes and secure random bytes. A std::string contains bytes here, not text.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// AES-256 in CBC mode with PKCS7 padding. The key has 32 bytes, the initialisation vector 16. Returns nothing if their
// lengths are different, or if the bytes can't be decrypted. But about 1 of 300 wrong keys isn't noticed and gives
// random bytes. So important data needs its own checksum.
std::optional<std::string> EncryptAes(std::string_view bytes, std::string_view key, std::string_view vector);
std::optional<std::string> DecryptAes(std::string_view bytes, std::string_view key, std::string_view vector);

std::string Sha256(std::string_view bytes);  // as 64 lowercase hexadecimal digits

// Returns secure random bytes from the operating system, for keys. For random numbers in the game, use random.h.
std::string RandomBytes(size_t count);
