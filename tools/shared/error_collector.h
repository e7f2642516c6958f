// Collects the errors in the game's files, so that a tool can report them and stop before it writes anything. Every
// error has a file and line: from the DataNode that reports it, or from the ErrorLocation that is being checked.
//
//   ErrorCollector errors;
//   const Curves curves = Curves::Load();   // logs its errors
//   errors.ExitIfAny();
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/log.h"

// While an ErrorLocation exists, its file and line are added to all errors that have none.
class ErrorLocation {
 public:
  ErrorLocation(std::string_view file, int line);
  ~ErrorLocation() { current_ = previous_; }
  ErrorLocation(const ErrorLocation&) = delete;
  static std::string AddLocation(std::string_view error);
  // Whether the error begins with a file and line, such as "assets/art/colors.json:12:".
  static bool IsIn(std::string_view error);

 private:
  static inline std::string current_;
  std::string previous_ = current_;
};

// Collects all errors and warnings of the log, which then aren't written to the console. Each error is collected only
// once.
class ErrorCollector {
 public:
  explicit ErrorCollector(LogLevel minLevel = LogLevel::Warning) : ErrorCollector(minLevel, false) {}
  // Collects only errors with a file and line. All others are written to the console. Layouts report many of them,
  // because the game has not filled them yet.
  static ErrorCollector OnlyWithLocation() { return ErrorCollector(LogLevel::Error, true); }
  const std::vector<std::string>& All() const { return errors_; }
  void ExitIfAny() const;  // if there are errors, prints them and ends the program with exit code 1

 private:
  ErrorCollector(LogLevel minLevel, bool onlyWithLocation);
  std::vector<std::string> errors_;
  LogListener listener_;
};
