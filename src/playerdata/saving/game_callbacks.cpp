/*
 * Holds the shared callbacks and lets a test record their calls. A recorder swaps in fresh
 * defaults, and its destructor restores the previous callbacks and popups.
 */
#include "playerdata/saving/game_callbacks.h"

#include <memory>

GameCallbacks::GameCallbacks() {
  CheckNotificationPermissionStatus = [](const std::function<void(bool)>& onResponse) { onResponse(true); };
  CheckPermissionStatus = [] { return 1; };
}

GameCallbacks& GameCallbacks::Get() {
  static GameCallbacks callbacks;
  return callbacks;
}

CallbackRecorder::CallbackRecorder()
    : previousCallbacks_(std::make_shared<GameCallbacks>(std::exchange(GameCallbacks::Get(), GameCallbacks()))) {
  current_ = this;
  Popups::Get().open = [this](std::string_view popup, std::any arguments) {
    calls.push_back("OpenPopup(" + std::string(popup) + ")");
    // The call is still passed on to the previous function, which was copied before this one
    // replaced it.
    previousPopups_.open(popup, std::move(arguments));
  };
}

CallbackRecorder::~CallbackRecorder() {
  current_ = nullptr;
  GameCallbacks::Get() = std::move(*previousCallbacks_);
  Popups::Get() = std::move(previousPopups_);
}
