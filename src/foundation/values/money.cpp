/*
 * Turns amounts into short texts and back, and does arithmetic on big integers with percentages
 * and factors. A suffix index counts thousands from 0 for 'k', while parsing uses the exponent,
 * which is one higher. Formatting works on the decimal digits and not on floating-point values, so
 * large amounts lose nothing before they are cut. The int64 version of GetMoneyString is separate,
 * with its own letters and a logarithm.
 */
#include "foundation/values/money.h"

#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/text_format.h"

namespace Function {
namespace {
constexpr std::string_view thousandToTrillionLetters = "kmbt";
// Four letters for thousand to trillion, 26 single letters and 676 pairs: 706 suffixes, with
// indexes 0 to 705.
constexpr int suffixCount = 4 + 26 + 26 * 26;

// Expects an index from 0 to 705. Index 4 gives "a", 29 "z", 30 "aa", 56 "ba" and 705 "zz".
std::string GetAmountSuffix(int suffixIndex) {
  constexpr int alphabetSize = 26;
  const int letterIndex = suffixIndex - int(thousandToTrillionLetters.size());
  const int letterPairIndex = letterIndex - alphabetSize;
  if (letterIndex < 0) return std::string(1, thousandToTrillionLetters[suffixIndex]);
  if (letterPairIndex < 0) return std::string(1, char('a' + letterIndex));
  const char firstLetter = char('a' + letterPairIndex / alphabetSize);
  const char secondLetter = char('a' + letterPairIndex % alphabetSize);
  return {firstLetter, secondLetter};
}

// Returns the exponent of a suffix: 1 for 'k' (1000), 2 for 'm' (1000 * 1000). Returns 0 for an unknown suffix.
int GetPowerOfThousand(char suffix) {
  // This lookup must come first, because k, m, b and t also lie in the range a to z below, where
  // 'a' means 1000^5.
  if (const size_t index = thousandToTrillionLetters.find(suffix); index != std::string_view::npos)
    return int(index) + 1;
  return suffix >= 'a' && suffix <= 'z' ? 5 + suffix - 'a' : 0;
}

// Returns the smallest amount of this currency that is shown as "999+", "9999+" or "99999+". Returns 0 if this currency
// is never shown with a "+".
int GetDisplayCap(CurrencyType type) {
  using enum CurrencyType;
  // Includes both ends and relies on the order of the enum: a currency inserted between two limits
  // gets their cap too.
  const auto isBetween = [type](CurrencyType first, CurrencyType last) { return type >= first && type <= last; };
  const bool isSoulStone = isBetween(HeroSoulStone_Normal, HeroSoulStone_Legend);
  const bool isTicket =
      isBetween(HeroTicket_Silver, HeroTicket_Crystal) || isBetween(RelicTicket_Silver, DungeonTicket_InfinityTower);
  const bool isBattleItem = isBetween(InGameItem_Revive, InGameItem_Berserk);
  if (type == Gem || type == Crystal || IsStone(type) || isSoulStone) return 100000;
  if (type == Energy) return 10000;
  return isTicket || isBattleItem ? 1000 : 0;
}
}  // namespace

std::string MoneyFormatter::GetMoneyString(const BigInteger& money, CurrencyType currencyType) {
  const int displayCap = GetDisplayCap(currencyType);
  const bool hasDisplayCap = displayCap > 0;
  // The text shows one less than the cap: 100000 Gems appear as "99999+".
  if (hasDisplayCap && money >= displayCap) return std::to_string(displayCap - 1) + "+";
  std::string digits = money.ToString();
  const bool needsSuffix = money >= 1000 && !hasDisplayCap && currencyType != CurrencyType::CrystalJar;
  if (!needsSuffix) return digits;

  // Four to six digits give index 0 for 'k', seven to nine give 1 for 'm'.
  const int suffixIndex = (int(digits.size()) - 1) / 3 - 1;
  if (suffixIndex >= suffixCount) return ">" + GetAmountSuffix(suffixCount - 1);
  constexpr size_t maxShownDigits = 3;
  // One to three digits stand before the point, and decimals fill up to three in total. 1234567
  // becomes "1" and "23", so "1.23m"; 123456 has no room for decimals and becomes "123k".
  const size_t integerDigitCount = (digits.size() - 1) % 3 + 1;
  const std::string decimals = digits.substr(integerDigitCount, maxShownDigits - integerDigitCount);
  // Decimals are dropped only if all of them are zero: 12034 gives "12k", but 1200 gives "1.20k".
  // Empty decimals count as zero too.
  const bool areDecimalsZero = decimals.find_first_not_of('0') == std::string::npos;
  digits.resize(integerDigitCount);
  if (!areDecimalsZero) digits += "." + decimals;
  return digits + GetAmountSuffix(suffixIndex);
}

bool MoneyFormatter::TryParse(std::string_view text, BigInteger& value) {
  value = 0;
  if (text.empty()) return LogError("Biginteger Parse Error: Input is null or empty."), false;
  // Cuts from the first point on, so "12.0" reads as 12. If nothing is left, as for ".5", the
  // result is 0 and counts as success.
  text = text.substr(0, text.find('.'));
  if (text.empty()) return true;
  const int powerOfThousand = GetPowerOfThousand(text.back());
  const bool hasSuffix = powerOfThousand > 0;
  const std::string_view number = hasSuffix ? text.substr(0, text.size() - 1) : text;
  if (const std::optional<BigInteger> parsed = BigInteger::Parse(number)) {
    // Without a suffix the exponent is 0 and the factor 1. "3a" gives 3 * 1000^5.
    value = *parsed * BigInteger::Power(1000, powerOfThousand);
    return true;
  }
  LogError("Biginteger Parse Error: {}{}", hasSuffix ? "Invalid number format: " : "", number);
  return false;
}

BigInteger MoneyFormatter::Lerp(const BigInteger& from, const BigInteger& to, int percent) {
  if (percent < 0) return from;
  if (percent >= 100) return to;
  // Multiplies before dividing, because integer division would lose small differences: halfway
  // from 0 to 5 is 250 / 100 = 2, not 0.
  return from + (to - from) * percent / 100;
}

float MoneyFormatter::NormalizeBigInteger(const BigInteger& value, const BigInteger& max) {
  if (max == 0) return 0;
  if (value >= max) return 1;
  if (value <= 0) return 0;
  // Divides as integers first, so only a number below 10000 is converted to float, however large
  // the amounts are. 1 of 3 gives 3333 and then 0.3333.
  return (value * 10000 / max).ToFloat() / 10000;
}

BigInteger MoneyFormatter::ScaleToBigInteger(const BigInteger& number, float factor) {
  constexpr int precision = 10000000;
  // Turns the factor into an integer, so the amount itself never becomes a float: 1000 * 1.5 is
  // 1000 * 15000000 / 10000000 = 1500.
  return number * BigInteger::FromDouble(factor * float(precision)) / precision;
}

BigInteger MoneyFormatter::ClampBigInt(const BigInteger& value, const BigInteger& min, const BigInteger& max) {
  // If the limits are reversed, `min` wins.
  return std::max(min, std::min(max, value));
}

std::string GetMoneyString(int64_t money) {
  // Handles small and negative amounts first, so the logarithm gets only positive numbers and the
  // exponent is suitable as an index below.
  if (money < 1000) return std::to_string(money);
  constexpr std::string_view suffixes = "kMBT";
  const int powerOfThousand = int(std::log10(float(money)) / 3);  // the suffix means 1000^powerOfThousand
  if (powerOfThousand > int(suffixes.size())) return ">T";
  return RemoveTrailingZeros(FormatWithDecimals(double(money) / std::pow(1000., powerOfThousand), 2)) +
         suffixes[powerOfThousand - 1];
}

std::string GetIngredientString(int money) { return money < 100000 ? std::to_string(money) : "99999+"; }

// Small amounts show one icon per unit. Above that, 450 Gold gives 5 + 4 = 9 icons and 5500 Gold
// gives 10 + 4 = 14. For currencies other than Gold, 230 gives 10 + 1 = 11.
int GetResourceEffectCount(CurrencyType type, const BigInteger& amount) {
  if (type == CurrencyType::RiftStone) return 1;
  const int wholeAmount = amount.ToInt();
  const int amountPerIcon = type == CurrencyType::Gold ? 100 : 10, largeAmount = 10 * amountPerIcon;
  const bool isSmall = wholeAmount <= 5, isLarge = wholeAmount > largeAmount;
  if (isSmall) return wholeAmount;
  if (!isLarge) return 5 + std::min(wholeAmount / amountPerIcon, 5);
  constexpr int maxIcons = 20;
  const int amountPerFurtherIcon = largeAmount;
  return std::min(10 + (wholeAmount - largeAmount) / amountPerFurtherIcon, maxIcons);
}

}  // namespace Function
