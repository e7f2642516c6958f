// Opens popups by name, for code that may not include them, since they belong to ui/. The code there sets these
// functions. Without screens, nothing opens.
//
//   OpenPopup("UIPopup_Greeting", "Ann", 3);
//
// The arguments must have exactly the types of the popup's OnEnter. So pass a std::function<void(bool)>(...), not a
// lambda. A string literal is passed as a std::string. Wrong types are not found by the compiler, only reported in the
// log.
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

struct Popups {  // set by ui/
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
inline bool IsPopupOpen(std::string_view popup) { return Popups::Get().isOpen(popup); }  // also if hidden and kept
inline int OpenPopupCount() { return Popups::Get().count(); }

// Sent when the last open popup has closed and no other has opened. Code that has to wait for popups goes on then.
inline Signal<>& PopupsClosed() {
  static Signal<> closed;
  return closed;
}

// A short message that closes by itself.
inline void ShowToast(std::string text) { OpenPopup("UIPopup_GeneralNotify", std::move(text)); }
