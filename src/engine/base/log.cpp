/*
 * Passes each message to the registered listeners, newest first, and prints it only if none of
 * them returns true. One mutex guards both the list and the delivery of messages.
 */
#include "engine/base/log.h"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <vector>

namespace {
// Recursive, so that a callback can itself log without a deadlock.
std::recursive_mutex mutex;
std::vector<LogListener*>& Listeners() {
  // This list is never freed, because destructors may still log messages when the program ends.
  static auto& listeners = *new std::vector<LogListener*>;
  return listeners;
}
}  // namespace

LogListener::LogListener(Callback callback) : callback_(std::move(callback)) {
  std::scoped_lock lock(mutex);
  Listeners().push_back(this);
}

LogListener::~LogListener() {
  std::scoped_lock lock(mutex);
  std::erase(Listeners(), this);
}

void WriteLog(LogLevel level, std::string_view text) {
  std::scoped_lock lock(mutex);
  bool isHandledByListener = false;
  // A copy, because a callback that adds a listener would invalidate the iterators.
  const std::vector<LogListener*> listeners = Listeners();
  for (auto it = listeners.rbegin(); it != listeners.rend(); ++it) isHandledByListener |= (*it)->callback_(level, text);
  if (isHandledByListener) return;
  static constexpr EnumArray<LogLevel, const char*> prefixes({"", "warning: ", "error: "});
  std::fprintf(level == LogLevel::Log ? stdout : stderr, "%s%.*s\n", prefixes[level], int(text.size()), text.data());
}
