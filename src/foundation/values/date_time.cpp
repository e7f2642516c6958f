#include "foundation/values/date_time.h"

#include <fmt/format.h>

#include <chrono>

#include "engine/base/data.h"

using namespace std::chrono;

DateTime::Parts DateTime::GetParts() const {
  const sys_time<std::chrono::milliseconds> time{std::chrono::milliseconds(milliseconds)};
  const sys_days day = floor<days>(time);
  const year_month_day date(day);
  const hh_mm_ss clock(floor<seconds>(time - day));
  return {int(date.year()),           int(unsigned(date.month())),  int(unsigned(date.day())),
          int(clock.hours().count()), int(clock.minutes().count()), int(clock.seconds().count())};
}

DateTime DateTime::Of(const Parts& p, bool isUtc) {
  const sys_days day = year(p.year) / p.month / p.day;
  const auto time = day.time_since_epoch() + hours(p.hour) + minutes(p.minute) + seconds(p.second);
  return {duration_cast<std::chrono::milliseconds>(time).count(), isUtc};
}

std::string DateTime::ToText() const {
  const Parts p = GetParts();
  std::string text =
      fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", p.year, p.month, p.day, p.hour, p.minute, p.second);
  if (const int64_t rest = (milliseconds % 1000 + 1000) % 1000) {
    text += fmt::format(".{:03}", rest);
    text.resize(text.find_last_not_of('0') + 1);
  }
  return isUtc ? text + "Z" : text;
}

namespace {
// Reads `length` digits and one of `signs` behind them, and removes both from the text.
bool Take(std::string_view& text, size_t length, std::string_view signs, int& value) {
  if (text.size() < length) return false;
  value = 0;
  for (const char c : text.substr(0, length)) {
    if (c < '0' || c > '9') return false;
    value = value * 10 + c - '0';
  }
  text.remove_prefix(length);
  if (signs.empty()) return true;
  if (text.empty() || signs.find(text.front()) == std::string_view::npos) return false;
  text.remove_prefix(1);
  return true;
}
}  // namespace

std::optional<DateTime> DateTime::Parse(std::string_view text) {
  Parts p{};
  if (!Take(text, 4, "-", p.year) || !Take(text, 2, "-", p.month) || !Take(text, 2, "T ", p.day) ||
      !Take(text, 2, ":", p.hour) || !Take(text, 2, ":", p.minute) || !Take(text, 2, "", p.second))
    return std::nullopt;
  if (!(year(p.year) / p.month / p.day).ok() || p.hour > 23 || p.minute > 59 || p.second > 59) return std::nullopt;
  DateTime result = Of(p);
  if (!text.empty() && text.front() == '.') {
    text.remove_prefix(1);
    int digit = 0;
    for (int worth = 100; Take(text, 1, "", digit); worth /= 10) result.milliseconds += digit * worth;
  }
  if (text.empty()) return result;
  result.isUtc = true;
  if (text == "Z") return result;
  const int sign = text.front() == '+' ? 1 : -1;
  int hour = 0, minute = 0;
  if (text.front() != '+' && text.front() != '-') return std::nullopt;
  text.remove_prefix(1);
  if (!Take(text, 2, ":", hour) || !Take(text, 2, "", minute) || !text.empty()) return std::nullopt;
  result.milliseconds -= sign * (hour * 60 + minute) * int64_t(60000);
  return result;
}

bool Codec<DateTime>::Read(DateTime& value, const DataNode& node, DataStyle) {
  const std::optional<DateTime> read = node.IsText() ? DateTime::Parse(node.text) : std::nullopt;
  if (read) value = *read;
  return read.has_value();
}

void Codec<DateTime>::Write(const DateTime& value, DataWriter& writer) { writer.Text(value.ToText()); }
