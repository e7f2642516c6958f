// Fills the placeholders of texts from data files: "{0}", "{1:D2}" (at least two digits), "{0:F1}" (one decimal). "{{"
// stands for a single brace. A placeholder that has no argument or an unknown format stays in the text, where players
// and testers can see the mistake.
//
//   FormatText("Lv {0:D2}", 7)   // "Lv 07"
//
// Don't use fmt for texts from data files: it throws an exception if a placeholder is wrong.
#pragma once

#include <concepts>
#include <initializer_list>
#include <string>
#include <string_view>

#include "engine/base/fields.h"

class BigInteger;

class TextArgument {
 public:
  TextArgument(std::string_view text) : text_(text) {}
  TextArgument(const std::string& text) : text_(text) {}
  TextArgument(const char* text) : text_(text) {}
  template <std::integral T>
  TextArgument(T number) : text_(std::to_string(number)), number_(double(number)), isNumber_(true) {}
  TextArgument(float number);
  TextArgument(double number);
  TextArgument(const BigInteger& number);
  template <NamedEnum E>
  TextArgument(E member) : text_(Name(member)) {}

  std::string Format(std::string_view format) const;  // `format` is "", or for example "D2" or "F1"

 private:
  std::string text_;
  double number_ = 0;
  bool isNumber_ = false;
};

std::string FormatText(std::string_view pattern, std::initializer_list<TextArgument> arguments);
template <class... Arguments>
std::string FormatText(std::string_view pattern, const Arguments&... arguments) {
  return FormatText(pattern, {TextArgument(arguments)...});
}

std::string FormatWithDecimals(double number, int decimalCount);  // rounds halves away from zero
std::string RemoveTrailingZeros(std::string number);              // converts "3.50" to "3.5", and "3.0" to "3"
