#include "foundation/values/money.h"

#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "foundation/values/text_format.h"

namespace Function {
namespace {
constexpr std::string_view singleUnits = "kmbt";
constexpr int unitCount = 4 + 26 + 26 * 26;

std::string UnitName(int index) {
  if (index < 4) return std::string(1, singleUnits[index]);
  if (index < 30) return std::string(1, char('a' + index - 4));
  return {char('a' + (index - 30) / 26), char('a' + (index - 30) % 26)};
}

// The power of a thousand for which this letter stands. 0 if it is no unit.
int GetUnitPower(char unit) {
  if (const size_t index = singleUnits.find(unit); index != std::string_view::npos) return int(index) + 1;
  return unit >= 'a' && unit <= 'z' ? 5 + unit - 'a' : 0;
}

// From this limit on, an amount of the currency is shown as "999+", one less than the limit. 0 for currencies that are
// shown with units.
int GetDisplayLimit(CurrencyType type) {
  const int id = int(type);
  if (type == CurrencyType::Gem || type == CurrencyType::Crystal || (id >= 30 && id <= 34) || (id >= 40 && id <= 43))
    return 100000;
  if (type == CurrencyType::Energy) return 10000;
  if ((id >= 50 && id <= 52) || (id >= 60 && id <= 66) || (id >= 80 && id <= 82)) return 1000;
  return 0;
}
}  // namespace

std::string MoneyFormatter::GetMoneyString(const BigInteger& money, CurrencyType currencyType) {
  if (const int limit = GetDisplayLimit(currencyType); limit > 0 && money >= limit)
    return std::to_string(limit - 1) + "+";
  std::string digits = money.ToString();
  if (money < 1000 || GetDisplayLimit(currencyType) > 0 || currencyType == CurrencyType::CrystalJar) return digits;

  const int unit = (int(digits.size()) - 1) / 3 - 1;
  if (unit >= unitCount) return ">" + UnitName(unitCount - 1);
  const size_t integerDigits = (digits.size() - 1) % 3 + 1;
  const std::string fraction = digits.substr(integerDigits, 3);
  digits.resize(integerDigits);
  if (integerDigits == 1 && fraction >= "010") digits += "." + fraction.substr(0, 2);
  if (integerDigits == 2 && fraction >= "100") digits += "." + fraction.substr(0, 1);
  return digits + UnitName(unit);
}

bool MoneyFormatter::TryParse(std::string_view text, BigInteger& value) {
  value = 0;
  if (text.empty()) return LogError("Biginteger Parse Error: Input is null or empty."), false;
  text = text.substr(0, text.find('.'));
  if (text.empty()) return true;
  const int power = GetUnitPower(text.back());
  const std::string_view number = power > 0 ? text.substr(0, text.size() - 1) : text;
  if (const std::optional<BigInteger> parsed = BigInteger::Parse(number)) {
    value = *parsed * BigInteger::Power(1000, power);
    return true;
  }
  LogError("Biginteger Parse Error: {}{}", power > 0 ? "Invalid number format: " : "", number);
  return false;
}

BigInteger MoneyFormatter::Lerp(const BigInteger& a, const BigInteger& b, int percent) {
  if (percent < 0) return a;
  if (percent >= 100) return b;
  return a + (b - a) * percent / 100;
}

float MoneyFormatter::NormalizeBigInteger(const BigInteger& a, const BigInteger& b) {
  if (b == 0) return 0;
  if (a >= b) return 1;
  if (a <= 0) return 0;
  return (a * 10000 / b).ToFloat() / 10000;
}

BigInteger MoneyFormatter::ScaleToBigInteger(const BigInteger& a, float value) {
  constexpr int precision = 10000000;
  return a * BigInteger::FromDouble(value * float(precision)) / precision;
}

BigInteger MoneyFormatter::ClampBigInt(const BigInteger& value, const BigInteger& min, const BigInteger& max) {
  return std::max(min, std::min(max, value));
}

std::string GetMoneyString(int64_t money) {
  if (money < 1000) return std::to_string(money);
  const int power = int(std::log10(float(money)) / 3);
  if (power > 4) return ">T";
  return RemoveTrailingZeros(FormatFixed(double(money) / std::pow(1000., power), 2)) + "kMBT"[power - 1];
}

std::string GetIngredientString(int money) { return money < 100000 ? std::to_string(money) : "99999+"; }

int GetResourceEffectCount(CurrencyType type, const BigInteger& amount) {
  if (type == CurrencyType::RiftStone) return 1;
  const int count = amount.ToInt();
  const int step = type == CurrencyType::Gold ? 100 : 10;
  if (count <= 5) return count;
  if (count <= 10 * step) return std::min(5, count / step) + 5;
  return std::min((count - 10 * step) / (10 * step) + 10, 20);
}

}  // namespace Function
