#include "engine/base/log.h"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <vector>

namespace {
std::recursive_mutex mutex;
std::vector<LogListener*>& Listeners() {
  static auto& listeners = *new std::vector<LogListener*>;  // never freed: the last words come at the very end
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
  bool silent = false;
  const std::vector<LogListener*> listeners = Listeners();
  for (auto it = listeners.rbegin(); it != listeners.rend(); ++it) silent |= (*it)->callback_(level, text);
  if (silent) return;
  static constexpr PerMember<LogLevel, const char*> marks({"", "warning: ", "error: "});
  std::fprintf(level == LogLevel::Log ? stdout : stderr, "%s%.*s\n", marks[level], int(text.size()), text.data());
}
