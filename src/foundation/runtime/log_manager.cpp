#include "foundation/runtime/log_manager.h"

#include <thread>

COMPONENT(LogManager)

void LogManager::Load() {
  listener_.reset();
  for (auto& messages : messages_) messages.clear();
  listener_ =
      std::make_unique<LogListener>([this, main = std::this_thread::get_id()](LogLevel level, std::string_view text) {
        if (std::this_thread::get_id() != main) return false;  // from other threads: console only
        std::deque<std::string>& messages = messages_[level];
        messages.push_back(std::string(text) + "\n[]");  // the brackets are the place for a stack trace
        if (messages.size() > logCount) messages.pop_front();
        return false;
      });
  SceneSingleton::Load();
}
