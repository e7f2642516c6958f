/*
 * Does the arithmetic of BigInteger in two forms: a plain int64_t, and a GMP number for what
 * doesn't fit. Operators try the 64-bit form first where they can, and otherwise convert both
 * sides with ToLarge and pass the result to Make. Make returns to the small form whenever the
 * value fits, so large_ is set only for numbers outside that range. ToInt64 relies on this rule.
 */
#include "foundation/values/big_integer.h"

#include <gmpxx.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <ostream>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "foundation/values/money.h"

// Defined here so that the header doesn't need GMP. Copies of a BigInteger share one Large, which
// is why it is const: operators build a new one instead of changing it.
struct BigInteger::Large {
  mpz_class value;
};

struct BigIntegerMath {
  static mpz_class ToLarge(const BigInteger& number) {
    return number.large_ ? number.large_->value : mpz_class(long(number.small_));
  }
  static BigInteger Make(mpz_class value) {
    // Keeps the rule that a number which fits is small. For example, 2^63 - 1 becomes small again
    // after 1 is subtracted from 2^63.
    if (value.fits_slong_p()) return BigInteger(value.get_si());
    BigInteger number;
    number.large_ = std::make_shared<const BigInteger::Large>(BigInteger::Large{std::move(value)});
    return number;
  }
};

namespace {
mpz_class ToLarge(const BigInteger& number) { return BigIntegerMath::ToLarge(number); }
BigInteger Make(mpz_class value) { return BigIntegerMath::Make(std::move(value)); }
bool CheckDivisor(const BigInteger& divisor) {
  if (divisor.Sign() == 0) LogError("An amount is divided by 0.");
  return divisor.Sign() != 0;
}
}  // namespace

// GMP can't convert NaN or infinity, so these are caught first.
BigInteger BigInteger::FromDouble(double value) { return std::isfinite(value) ? Make(mpz_class(value)) : BigInteger(); }

std::optional<BigInteger> BigInteger::Parse(std::string_view numberText) {
  constexpr std::string_view spaces = " \t\r\n";
  const size_t begin = numberText.find_first_not_of(spaces);
  if (begin == std::string_view::npos) return std::nullopt;
  numberText = numberText.substr(begin, numberText.find_last_not_of(spaces) + 1 - begin);
  const bool isNegative = numberText.front() == '-';
  if (isNegative || numberText.front() == '+') numberText.remove_prefix(1);
  // Only digits may follow the one sign, so "+-5", "1.5" and "-" are refused.
  if (numberText.empty() || numberText.find_first_not_of("0123456789") != std::string_view::npos) return std::nullopt;
  // The base is given because GMP's default would read a leading 0 as octal. With 10, "010" is
  // ten.
  const BigInteger absoluteValue = Make(mpz_class(std::string(numberText), 10));
  return isNegative ? -absoluteValue : absoluteValue;
}

BigInteger BigInteger::Power(int base, int exponent) {
  mpz_class result;
  // A negative exponent counts as 0, so Power(10, -2) is 1.
  mpz_pow_ui(result.get_mpz_t(), mpz_class(base).get_mpz_t(), unsigned(std::max(exponent, 0)));
  return Make(std::move(result));
}

int BigInteger::Sign() const { return large_ ? sgn(large_->value) : (small_ > 0) - (small_ < 0); }

int64_t BigInteger::ToInt64() const {
  if (!large_) return small_;
  // A large number lies outside the 64-bit range, so its sign alone tells which limit is nearest.
  return Sign() < 0 ? std::numeric_limits<int64_t>::min() : std::numeric_limits<int64_t>::max();
}

int BigInteger::ToInt() const {
  return int(std::clamp<int64_t>(ToInt64(), std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

double BigInteger::ToDouble() const { return large_ ? large_->value.get_d() : double(small_); }
std::string BigInteger::ToString() const { return large_ ? large_->value.get_str(10) : std::to_string(small_); }

bool operator==(const BigInteger& a, const BigInteger& b) { return (a <=> b) == 0; }

std::strong_ordering operator<=>(const BigInteger& a, const BigInteger& b) {
  if (!a.large_ && !b.large_) return a.small_ <=> b.small_;
  // cmp returns an int of which only the sign matters. Comparing it with 0 turns it into an
  // ordering.
  return cmp(ToLarge(a), ToLarge(b)) <=> 0;
}

BigInteger operator+(const BigInteger& a, const BigInteger& b) {
  int64_t sum;
  // On overflow the wrapped sum is dropped, and GMP adds the original numbers again.
  if (!a.large_ && !b.large_ && !__builtin_add_overflow(a.small_, b.small_, &sum)) return sum;
  return Make(ToLarge(a) + ToLarge(b));
}

BigInteger operator-(const BigInteger& a, const BigInteger& b) {
  int64_t difference;
  // Negation comes here as 0 - x. For the lowest int64_t that overflows, and the result becomes
  // large.
  if (!a.large_ && !b.large_ && !__builtin_sub_overflow(a.small_, b.small_, &difference)) return difference;
  return Make(ToLarge(a) - ToLarge(b));
}

BigInteger operator*(const BigInteger& a, const BigInteger& b) {
  int64_t product;
  if (!a.large_ && !b.large_ && !__builtin_mul_overflow(a.small_, b.small_, &product)) return product;
  return Make(ToLarge(a) * ToLarge(b));
}

BigInteger operator/(const BigInteger& a, const BigInteger& b) {
  // There is no 64-bit shortcut, because the lowest int64_t divided by -1 would overflow. GMP's
  // operators round towards zero: -7 / 2 is -3, and -7 % 2 is -1.
  return CheckDivisor(b) ? Make(ToLarge(a) / ToLarge(b)) : 0;
}
BigInteger operator%(const BigInteger& a, const BigInteger& b) {
  return CheckDivisor(b) ? Make(ToLarge(a) % ToLarge(b)) : 0;
}

BigInteger operator^(const BigInteger& a, const BigInteger& b) {
  if (!a.large_ && !b.large_) return a.small_ ^ b.small_;
  return Make(ToLarge(a) ^ ToLarge(b));
}

void PrintTo(const BigInteger& value, std::ostream* stream) { *stream << value.ToString(); }

// A text in an asset returns true even if it can't be parsed, so a bad amount is reported but
// doesn't count as a failed read. From other sources only a JSON number is accepted, and on
// failure `value` stays as it was.
bool Codec<BigInteger>::Read(BigInteger& value, const DataNode& node, DataSource source) {
  if (node.IsText() && source == DataSource::Asset) {
    if (!Function::MoneyFormatter::TryParse(node.text, value)) node.ReportError("this amount counts as 0");
    return true;
  }
  const std::optional<BigInteger> read =
      node.kind == DataNode::Kind::Number ? BigInteger::Parse(node.text) : std::nullopt;
  if (read) value = *read;
  return read.has_value();
}

// Written as bare digits, not through a double, which would round numbers above 2^53.
void Codec<BigInteger>::Write(const BigInteger& value, DataWriter& writer) { writer.RawJson(value.ToString()); }
