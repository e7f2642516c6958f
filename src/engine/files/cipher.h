// Ciphers, hashes and keys. Texts stand for bytes here, whatever they hold.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// AES-256 in CBC mode with PKCS7 padding. The key has 32 bytes, the initialisation vector 16; nothing comes back for
// other lengths, nor where the bytes can't be deciphered. A wrong key gives garbage in 1 of 300 cases, so what matters
// needs a checksum of its own.
std::optional<std::string> EncryptAes(std::string_view bytes, std::string_view key, std::string_view vector);
std::optional<std::string> DecryptAes(std::string_view bytes, std::string_view key, std::string_view vector);

std::string Sha256(std::string_view bytes);  // 64 lowercase hexadecimal digits

// Unguessable bytes from the system, for keys. The game's own chance comes from random.h.
std::string RandomBytes(size_t count);
