// Popups by name, for those who can't include them. They live in ui/, and the kit there answers; without screens
// nothing opens.
//
//   OpenPopup("UIPopup_Greeting", "Ann", 3);
//
// The arguments have exactly the types of its OnEnter: std::function<void(bool)>(...), not a lambda. A literal text is
// a std::string. A mismatch is only reported in the log.
#pragma once

#include <any>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/signal.h"

using PopupArguments = std::vector<std::any>;

struct Popups {  // who answers
  static Popups& Get() {
    static Popups popups;
    return popups;
  }
  std::function<void(std::string_view popup, PopupArguments arguments)> open = [](std::string_view, PopupArguments) {};
  std::function<void(std::string_view popup)> close = [](std::string_view) {};
  std::function<bool(std::string_view popup)> isOpen = [](std::string_view) { return false; };
  std::function<int()> count = [] { return 0; };

  template <class Argument>
  static std::any Wrap(Argument&& argument) {
    if constexpr (std::is_convertible_v<Argument, std::string_view>)
      return std::string(std::string_view(argument));
    else
      return std::forward<Argument>(argument);
  }
};

template <class... Arguments>
void OpenPopup(std::string_view popup, Arguments&&... arguments) {
  PopupArguments given;
  (given.push_back(Popups::Wrap(std::forward<Arguments>(arguments))), ...);
  Popups::Get().open(popup, std::move(given));
}
inline void ClosePopup(std::string_view popup) { Popups::Get().close(popup); }
inline bool IsPopupOpen(std::string_view popup) { return Popups::Get().isOpen(popup); }  // or hidden and kept
inline int OpenPopupCount() { return Popups::Get().count(); }

// The last open one has closed, and none followed it: who waits for them goes on.
inline Signal<>& PopupsClosed() {
  static Signal<> closed;
  return closed;
}

// A short message that closes by itself.
inline void ShowNotice(std::string text) { OpenPopup("UIPopup_GeneralNotify", std::move(text)); }
