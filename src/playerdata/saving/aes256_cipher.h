// Encrypts texts for saves and servers with AES-256-CBC and an initialisation vector of zeros. The result is Base64.
// The key is a text of 32 bytes. Existing files and servers use this format, so it can't be changed.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace AES256Cipher {
// The result is empty if the key doesn't have 32 bytes. AES_decrypt also returns nothing if the text wasn't encrypted
// with this key.
std::optional<std::string> AES_encrypt(std::string_view input, std::string_view key);
std::optional<std::string> AES_decrypt(std::string_view input, std::string_view key);
}  // namespace AES256Cipher
