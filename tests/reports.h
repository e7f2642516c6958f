// What the game reports while this lives: errors and warnings, or only one kind of message. None reaches the console.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/log.h"

class Reports : public std::vector<std::string> {
 public:
  explicit Reports(std::optional<LogLevel> only = {}) : only_(only) {}

 private:
  std::optional<LogLevel> only_;
  LogListener listener_{[this](LogLevel level, std::string_view text) {
    if (only_ ? level == only_ : level != LogLevel::Log) emplace_back(text);
    return true;
  }};
};
