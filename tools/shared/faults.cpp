/*
 * Gathers what the log reports and ends the program on request if there was anything. Place holds
 * the current file and line in the static now_, and Complete puts them before reports that lack
 * them. The listener stores the results, which ExitIfAny prints in the order of their arrival.
 */
#include "tools/shared/faults.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

Place::Place(std::string_view file, int line) { now_ = fmt::format("{}:{}", file, line); }

bool Place::IsNamedIn(std::string_view report) {
  const size_t colon = report.find(':');
  if (colon == std::string_view::npos || report.substr(0, colon).find(' ') != std::string_view::npos) return false;
  // For "a.json:12: x", colon is 6 and end is 9, where the second ':' stands. "a.json:: x" is
  // refused, because end is 7, directly after the colon.
  const size_t end = report.find_first_not_of("0123456789", colon + 1);
  return end != std::string_view::npos && end > colon + 1 && report[end] == ':';
}

std::string Place::Complete(std::string_view report) {
  if (report.starts_with("Table Error!!!!!!"))  // the game's word for a row that it leaves out
    return fmt::format("{}: a row is there twice, or lacks another one: {}", now_,
                       report.substr(report.rfind(" : ") + 3));
  // Adding 2 rather than 3 keeps the blank after the colon, so the format needs none before its
  // last {}.
  if (report.starts_with("Localize Table Error"))  // and for a text that it couldn't fill in
    return fmt::format("{}: marks such as <b> and {{0}} need both ends, no blanks, and each number once:{}", now_,
                       report.substr(report.find(" : ") + 2));
  return now_.empty() || IsNamedIn(report) ? std::string(report) : fmt::format("{}: {}", now_, report);
}

ErrorCollector::ErrorCollector(LogLevel least, bool ofFiles)
    : listener_([this, least, ofFiles](LogLevel level, std::string_view text) {
        if (ofFiles && !Place::IsNamedIn(text)) return false;
        std::string fault = Place::Complete(text);
        if (level >= least && std::ranges::find(all_, fault) == all_.end()) all_.push_back(std::move(fault));
        return true;
      }) {}

void ErrorCollector::ExitIfAny() const {
  if (all_.empty()) return;
  std::fflush(stdout);
  for (const std::string& fault : all_) std::fprintf(stderr, "%s\n", fault.c_str());
  std::fputs("Nothing was written.\n", stderr);
  std::exit(1);
}
