#include "foundation/values/text_format.h"

#include <fmt/format.h>

#include <charconv>
#include <cmath>

#include "foundation/values/big_integer.h"

namespace {
// Rounds to the digits that the type can hold exactly, so that 0.1 + 0.2 gives "0.3".
std::string ShortText(double number, int digits) {
  const std::string text = fmt::format("{:.{}g}", number, digits);
  return text.find('e') == std::string::npos ? text : WithoutTrailingZeros(fmt::format("{:.{}f}", number, digits));
}
}  // namespace

std::string FixedText(double number, int decimals) {
  const double parts = std::pow(10., decimals);
  const double rounded = std::round(number * parts) / parts + 0.0;  // never -0
  return fmt::format("{:.{}f}", std::isfinite(rounded) ? rounded : number, decimals);
}

std::string WithoutTrailingZeros(std::string number) {
  if (number.find('.') == std::string::npos) return number;
  number.resize(number.find_last_not_of('0') + 1);
  if (number.back() == '.') number.pop_back();
  return number;
}

TextArgument::TextArgument(float number) : text_(ShortText(number, 7)), real_(number), isNumber_(true) {}
TextArgument::TextArgument(double number) : text_(ShortText(number, 15)), real_(number), isNumber_(true) {}
TextArgument::TextArgument(const BigInteger& number)
    : text_(number.ToString()), real_(number.ToDouble()), isNumber_(true) {}

std::string TextArgument::Text(std::string_view form) const {
  if (form.empty() || !isNumber_) return text_;
  int digits = form[0] == 'F' ? 2 : 0;
  std::from_chars(form.data() + 1, form.data() + form.size(), digits);
  digits = std::min(digits, 99);
  if (form[0] == 'F') return FixedText(real_, digits);
  const size_t sign = text_[0] == '-', length = text_.size() - sign;
  return text_.substr(0, sign) + std::string(size_t(digits) > length ? digits - length : 0, '0') + text_.substr(sign);
}

std::string FormatText(std::string_view pattern, std::initializer_list<TextArgument> arguments) {
  std::string text;
  for (size_t at = 0; at < pattern.size();) {
    const char c = pattern[at];
    if ((c == '{' || c == '}') && at + 1 < pattern.size() && pattern[at + 1] == c) {
      text += c;
      at += 2;
      continue;
    }
    const size_t end = c == '{' ? pattern.find('}', at) : std::string_view::npos;
    if (end != std::string_view::npos) {
      const std::string_view inside = pattern.substr(at + 1, end - at - 1);
      const std::string_view number = inside.substr(0, inside.find(':'));
      const std::string_view form = number.size() < inside.size() ? inside.substr(number.size() + 1) : "";
      size_t index = arguments.size();
      const auto [stop, error] = std::from_chars(number.data(), number.data() + number.size(), index);
      const bool isKnownForm = form.empty() || ((form[0] == 'D' || form[0] == 'F') &&
                                                form.find_first_not_of("0123456789", 1) == std::string_view::npos);
      if (error == std::errc() && stop == number.data() + number.size() && index < arguments.size() && isKnownForm) {
        text += arguments.begin()[index].Text(form);
        at = end + 1;
        continue;
      }
    }
    text += c;
    ++at;
  }
  return text;
}
