// What is wrong with the game's files, so that a tool can say so and write nothing.
//
//   Faults faults;
//   const Curves curves = Curves::Load(path);   // complains by the log
//   faults.EndIfAny();
#pragma once

#include <string>
#include <vector>

#include "engine/base/log.h"

// Hears the log while it lives, in place of the console. Each fault counts once, with its place (tools/check/places.h).
class Faults {
 public:
  explicit Faults(LogLevel least = LogLevel::Warning) : Faults(least, false) {}
  // Only those that name a file, all others go to the console: a layout that the game has yet to fill lacks more.
  static Faults OfFiles() { return Faults(LogLevel::Error, true); }
  const std::vector<std::string>& All() const { return all_; }
  void EndIfAny() const;  // prints them, and ends the program with 1

 private:
  Faults(LogLevel least, bool ofFiles);
  std::vector<std::string> all_;
  LogListener listener_;
};
