// Numbers that a cheater can't easily find and change in memory. Each is stored XORed with a random key, which is new
// after every change. A plain copy beside it is never read; it only misleads the cheater.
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
  Masked& operator+=(const T& more) { return SetValue(Value() + more), *this; }
  Masked& operator-=(const T& less) { return SetValue(Value() - less), *this; }

 private:
  friend struct Codec<Masked<T>>;
  using Bits = std::conditional_t<std::is_same_v<T, BigInteger>, BigInteger, int>;
  Bits encryptedValue_{}, encryptionKey_{};
  T fakeValue_{};
};

using ObscuredInteger = Masked<int>;
using ObscuredFloat = Masked<float>;
using ObscuredBigInteger = Masked<BigInteger>;

// Saved as {"Value": 7}; a big amount also keeps its masked form. Assets may write the plain number.
template <class T>
struct Codec<Masked<T>> {
  static bool Read(Masked<T>& value, const DataNode& node, DataStyle style);
  static void Write(const Masked<T>& value, DataWriter& writer);
};

extern template class Masked<int>;
extern template class Masked<float>;
extern template class Masked<BigInteger>;
extern template struct Codec<ObscuredInteger>;
extern template struct Codec<ObscuredFloat>;
extern template struct Codec<ObscuredBigInteger>;
