// Encrypts texts for saves and servers with AES-256-CBC. The result is a Base64 text.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace AES256Cipher {
// Both functions return std::nullopt if the key doesn't have 32 bytes. AES_decrypt also returns std::nullopt if the
// text wasn't encrypted with this key.
std::optional<std::string> AES_encrypt(std::string_view input, std::string_view key);
std::optional<std::string> AES_decrypt(std::string_view input, std::string_view key);
}  // namespace AES256Cipher
