// Fills the placeholders of texts from data files: "{0}", "{1:D2}" (at least two digits), "{0:F1}" (one decimal). "{{"
// is a brace. A placeholder without a matching argument stays in the text, so that the mistake is visible. No other
// error is possible.
//
//   FormatText("Lv {0:D2}", 7)   // "Lv 07"
//
// Use this, never fmt, for texts that are not literals in the code.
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
  TextArgument(T number) : text_(std::to_string(number)), real_(double(number)), isNumber_(true) {}
  TextArgument(float number);
  TextArgument(double number);
  TextArgument(const BigInteger& number);
  template <NamedEnum E>
  TextArgument(E member) : text_(Name(member)) {}

  std::string Text(std::string_view form) const;  // "", "D2", "F1"

 private:
  std::string text_;
  double real_ = 0;
  bool isNumber_ = false;
};

std::string FormatText(std::string_view pattern, std::initializer_list<TextArgument> arguments);
template <class... Arguments>
std::string FormatText(std::string_view pattern, const Arguments&... arguments) {
  return FormatText(pattern, {TextArgument(arguments)...});
}

std::string FixedText(double number, int decimals);    // halves away from zero
std::string WithoutTrailingZeros(std::string number);  // "3.50" to "3.5", "3.0" to "3"
