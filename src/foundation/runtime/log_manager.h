// Keeps the latest log messages of each log level in memory.
#pragma once

#include <deque>
#include <string>

#include "engine/base/log.h"
#include "foundation/runtime/singleton.h"

class LogManager : public SceneSingleton<LogManager> {
 public:
  void Load() override;  // starts to collect messages
  const std::deque<std::string>& Messages(LogLevel level) const { return messages_[level]; }  // oldest first

  static void DebugLog(std::string_view message) { WriteLog(LogLevel::Log, message); }
  static void DebugLogWarning(std::string_view message) { WriteLog(LogLevel::Warning, message); }
  static void DebugLogError(std::string_view message) { WriteLog(LogLevel::Error, message); }

 private:
  static constexpr size_t maxMessages = 300;  // for each level
  EnumArray<LogLevel, std::deque<std::string>> messages_;
  std::unique_ptr<LogListener> listener_;
};
