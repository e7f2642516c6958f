// Whole numbers of any length, for money, prices and rewards. Numbers that fit 64 bits, as nearly all do, need no extra
// memory. Division rounds towards zero.
#pragma once

#include <compare>
#include <concepts>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/fields.h"

class BigInteger {
 public:
  BigInteger() = default;
  template <std::integral T>
  BigInteger(T value) : small_(int64_t(value)) {}

  static BigInteger FromDouble(double value);                        // without its fraction; 0 for NaN and infinity
  static std::optional<BigInteger> Parse(std::string_view decimal);  // a sign and blanks around it are allowed
  static BigInteger Power(int base, int exponent);

  int Sign() const;
  int ToInt() const;  // the nearest int
  int64_t ToInt64() const;
  double ToDouble() const;
  float ToFloat() const { return float(ToDouble()); }
  std::string ToString() const;

  friend bool operator==(const BigInteger& a, const BigInteger& b);
  friend std::strong_ordering operator<=>(const BigInteger& a, const BigInteger& b);
  friend BigInteger operator+(const BigInteger& a, const BigInteger& b);
  friend BigInteger operator-(const BigInteger& a, const BigInteger& b);
  friend BigInteger operator*(const BigInteger& a, const BigInteger& b);
  friend BigInteger operator/(const BigInteger& a, const BigInteger& b);  // by 0: 0, with a report
  friend BigInteger operator%(const BigInteger& a, const BigInteger& b);
  friend BigInteger operator^(const BigInteger& a, const BigInteger& b);  // two's complement with unlimited bits
  BigInteger operator-() const { return BigInteger() - *this; }
  BigInteger& operator+=(const BigInteger& b) { return *this = *this + b; }
  BigInteger& operator-=(const BigInteger& b) { return *this = *this - b; }
  BigInteger& operator*=(const BigInteger& b) { return *this = *this * b; }
  BigInteger& operator/=(const BigInteger& b) { return *this = *this / b; }

 private:
  friend struct BigIntegerMath;
  struct Large;
  int64_t small_ = 0;
  std::shared_ptr<const Large> large_;  // only if 64 bits are not enough
};

void PrintTo(const BigInteger& value, std::ostream* stream);  // for the reports of tests

// Written as a bare number of any length. Assets may also write "250k".
template <>
struct Codec<BigInteger> {
  static bool Read(BigInteger& value, const DataNode& node, DataStyle style);
  static void Write(const BigInteger& value, DataWriter& writer);
};
