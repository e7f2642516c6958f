// Numbers that cheaters can't easily find in memory. Each number is encrypted with a random key (XOR). An unencrypted
// copy is stored as a trap: cheaters find the copy, but changing it has no effect.
#pragma once

#include "foundation/values/big_integer.h"

template <class T>
class Masked {
 public:
  Masked() : Masked(T()) {}
  Masked(T value) { SetValue(std::move(value)); }

  T Value() const;
  operator T() const { return Value(); }
  void SetValue(T value);
  Masked& operator+=(const T& amount) { return SetValue(Value() + amount), *this; }
  Masked& operator-=(const T& amount) { return SetValue(Value() - amount), *this; }

 private:
  friend struct Codec<Masked<T>>;
  using Bits = std::conditional_t<std::is_same_v<T, BigInteger>, BigInteger, int>;
  Bits encryptedValue_{}, encryptionKey_{};
  T fakeValue_{};  // the plain copy
};

using ObscuredInteger = Masked<int>;
using ObscuredFloat = Masked<float>;
using ObscuredBigInteger = Masked<BigInteger>;

// In saves, the masked number 7 is written as {"Value": 7}. A masked BigInteger also contains its encrypted value and
// key. In asset files, a masked number may also be a plain number.
template <class T>
struct Codec<Masked<T>> {
  static bool Read(Masked<T>& value, const DataNode& node, DataSource source);
  static void Write(const Masked<T>& value, DataWriter& writer);
};

extern template class Masked<int>;
extern template class Masked<float>;
extern template class Masked<BigInteger>;
extern template struct Codec<ObscuredInteger>;
extern template struct Codec<ObscuredFloat>;
extern template struct Codec<ObscuredBigInteger>;
