/*
 * Wraps OpenSSL's AES and SHA-256 functions and the random bytes of the operating system. Both AES
 * directions share one function, because OpenSSL's EVP_Cipher calls differ only in a mode number.
 * Failures of AES give an empty optional, while missing random bytes end the program.
 */
#include "engine/files/cipher.h"

#include <openssl/evp.h>
#include <sys/random.h>

#include <cstdlib>
#include <memory>

#include "engine/base/log.h"

namespace {
const unsigned char* AsUnsignedBytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}
unsigned char* AsUnsignedBytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }

// The numbers are those that EVP_CipherInit_ex expects for its direction parameter.
enum class AesMode : int { Decrypt = 0, Encrypt = 1 };

std::optional<std::string> EncryptOrDecrypt(std::string_view bytes, std::string_view key, std::string_view initVector,
                                            AesMode mode) {
  constexpr size_t keySize = 32, blockSize = 16;
  // OpenSSL reads the key and initVector without knowing their lengths, and counts bytes as int.
  // The limit leaves room for a block of padding.
  if (key.size() != keySize || initVector.size() != blockSize || bytes.size() > INT_MAX - blockSize) return {};
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(),
                                                                               EVP_CIPHER_CTX_free);
  // Padding adds 1 to 16 bytes. For example, 20 bytes are encrypted to 32: EVP_CipherUpdate writes
  // 16, and EVP_CipherFinal_ex writes the other 16. Decrypting them gives 16 + 4 bytes, and the
  // resize below cuts off the rest.
  std::string outputBytes(bytes.size() + blockSize, 0);
  int outputLength = 0, lastBlockLength = 0;
  if (!EVP_CipherInit_ex(cipher.get(), EVP_aes_256_cbc(), nullptr, AsUnsignedBytes(key), AsUnsignedBytes(initVector),
                         int(mode)) ||
      !EVP_CipherUpdate(cipher.get(), AsUnsignedBytes(outputBytes), &outputLength, AsUnsignedBytes(bytes),
                        int(bytes.size())) ||
      !EVP_CipherFinal_ex(cipher.get(), AsUnsignedBytes(outputBytes) + outputLength, &lastBlockLength))
    return {};
  outputBytes.resize(outputLength + lastBlockLength);
  return outputBytes;
}
}  // namespace

std::optional<std::string> EncryptAes(std::string_view bytes, std::string_view key, std::string_view initVector) {
  return EncryptOrDecrypt(bytes, key, initVector, AesMode::Encrypt);
}

std::optional<std::string> DecryptAes(std::string_view bytes, std::string_view key, std::string_view initVector) {
  return EncryptOrDecrypt(bytes, key, initVector, AesMode::Decrypt);
}

std::string GetSha256Hex(std::string_view bytes) {
  unsigned char hash[32];
  EVP_Digest(bytes.data(), bytes.size(), hash, nullptr, EVP_sha256(), nullptr);
  std::string hexDigits;
  // Two digits per byte keep leading zeros: 10 becomes "0a".
  for (const unsigned char byte : hash) hexDigits += fmt::format("{:02x}", byte);
  return hexDigits;
}

std::string GenerateRandomBytes(size_t count) {
  std::string bytes(count, 0);
  for (size_t totalReceivedCount = 0; totalReceivedCount < count;) {
    // May return fewer bytes than requested, or be interrupted by a signal, so the loop asks for
    // the remainder.
    const ssize_t receivedCount = getrandom(bytes.data() + totalReceivedCount, count - totalReceivedCount, 0);
    if (receivedCount > 0) {
      totalReceivedCount += receivedCount;
    } else if (errno != EINTR) {
      // Ends the program, because an attacker could guess encryption keys that aren't random.
      LogError("The operating system returned no random bytes");
      std::abort();
    }
  }
  return bytes;
}
