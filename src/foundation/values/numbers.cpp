/*
 * Rounds numbers and formats numbers and durations, without any stored state. The split into days,
 * hours, minutes and seconds is the base: the two shorter splits call it and then compute their
 * largest unit from the full time, and GetTimeString picks two neighbouring units from it.
 */
#include "foundation/values/numbers.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/values/text_format.h"

namespace Function {

int ToInt(double value) {
  constexpr int minInt = std::numeric_limits<int>::min();
  // The limits leave room for fractions that are cut off: -2147483648.5 still fits. NaN fails the
  // comparisons and gives the smallest int.
  return value > double(minInt) - 1 && value < -double(minInt) ? int(value) : minInt;
}

// With the default rounding mode, 2.5 becomes 2 and 3.5 becomes 4.
int RoundToInt(double value) { return ToInt(std::nearbyint(value)); }

std::string FormatNumber(float number) {
  const float magnitude = std::abs(number);
  if (magnitude >= 100) return FormatWithDecimals(std::floor(number), 0);
  return RemoveTrailingZeros(FormatWithDecimals(number, magnitude >= 10 ? 1 : 2));
}

std::string GetDaySuffix(int day) {
  // Treats 11 to 13 as ending in 0, so they get "th", while 21 gets "st".
  const int lastDigit = day % 100 >= 11 && day % 100 <= 13 ? 0 : day % 10;
  return lastDigit == 1 ? "st" : lastDigit == 2 ? "nd" : lastDigit == 3 ? "rd" : "th";
}

void GetTime(float totalSeconds, int& days, int& hours, int& minutes, int& seconds) {
  // Negative durations become 0, and fractions of a second are dropped before splitting.
  const double wholeSeconds = std::floor(std::max(totalSeconds, 0.f));
  days = ToInt(wholeSeconds / 86400);
  hours = int(std::fmod(wholeSeconds, 86400)) / 3600;
  minutes = int(std::fmod(wholeSeconds, 3600)) / 60;
  seconds = int(std::fmod(wholeSeconds, 60));
}

void GetTime(float totalSeconds, int& totalHours, int& minutes, int& seconds) {
  int unusedDays, unusedHours;
  GetTime(totalSeconds, unusedDays, unusedHours, minutes, seconds);
  totalHours = ToInt(std::max(totalSeconds, 0.f) / 3600.);
}

void GetTime(float totalSeconds, int& totalMinutes, int& seconds) {
  int unusedDays, unusedHours, unusedMinutes;
  GetTime(totalSeconds, unusedDays, unusedHours, unusedMinutes, seconds);
  totalMinutes = ToInt(std::max(totalSeconds, 0.f) / 60.);
}

std::string GetTimeString(float totalSeconds) {
  int days, hours, minutes, seconds;
  GetTime(totalSeconds, days, hours, minutes, seconds);
  // Smaller units are left out: 90061 seconds give "1D 1H".
  if (days >= 1) return FormatText("{0}D {1}H", days, hours);
  return hours < 1 ? FormatText("{0}M {1}S", minutes, seconds) : FormatText("{0}H {1}M", hours, minutes);
}

}  // namespace Function
