// Opens popups by name. The popups belong to ui/, which most modules may not include, so the code in ui/ sets these
// functions. In programs without ui/, nothing opens.
//
//   OpenPopup("UIPopup_Greeting", "Ann", 3);
//
// The arguments must have exactly the types that the popup's OnEnter expects. So pass a std::function<void(bool)>(...),
// not a lambda. A string literal is converted to a std::string. The compiler can't find wrong types. They are only
// reported in the log when the popup opens.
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

struct Popups {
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
void OpenPopup(std::string_view popupName, Arguments&&... arguments) {
  PopupArguments wrappedArguments;
  (wrappedArguments.push_back(Popups::Wrap(std::forward<Arguments>(arguments))), ...);
  Popups::Get().open(popupName, std::move(wrappedArguments));
}
inline void ClosePopup(std::string_view popup) { Popups::Get().close(popup); }
// Whether the popup is open. Also returns true while another popup covers this popup.
inline bool IsPopupOpen(std::string_view popup) { return Popups::Get().isOpen(popup); }
inline int OpenPopupCount() { return Popups::Get().count(); }

// This signal is sent when no popup is open any more. Code that has to wait until the player has closed all popups
// listens to this signal.
inline Signal<>& PopupsClosed() {
  static Signal<> closed;
  return closed;
}

// Shows a short message that closes by itself.
inline void ShowToast(std::string text) { OpenPopup("UIPopup_GeneralNotify", std::move(text)); }
