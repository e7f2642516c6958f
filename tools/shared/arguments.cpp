/*
 * Turns option texts into checked numbers or ends the program: ReadSize leaves both halves of its
 * text to ReadNumber, and wrong input leads to Fail, which exits with code 1.
 */
#include "tools/shared/arguments.h"

#include <errno.h>

#include <charconv>
#include <cstdlib>

void Fail(std::string_view reason) {
  std::fflush(stdout);
  fmt::print(stderr, "{}: {}\n", program_invocation_short_name, reason);
  std::exit(1);
}

double ReadNumber(std::string_view option, std::string_view text, double min, double max) {
  double number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The whole text must be a number, so "12px" fails at the 'p'. The negated range check also
  // refuses "nan", for which both comparisons are false.
  if (error != std::errc() || end != text.data() + text.size() || !(number >= min && number <= max))
    Fail(fmt::format("{} needs a number from {} to {}, not \"{}\"", option, min, max, text));
  return number;
}

Vec2 ReadSize(std::string_view option, std::string_view text) {
  constexpr double maxPixels = 8192;
  const size_t x = text.find('x');
  if (x == std::string_view::npos) Fail(fmt::format("{} needs a size such as 540x960, not \"{}\"", option, text));
  return {float(ReadNumber(option, text.substr(0, x), 1, maxPixels)),
          float(ReadNumber(option, text.substr(x + 1), 1, maxPixels))};
}

void CheckPictureSize(double width, double height) {
  constexpr double maxPixels = 100e6;
  // 10000 x 10000 is exactly the limit and passes.
  if (width * height > maxPixels)
    Fail(
        fmt::format("{:.0f} x {:.0f} pixels are too many for one picture: take fewer, or smaller ones", width, height));
}
