#include "foundation/values/text_format.h"

#include <fmt/format.h>

#include <charconv>
#include <cmath>

#include "foundation/values/big_integer.h"

namespace {
// Shows at most this number of significant digits, so that 0.1 + 0.2 gives "0.3".
std::string RoundedText(double number, int digits) {
  const std::string text = fmt::format("{:.{}g}", number, digits);
  return text.find('e') == std::string::npos ? text : RemoveTrailingZeros(fmt::format("{:.{}f}", number, digits));
}
}  // namespace

std::string FormatFixed(double number, int decimals) {
  const double scale = std::pow(10., decimals);
  const double rounded = std::round(number * scale) / scale + 0.0;  // adding 0.0 turns -0 into 0
  return fmt::format("{:.{}f}", std::isfinite(rounded) ? rounded : number, decimals);
}

std::string RemoveTrailingZeros(std::string number) {
  if (number.find('.') == std::string::npos) return number;
  number.resize(number.find_last_not_of('0') + 1);
  if (number.back() == '.') number.pop_back();
  return number;
}

TextArgument::TextArgument(float number) : text_(RoundedText(number, 7)), real_(number), isNumber_(true) {}
TextArgument::TextArgument(double number) : text_(RoundedText(number, 15)), real_(number), isNumber_(true) {}
TextArgument::TextArgument(const BigInteger& number)
    : text_(number.ToString()), real_(number.ToDouble()), isNumber_(true) {}

std::string TextArgument::Format(std::string_view format) const {
  if (format.empty() || !isNumber_) return text_;
  int digits = format[0] == 'F' ? 2 : 0;
  std::from_chars(format.data() + 1, format.data() + format.size(), digits);
  digits = std::min(digits, 99);
  if (format[0] == 'F') return FormatFixed(real_, digits);
  const size_t sign = text_[0] == '-', length = text_.size() - sign;
  return text_.substr(0, sign) + std::string(size_t(digits) > length ? digits - length : 0, '0') + text_.substr(sign);
}

std::string FormatText(std::string_view pattern, std::initializer_list<TextArgument> arguments) {
  std::string text;
  for (size_t position = 0; position < pattern.size();) {
    const char c = pattern[position];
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
      if (error == std::errc() && stop == number.data() + number.size() && index < arguments.size() && isKnownFormat) {
        text += arguments.begin()[index].Format(format);
        position = end + 1;
        continue;
      }
    }
    text += c;
    ++position;
  }
  return text;
}
