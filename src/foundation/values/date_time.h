// A calendar date and time, in UTC or without a time zone.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/fields.h"

struct DateTime {
  int64_t milliseconds = -62135596800000;  // since 1970-01-01 00:00; the default is the start of the year 1
  bool isUtc = false;

  struct Parts {
    int year, month, day, hour, minute, second;
  };
  Parts GetParts() const;
  static DateTime Of(const Parts& parts, bool isUtc = false);

  // Returns a text such as "2026-03-01T09:30:00Z". The Z at the end means UTC. If `isUtc` is false, the text has no Z.
  std::string ToText() const;
  // Reads a text such as "2026-03-01T09:30:00Z" or "2026-03-01 09:30:00". Converts other time zones to UTC.
  static std::optional<DateTime> Parse(std::string_view text);

  friend bool operator==(const DateTime& a, const DateTime& b) { return a.milliseconds == b.milliseconds; }
  friend auto operator<=>(const DateTime& a, const DateTime& b) { return a.milliseconds <=> b.milliseconds; }
};

template <>
struct Codec<DateTime> {
  static bool Read(DateTime& value, const DataNode& node, DataSource source);
  static void Write(const DateTime& value, DataWriter& writer);
};
