/*
 * Turns log messages into a list of errors that can stop a tool. The listener passes messages
 * through ErrorLocation::AddLocation, which takes the location from the static current_. So an
 * ErrorLocation must exist while its file is being loaded, and ExitIfAny must run before the first
 * write.
 */
#include "tools/shared/error_collector.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

// previous_ has already copied the outer location when this body runs, so nested locations must
// end in reverse order.
ErrorLocation::ErrorLocation(std::string_view file, int line) { current_ = fmt::format("{}:{}", file, line); }

bool ErrorLocation::IsIn(std::string_view error) {
  const size_t colon = error.find(':');
  if (colon == std::string_view::npos || error.substr(0, colon).find(' ') != std::string_view::npos) return false;
  const size_t end = error.find_first_not_of("0123456789", colon + 1);
  return end != std::string_view::npos && end > colon + 1 && error[end] == ':';
}

std::string ErrorLocation::AddLocation(std::string_view error) {
  if (error.starts_with("Table Error!!!!!!"))  // the log text of the game for a row that it leaves out
    return fmt::format("{}: a row exists twice, or refers to a row that is missing: {}", current_,
                       error.substr(error.rfind(" : ") + 3));
  if (error.starts_with("Localize Table Error"))  // the log text of the game for a text whose placeholders are wrong
    return fmt::format("{}: tags such as <b> and {{0}} need both brackets, no spaces, and each number once:{}",
                       current_, error.substr(error.find(" : ") + 2));
  return current_.empty() || IsIn(error) ? std::string(error) : fmt::format("{}: {}", current_, error);
}

ErrorCollector::ErrorCollector(LogLevel minLevel, bool onlyWithLocation)
    : listener_([this, minLevel, onlyWithLocation](LogLevel level, std::string_view text) {
        if (onlyWithLocation && !ErrorLocation::IsIn(text)) return false;
        std::string error = ErrorLocation::AddLocation(text);
        // Compares after the location was added, so the same text at two lines is kept twice.
        // Messages below minLevel aren't collected, but returning true still keeps them off the
        // console.
        if (level >= minLevel && std::ranges::find(errors_, error) == errors_.end())
          errors_.push_back(std::move(error));
        return true;
      }) {}

void ErrorCollector::ExitIfAny() const {
  if (errors_.empty()) return;
  std::fflush(stdout);
  for (const std::string& error : errors_) std::fprintf(stderr, "%s\n", error.c_str());
  std::fputs("Nothing was written.\n", stderr);
  std::exit(1);
}
