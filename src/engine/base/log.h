// Writes messages for developers and testers to the console. After an error message, the game continues.
#pragma once

#include <fmt/format.h>

#include <functional>
#include <string>
#include <string_view>

#include "engine/base/fields.h"

#define LOG_LEVELS(X) X(Log, 0) X(Warning, 1) X(Error, 2)
ENUM(LogLevel, int, LOG_LEVELS)

void WriteLog(LogLevel level, std::string_view text);

template <class... Args>
void Log(fmt::format_string<Args...> text, Args&&... args) {
  WriteLog(LogLevel::Log, fmt::format(text, std::forward<Args>(args)...));
}
template <class... Args>
void LogWarning(fmt::format_string<Args...> text, Args&&... args) {
  WriteLog(LogLevel::Warning, fmt::format(text, std::forward<Args>(args)...));
}
template <class... Args>
void LogError(fmt::format_string<Args...> text, Args&&... args) {
  WriteLog(LogLevel::Error, fmt::format(text, std::forward<Args>(args)...));
}

// Passes every log message to `callback`, on the thread that logs the message. If `callback` returns true, the message
// isn't written to the console.
class LogListener {
 public:
  using Callback = std::function<bool(LogLevel, std::string_view)>;
  explicit LogListener(Callback callback);
  ~LogListener();
  LogListener(const LogListener&) = delete;
  LogListener& operator=(const LogListener&) = delete;

 private:
  friend void WriteLog(LogLevel, std::string_view);
  Callback callback_;
};
