// Texts that saves and servers keep encrypted: AES-256-CBC with an initialisation vector of zeros, written as Base64.
// The key is a text of 32 bytes. The form is what stored files and servers hold, so it can't change.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace AES256Cipher {
std::optional<std::string> AES_encrypt(std::string_view input,
                                       std::string_view key);  // nothing: the key has no 32 bytes
std::optional<std::string> AES_decrypt(std::string_view input, std::string_view key);
}  // namespace AES256Cipher
