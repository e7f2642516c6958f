/*
 * Copies log messages into one list per level, through a listener that Load installs.
 */
#include "foundation/runtime/log_manager.h"

#include <thread>

COMPONENT(LogManager)

void LogManager::Load() {
  // Ends an earlier listener first, so it can't add messages to the lists while they are cleared.
  listener_.reset();
  for (auto& messages : messages_) messages.clear();
  const auto storeMessage = [this, mainThread = std::this_thread::get_id()](LogLevel level, std::string_view text) {
    constexpr bool isHiddenFromConsole = false;
    const bool isOnMainThread = std::this_thread::get_id() == mainThread;
    // The lists have no lock, so only the thread that called Load may write to them.
    if (!isOnMainThread) return isHiddenFromConsole;
    constexpr std::string_view emptyStackTrace = "\n[]";
    std::deque<std::string>& messages = messages_[level];
    messages.push_back(std::string(text) + std::string(emptyStackTrace));
    if (messages.size() > maxMessages) messages.pop_front();
    return isHiddenFromConsole;
  };
  listener_ = std::make_unique<LogListener>(storeMessage);
  SceneSingleton::Load();
}
