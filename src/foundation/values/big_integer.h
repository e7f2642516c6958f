// Whole numbers of any length, for money, prices and rewards. Numbers that fit into 64 bits need no extra memory.
// Division rounds towards zero.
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

  static BigInteger FromDouble(double value);  // cuts off the fraction; returns 0 for NaN and infinity
  static std::optional<BigInteger> Parse(std::string_view decimal);  // allows a sign, and spaces around the number
  static BigInteger Power(int base, int exponent);

  int Sign() const;
  int ToInt() const;  // the nearest int, if the number is out of range
  int64_t ToInt64() const;
  double ToDouble() const;
  float ToFloat() const { return float(ToDouble()); }
  std::string ToString() const;

  friend bool operator==(const BigInteger& a, const BigInteger& b);
  friend std::strong_ordering operator<=>(const BigInteger& a, const BigInteger& b);
  friend BigInteger operator+(const BigInteger& a, const BigInteger& b);
  friend BigInteger operator-(const BigInteger& a, const BigInteger& b);
  friend BigInteger operator*(const BigInteger& a, const BigInteger& b);
  // The division (/) and the remainder (%) log an error and return 0 if b is 0.
  friend BigInteger operator/(const BigInteger& a, const BigInteger& b);
  friend BigInteger operator%(const BigInteger& a, const BigInteger& b);
  // The bitwise XOR of two numbers, as if both were two's complement numbers with an unlimited number of bits.
  friend BigInteger operator^(const BigInteger& a, const BigInteger& b);
  BigInteger operator-() const { return BigInteger() - *this; }
  BigInteger& operator+=(const BigInteger& b) { return *this = *this + b; }
  BigInteger& operator-=(const BigInteger& b) { return *this = *this - b; }
  BigInteger& operator*=(const BigInteger& b) { return *this = *this * b; }
  BigInteger& operator/=(const BigInteger& b) { return *this = *this / b; }

 private:
  friend struct BigIntegerMath;
  struct Large;
  int64_t small_ = 0;
  std::shared_ptr<const Large> large_;  // set only if the number doesn't fit into small_
};

void PrintTo(const BigInteger& value, std::ostream* stream);  // shows the number in failed tests

// In files, a BigInteger is a JSON number of any length. In asset files, it may also be a text with a unit, such as
// "250k".
template <>
struct Codec<BigInteger> {
  static bool Read(BigInteger& value, const DataNode& node, DataSource source);
  static void Write(const BigInteger& value, DataWriter& writer);
};
