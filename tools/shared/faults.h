// What is wrong with the game's files, so that a tool can say so and write nothing. Every fault names a file and a
// line: who knows the node complains there (DataNode::Complain), and a loader's own words get the place that is looked
// at.
//
//   Faults faults;
//   const Curves curves = Curves::Load();   // complains by the log
//   faults.EndIfAny();
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/log.h"

// While it lives, reports that name no place get this one.
class Place {
 public:
  Place(std::string_view file, int line);
  ~Place() { now_ = before_; }
  Place(const Place&) = delete;
  static std::string Complete(std::string_view report);
  static bool IsNamedIn(std::string_view report);  // "assets/art/colors.json:12: ..."

 private:
  static inline std::string now_;
  std::string before_ = now_;
};

// Hears the log while it lives, in place of the console. Each fault counts once, with its place.
class ErrorCollector {
 public:
  explicit ErrorCollector(LogLevel least = LogLevel::Warning) : ErrorCollector(least, false) {}
  // Only those that name a file, all others go to the console: a layout that the game has yet to fill lacks more.
  static ErrorCollector OfFiles() { return ErrorCollector(LogLevel::Error, true); }
  const std::vector<std::string>& All() const { return all_; }
  void ExitIfAny() const;  // prints them, and ends the program with 1

 private:
  ErrorCollector(LogLevel least, bool ofFiles);
  std::vector<std::string> all_;
  LogListener listener_;
};
