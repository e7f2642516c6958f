/*
 * Keeps one shared set of hooks, which a HookRecorder replaces with a new set for its lifetime and
 * then puts back.
 */
#include "playerdata/saving/hooks.h"

#include <memory>

Hooks::Hooks() {
  CheckNotificationPermissionStatus = [](const std::function<void(bool)>& onResponse) { onResponse(true); };
  CheckPermissionStatus = [] { return 1; };
}

Hooks& Hooks::Get() {
  static Hooks hooks;
  return hooks;
}

HookRecorder::HookRecorder() : previousHooks_(std::make_shared<Hooks>(std::exchange(Hooks::Get(), Hooks()))) {
  current_ = this;
  // The member previousPopups_ is initialised before this body runs, so the new function can
  // forward to the old one.
  Popups::Get().open = [this](std::string_view popup, PopupArguments arguments) {
    calls.push_back("OpenPopup(" + std::string(popup) + ")");
    previousPopups_.open(popup, std::move(arguments));
  };
}

HookRecorder::~HookRecorder() {
  current_ = nullptr;
  Hooks::Get() = std::move(*previousHooks_);
  Popups::Get() = std::move(previousPopups_);
}
