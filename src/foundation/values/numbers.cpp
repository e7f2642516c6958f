#include "foundation/values/numbers.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/values/text_format.h"

namespace Function {

int ToInt(double value) {
  constexpr int minInt = std::numeric_limits<int>::min();
  return value > double(minInt) - 1 && value < -double(minInt) ? int(value) : minInt;
}

int RoundToInt(double value) { return ToInt(std::nearbyint(value)); }

std::string FormatNumber(float number) {
  const float magnitude = std::abs(number);
  if (magnitude >= 100) return FormatFixed(std::floor(number), 0);
  return RemoveTrailingZeros(FormatFixed(number, magnitude >= 10 ? 1 : 2));
}

std::string GetDaySuffix(int day) {
  const int lastDigit = day % 100 >= 11 && day % 100 <= 13 ? 0 : day % 10;
  return lastDigit == 1 ? "st" : lastDigit == 2 ? "nd" : lastDigit == 3 ? "rd" : "th";
}

void GetTime(float time, int& day, int& hour, int& min, int& sec) {
  const double seconds = std::floor(std::max(time, 0.f));
  day = ToInt(seconds / 86400);
  hour = int(std::fmod(seconds, 86400)) / 3600;
  min = int(std::fmod(seconds, 3600)) / 60;
  sec = int(std::fmod(seconds, 60));
}

void GetTime(float time, int& hour, int& min, int& sec) {
  int day;
  GetTime(time, day, hour, min, sec);
  hour = ToInt(std::max(time, 0.f) / 3600.);
}

void GetTime(float time, int& min, int& sec) {
  int day, hour;
  GetTime(time, day, hour, min, sec);
  min = ToInt(std::max(time, 0.f) / 60.);
}

std::string GetTimeString(float time) {
  int day, hour, min, sec;
  GetTime(time, day, hour, min, sec);
  if (day >= 1) return FormatText("{0}D {1}H", day, hour);
  return hour < 1 ? FormatText("{0}M {1}S", min, sec) : FormatText("{0}H {1}M", hour, min);
}

}  // namespace Function
