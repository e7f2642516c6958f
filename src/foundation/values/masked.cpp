/*
 * Stores a number as the XOR of its bits with a random key, and converts it to and from data
 * nodes. SetValue replaces the key, the encrypted bits and the plain copy together, while Value
 * uses only the first two. Loading goes through SetValue, but a BigInteger can then take its
 * stored pair instead.
 */
#include "foundation/values/masked.h"

#include <bit>
#include <limits>
#include <random>

#include "engine/base/data.h"
#include "engine/base/random.h"

namespace {
// Returns a random key that isn't 0. Doesn't use GetRandom, because keys must not change the random events of the game.
int GenerateKey() {
  static Random random(std::random_device{}());
  // The loop repeats on 0, because XOR with 0 would leave the number unchanged.
  int key = 0;
  while (key == 0) key = int(uint32_t(random.Next()));
  return key;
}

int ToBits(int value) { return value; }
// XOR needs an integer, so a float is handled by its bit pattern, without rounding.
int ToBits(float value) { return std::bit_cast<int>(value); }
const BigInteger& ToBits(const BigInteger& value) { return value; }
}  // namespace

template <class T>
void Masked<T>::SetValue(T value) {
  encryptionKey_ = GenerateKey();
  // Must come before the move below, which may empty `value`.
  encryptedValue_ = ToBits(value) ^ encryptionKey_;
  fakeValue_ = std::move(value);
}

// Applying the same key twice restores the bits: 7 ^ 5 is 2, and 2 ^ 5 is 7 again.
template <class T>
T Masked<T>::Value() const {
  if constexpr (std::is_same_v<T, float>)
    return std::bit_cast<float>(encryptedValue_ ^ encryptionKey_);
  else
    return encryptedValue_ ^ encryptionKey_;
}

template <class T>
bool Codec<Masked<T>>::Read(Masked<T>& masked, const DataNode& node, DataSource source) {
  const DataNode* valueNode = node.IsMap() ? node.Find("Value") : source == DataSource::Asset ? &node : nullptr;
  T value{};
  // A failed read returns before `masked` is touched, so it keeps its old number.
  if (!valueNode || !::Read(value, *valueNode, source)) return false;
  masked.SetValue(std::move(value));
  if constexpr (std::is_same_v<T, BigInteger>) {
    const DataNode* encryptedNode = node.Find("EncryptedValue");
    const DataNode* keyNode = node.Find("EncryptionKey");
    BigInteger encryptedValue, encryptionKey;
    // Both parts are read into locals first, so the pair is replaced as a whole or not at all.
    if (encryptedNode && keyNode && ::Read(encryptedValue, *encryptedNode, source) &&
        ::Read(encryptionKey, *keyNode, source)) {
      masked.encryptedValue_ = std::move(encryptedValue);
      masked.encryptionKey_ = std::move(encryptionKey);
    }
  }
  return true;
}

template <class T>
void Codec<Masked<T>>::Write(const Masked<T>& masked, DataWriter& writer) {
  writer.BeginMap();
  if constexpr (std::is_same_v<T, BigInteger>) {
    fields::WriteValue("EncryptedValue", masked.encryptedValue_, writer);
    fields::WriteValue("EncryptionKey", masked.encryptionKey_, writer);
    fields::WriteValue("FakeValue", masked.fakeValue_, writer);
  }
  fields::WriteValue("Value", masked.Value(), writer);
  writer.EndMap();
}

// The template bodies are in this file, so other files can link only to the types instantiated
// here. A new masked type needs a line here and a matching `extern template` in the header.
template class Masked<int>;
template class Masked<float>;
template class Masked<BigInteger>;
template struct Codec<ObscuredInteger>;
template struct Codec<ObscuredFloat>;
template struct Codec<ObscuredBigInteger>;
