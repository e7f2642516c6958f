/*
 * Turns arguments into text and puts them in place of placeholders. A numeric TextArgument keeps
 * both its finished text and its value: plain and D formats use the text, F formats the value
 * afresh. FormatText scans the pattern once from left to right and calls Format only after
 * checking the index and the format, so Format doesn't check the letter again.
 */
#include "foundation/values/text_format.h"

#include <fmt/format.h>

#include <charconv>
#include <cmath>

#include "foundation/values/big_integer.h"

namespace {
// Converts a number to a text with at most `maxSignificantDigits` significant digits. Never uses an exponent, such as
// "1e+20".
std::string FormatSignificantDigits(double number, int maxSignificantDigits) {
  const std::string text = fmt::format("{:.{}g}", number, maxSignificantDigits);
  const bool hasExponent = text.find('e') != std::string::npos;
  // Here the limit counts decimals. 1e20 first gives "1e+20", then a long row of zeros behind the
  // point, which is cut off. With a limit of 7, 0.000000001 becomes "0".
  return hasExponent ? RemoveTrailingZeros(fmt::format("{:.{}f}", number, maxSignificantDigits)) : text;
}
}  // namespace

std::string FormatWithDecimals(double number, int decimalCount) {
  const double powerOfTen = std::pow(10., decimalCount);
  // Rounding first matters for halves: 2.5 without decimals gives "3", while fmt alone would give
  // "2".
  const double rounded = std::round(number * powerOfTen) / powerOfTen + 0.0;  // adding 0.0 turns -0 into 0
  // The product above can overflow, as with 1e300 and 99 decimals. Then the number is printed
  // without this rounding step.
  return fmt::format("{:.{}f}", std::isfinite(rounded) ? rounded : number, decimalCount);
}

std::string RemoveTrailingZeros(std::string number) {
  // Without a point, the zeros belong to the value: "100" must not become "1".
  if (number.find('.') == std::string::npos) return number;
  number.resize(number.find_last_not_of('0') + 1);
  if (number.back() == '.') number.pop_back();
  return number;
}

TextArgument::TextArgument(float number)
    : text_(FormatSignificantDigits(number, 7)), number_(number), isNumber_(true) {}
TextArgument::TextArgument(double number)
    : text_(FormatSignificantDigits(number, 15)), number_(number), isNumber_(true) {}
TextArgument::TextArgument(const BigInteger& number)
    : text_(number.ToString()), number_(number.ToDouble()), isNumber_(true) {}

std::string TextArgument::Format(std::string_view format) const {
  if (format.empty() || !isNumber_) return text_;
  const bool hasDecimals = format[0] == 'F';
  int digitCount = hasDecimals ? 2 : 0;
  // If no digits follow the letter, or too many for an int, from_chars leaves the default: two
  // decimals for F, no padding for D.
  std::from_chars(format.data() + 1, format.data() + format.size(), digitCount);
  digitCount = std::min(digitCount, 99);
  if (hasDecimals) return FormatWithDecimals(number_, digitCount);
  // The sign is split off so that the zeros go behind it: -5 with "D3" becomes "-005".
  const size_t signLength = text_[0] == '-' ? 1 : 0;
  const std::string sign = text_.substr(0, signLength), digits = text_.substr(signLength);
  const size_t missingZeroCount = size_t(std::max(0, digitCount - int(digits.size())));
  return sign + std::string(missingZeroCount, '0') + digits;
}

std::string FormatText(std::string_view pattern, std::initializer_list<TextArgument> arguments) {
  std::string text;
  for (size_t position = 0; position < pattern.size();) {
    const char c = pattern[position];
    // Doubled braces are handled before placeholders, so "{{0}}" gives "{0}" and uses no argument.
    if ((c == '{' || c == '}') && position + 1 < pattern.size() && pattern[position + 1] == c) {
      text += c;
      position += 2;
      continue;
    }
    const size_t end = c == '{' ? pattern.find('}', position) : std::string_view::npos;
    if (end != std::string_view::npos) {
      const std::string_view inside = pattern.substr(position + 1, end - position - 1);
      const std::string_view number = inside.substr(0, inside.find(':'));
      const std::string_view format = number.size() < inside.size() ? inside.substr(number.size() + 1) : "";
      size_t index = arguments.size();
      const auto [stop, error] = std::from_chars(number.data(), number.data() + number.size(), index);
      const bool isKnownFormat =
          format.empty() || ((format[0] == 'D' || format[0] == 'F') &&
                             format.find_first_not_of("0123456789", 1) == std::string_view::npos);
      // The whole text before the colon must be a number, so "{0x}" is no placeholder.
      if (error == std::errc() && stop == number.data() + number.size() && index < arguments.size() && isKnownFormat) {
        // The inserted text isn't scanned again, so braces inside an argument stay as they are.
        text += arguments.begin()[index].Format(format);
        position = end + 1;
        continue;
      }
    }
    // After a failed placeholder, only its brace is copied and the scan goes on right behind it.
    // So in "{a {0}", the second brace still starts a valid placeholder.
    text += c;
    ++position;
  }
  return text;
}
