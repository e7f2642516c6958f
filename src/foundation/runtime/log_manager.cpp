#include "foundation/runtime/log_manager.h"

#include <thread>

COMPONENT(LogManager)

void LogManager::Load() {
  listener_.reset();
  for (auto& messages : messages_) messages.clear();
  listener_ = std::make_unique<LogListener>(
      [this, mainThread = std::this_thread::get_id()](LogLevel level, std::string_view text) {
        // Messages of other threads are only written to the console.
        if (std::this_thread::get_id() != mainThread) return false;
        std::deque<std::string>& messages = messages_[level];
        messages.push_back(std::string(text) + "\n[]");  // the brackets are reserved for a stack trace
        if (messages.size() > maxMessages) messages.pop_front();
        return false;
      });
  SceneSingleton::Load();
}
