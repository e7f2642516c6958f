// Encrypts texts for saves and servers: AES-256-CBC with an initialisation vector of zeros, written as Base64. The key
// is a text of 32 bytes. Files and servers hold texts in this form, so it can't change.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace AES256Cipher {
// The result is empty if the key has another length, or the text was encrypted with another one.
std::optional<std::string> AES_encrypt(std::string_view input, std::string_view key);
std::optional<std::string> AES_decrypt(std::string_view input, std::string_view key);
}  // namespace AES256Cipher
