/*
 * Converts between milliseconds since 1970, calendar parts and ISO 8601 text. Parse reads the
 * parts from left to right, checks them, and lets Of build the time before it adds the fraction
 * and applies the zone. ToText goes the other way through GetParts. A text without a zone keeps
 * isUtc false, and one with a zone is converted to UTC.
 */
#include "foundation/values/date_time.h"

#include <fmt/format.h>

#include <chrono>

#include "engine/base/data.h"

using namespace std::chrono;

DateTime::Parts DateTime::GetParts() const {
  const sys_time<std::chrono::milliseconds> time{std::chrono::milliseconds(milliseconds)};
  // floor rounds down before 1970 too: -1 ms belongs to 1969-12-31, at 23:59:59. A plain cast
  // would round towards zero and give a negative time of day.
  const sys_days day = floor<days>(time);
  const year_month_day date(day);
  const hh_mm_ss clock(floor<seconds>(time - day));
  return {int(date.year()),           int(unsigned(date.month())),  int(unsigned(date.day())),
          int(clock.hours().count()), int(clock.minutes().count()), int(clock.seconds().count())};
}

DateTime DateTime::Of(const Parts& parts, bool isUtc) {
  // Nothing is checked here: February 30 would become a day in March, and hour 24 the next day.
  // Parse therefore checks the parts first.
  const sys_days day = year(parts.year) / parts.month / parts.day;
  const auto time = day.time_since_epoch() + hours(parts.hour) + minutes(parts.minute) + seconds(parts.second);
  return {duration_cast<std::chrono::milliseconds>(time).count(), isUtc};
}

std::string DateTime::ToText() const {
  const Parts parts = GetParts();
  std::string text = fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", parts.year, parts.month, parts.day, parts.hour,
                                 parts.minute, parts.second);
  // % keeps the sign, so -1 ms gives -1, then 999 after the correction, which matches the seconds
  // that GetParts rounds down.
  if (const int64_t millisecondsInSecond = (milliseconds % 1000 + 1000) % 1000) {
    text += fmt::format(".{:03}", millisecondsInSecond);
    // Cuts trailing zeros, so 250 ms is written as ".25". A digit always remains, because the
    // fraction isn't 0 here.
    text.resize(text.find_last_not_of('0') + 1);
  }
  return isUtc ? text + "Z" : text;
}

namespace {
// Reads a number and the separator after it, and removes both from `text`. Returns false if `text` begins with
// something else.
bool ConsumeNumberAndSeparator(std::string_view& text, size_t digitCount, std::string_view separators, int& number) {
  if (text.size() < digitCount) return false;
  number = 0;
  for (const char digit : text.substr(0, digitCount)) {
    if (digit < '0' || digit > '9') return false;
    number = number * 10 + digit - '0';
  }
  // The digits are gone even if the separator then turns out wrong, so a caller that gets false
  // for that reason can't try again with the same text.
  text.remove_prefix(digitCount);
  if (separators.empty()) return true;
  if (text.empty() || separators.find(text.front()) == std::string_view::npos) return false;
  text.remove_prefix(1);
  return true;
}
}  // namespace

std::optional<DateTime> DateTime::Parse(std::string_view text) {
  Parts parts{};
  // The || stops at the first part that fails, and each call continues where the last one stopped.
  // The digit counts are fixed, so "2019-1-6" is refused.
  if (!ConsumeNumberAndSeparator(text, 4, "-", parts.year) || !ConsumeNumberAndSeparator(text, 2, "-", parts.month) ||
      !ConsumeNumberAndSeparator(text, 2, "T ", parts.day) || !ConsumeNumberAndSeparator(text, 2, ":", parts.hour) ||
      !ConsumeNumberAndSeparator(text, 2, ":", parts.minute) || !ConsumeNumberAndSeparator(text, 2, "", parts.second))
    return std::nullopt;
  if (!(year(parts.year) / parts.month / parts.day).ok() || parts.hour > 23 || parts.minute > 59 || parts.second > 59)
    return std::nullopt;
  DateTime result = Of(parts);
  if (!text.empty() && text.front() == '.') {
    text.remove_prefix(1);
    int digit = 0;
    // The digits count 100, 10 and 1 ms, and later ones 0. So ".1234" adds 100 + 20 + 3 = 123 ms,
    // and extra digits are still consumed.
    for (int digitValue = 100; ConsumeNumberAndSeparator(text, 1, "", digit); digitValue /= 10)
      result.milliseconds += digit * digitValue;
  }
  if (text.empty()) return result;
  result.isUtc = true;
  if (text == "Z") return result;
  const int sign = text.front() == '+' ? 1 : -1;
  int hour = 0, minute = 0;
  if (text.front() != '+' && text.front() != '-') return std::nullopt;
  text.remove_prefix(1);
  if (!ConsumeNumberAndSeparator(text, 2, ":", hour) || !ConsumeNumberAndSeparator(text, 2, "", minute) ||
      !text.empty())
    return std::nullopt;
  // A zone ahead of UTC is subtracted: 12:00 with "+02:00" is 10:00 UTC.
  result.milliseconds -= sign * (hour * 60 + minute) * int64_t(60000);
  return result;
}

// If the node isn't a text or can't be parsed, `value` keeps its old content.
bool Codec<DateTime>::Read(DateTime& value, const DataNode& node, DataSource) {
  const std::optional<DateTime> read = node.IsText() ? DateTime::Parse(node.text) : std::nullopt;
  if (read) value = *read;
  return read.has_value();
}

void Codec<DateTime>::Write(const DateTime& value, DataWriter& writer) { writer.Text(value.ToText()); }
