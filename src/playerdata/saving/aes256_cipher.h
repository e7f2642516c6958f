// Texts that saves and servers keep encrypted: AES-256-CBC with an initialisation vector of zeros, written as Base64.
// The key is a text of 32 bytes. The form is what stored files and servers hold, so it can't change.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace AES256Cipher {
// Nothing if the key is of another length, or the text was not made with it.
std::optional<std::string> AES_encrypt(std::string_view input, std::string_view key);
std::optional<std::string> AES_decrypt(std::string_view input, std::string_view key);
}  // namespace AES256Cipher
