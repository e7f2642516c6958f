// Collects the errors and warnings of the log, or all messages of one level, instead of writing them to the console.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/log.h"

class LoggedErrors : public std::vector<std::string> {
 public:
  explicit LoggedErrors(std::optional<LogLevel> onlyLevel = {}) : onlyLevel_(onlyLevel) {}

 private:
  std::optional<LogLevel> onlyLevel_;
  LogListener listener_{[this](LogLevel level, std::string_view text) {
    if (onlyLevel_ ? level == onlyLevel_ : level != LogLevel::Log) emplace_back(text);
    return true;
  }};
};
