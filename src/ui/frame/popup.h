// Popups are dialogs in front of the present screen. Each popup has a class and a layout, assets/layouts/popups/<class
// name>.json. The root object of the layout has the class as a component, with its settings:
//
//   {"use": "ui/popup", "UIPopup_Greeting": {"order": "PriorityHigh"},
//    "parts": {"Title": {"Label": {...}}, "Content": {"children": [
//      {"name": "txt_Name", "Label": {}},
//      {"use": "ui/button-go", "name": "Wave", "Button": {"clickName": "OnClick_Wave"}}]}}}
//
//   class UIPopup_Greeting : public UIPopup<UIPopup_Greeting> {
//    public:
//     void OnEnter(std::string name, int level = 1);  // also called if Open is called while the popup is open
//
//    private:
//     void OnClick_Wave() { Close(); }
//     WIDGET(Label, txt_Name)
//     CLICKS(OnClick_Wave)  // the click "Close" works in every popup without this
//   };
//   POPUP(UIPopup_Greeting)  // in the .cpp
//
//   UIPopup_Greeting::Open("Ann", 3);
//   OpenPopup("UIPopup_Greeting", "Ann", 3);  // also works outside the user interface
//
// Popups that differ only in their layouts share a base class, and each needs one line:
//
//   class UIPopup_Farewell : public UIPopup<UIPopup_Farewell, GreetingBase> {};  // GreetingBase : public IUIPopup
//
// A popup that is opened moves in front of all open popups, whatever their order. There are two exceptions: popups with
// the order Background stay behind all others, and popups with the order Always stay in front.
//
// The panel appears with the clip "ui/show#open", which also plays in a paused battle, and can be tapped at once. The
// back key closes a popup that has been visible for at least 0.25 seconds. If the popup is still revealing something,
// the back key first skips these animations (TrySkipAnimations).
//
// When a popup closes, it is removed from the list of open popups. Then OnExit is called, the object is hidden and
// destroyed, and Destroy is called; an override of Destroy can open the next popup. A copy of the popup stays for a
// moment and fades out (closing_animation.h). A popup may close itself in a click of its own buttons, because the
// object is freed only at the end of the frame.
#pragma once

#include <string>
#include <tuple>

#include "foundation/runtime/popups.h"
#include "foundation/runtime/singleton.h"
#include "ui/frame/ui_part.h"

#define POPUP_ORDERS(X) X(Background, 0) X(PriorityLow, 10) X(PriorityHigh, 20) X(Always, 99)
ENUM(PopupOrder, int, POPUP_ORDERS)

class IUIPopup : public UIPart {
 public:
  // ---- to override ----
  virtual void Initialize() {}  // called once, after the popup was made from its layout
  void OnEnter() {}             // called by Open, with its arguments
  virtual void OnExit() {}
  virtual void Destroy() {}  // the last step of closing, after the object was destroyed
  // Called when the player taps the close button or presses the back key.
  virtual void Close() { ForceClose(); }
  virtual bool EnableBackButton() { return backButton; }
  // Called when the player presses the back key. Skips the animations that reveal rewards. Returns false if no such
  // animation is playing; the back key then closes the popup.
  virtual bool TrySkipAnimations() { return false; }

  void ForceClose();  // closes the popup, even if an override of Close would keep it open
  bool IsOpen() const { return isOpen_; }

  // ---- settings in the layout ----
  bool addOpenPopupList = true;  // whether the popup is in the list of open popups
  bool destroy = true;     // whether closing destroys the popup's object; if false, the object is hidden and used again
  bool backButton = true;  // whether the back key closes the popup
  PopupOrder order = PopupOrder::PriorityLow;  // the popup's layer, unless a popup in a higher layer is open
  bool playOpenHaptic = true, playCloseHaptic = true;
  FIELDS(addOpenPopupList, destroy, backButton, order, playOpenHaptic, playCloseHaptic)

 protected:
  bool CallOrFindClickFunction(std::string_view functionName, const int* argumentIfCalled) override;
  static IUIPopup* MakeFromLayout(std::string_view popupName);  // logs an error and returns null if the layout is wrong
  // Shows the popup in front of the others, and adds the popup to the list of open popups.
  void ShowInFront();
  void OnShown() override;

 private:
  friend class UIPopupManager;
  bool isOpen_ = false;
  double shownAt_ = 0;                         // real seconds
  PopupOrder layer_ = PopupOrder::Background;  // the popup's present layer, see UIPopupManager::BringToFront
};

template <class T, class Base = IUIPopup>
class UIPopup : public Base {
 public:
  template <class... Arguments>
  static T* Open(Arguments&&... arguments) {  // null if the layout is missing
    if (!instance_) {
      IUIPopup* popup = IUIPopup::MakeFromLayout(TypeName<T>());
      if (!popup) return nullptr;
      instance_ = static_cast<T*>(popup);
      popup->Initialize();
    }
    T* popup = Instance();
    popup->ShowInFront();
    popup->OnEnter(std::forward<Arguments>(arguments)...);
    return popup;
  }
  static T* Instance() { return instance_.Get(); }           // null if the popup doesn't exist
  static bool GetActive() { return Instance() != nullptr; }  // also true for a hidden popup with `destroy` = false
  static void CloseIfOpen() {
    if (T* popup = Instance()) popup->ForceClose();
  }

 private:
  static inline Handle<T> instance_;
};

// ---- opening popups by name ----

// A popup class that can be opened by its name. The macro POPUP registers it.
struct PopupKind {
  std::string_view name;
  bool (*openIfArgumentsFit)(PopupArguments& arguments);  // returns false if the types of the arguments are wrong
  IUIPopup* (*instance)();
  static bool Register(const PopupKind& kind);
  static std::vector<std::string_view> Names();
};

namespace popups {
template <class Class, class... Parameters>
std::tuple<std::decay_t<Parameters>...> ParametersOf(void (Class::*)(Parameters...));

// Opens the popup T, or returns false if T::OnEnter can't be called with these arguments.
template <class T, class Parameters, size_t... index>
bool TryOpenWithArguments(PopupArguments& arguments, std::index_sequence<index...>) {
  constexpr bool isCountAccepted = requires(T & popup) {
    popup.OnEnter(std::declval<std::tuple_element_t<index, Parameters>>()...);
  };
  if constexpr (isCountAccepted) {
    const bool areTypesAccepted = (std::any_cast<std::tuple_element_t<index, Parameters>>(&arguments[index]) && ...);
    if (areTypesAccepted)
      T::Open(std::move(*std::any_cast<std::tuple_element_t<index, Parameters>>(&arguments[index]))...);
    return areTypesAccepted;
  } else {
    return false;
  }
}

// Opens the popup T, or returns false if T::OnEnter can't be called with these arguments. The number of arguments is
// only known at run time. So the function tries each possible number in turn, from 0.
template <class T, size_t triedArgumentCount = 0>
bool OpenIfArgumentsFit(PopupArguments& arguments) {
  using Parameters = decltype(ParametersOf(&T::OnEnter));
  if (arguments.size() == triedArgumentCount)
    return TryOpenWithArguments<T, Parameters>(arguments, std::make_index_sequence<triedArgumentCount>());
  if constexpr (triedArgumentCount < std::tuple_size_v<Parameters>)
    return OpenIfArgumentsFit<T, triedArgumentCount + 1>(arguments);
  else
    return false;
}
}  // namespace popups

#define POPUP(Class)                                              \
  COMPONENT(Class)                                                \
  static const bool registeredPopup##Class = PopupKind::Register( \
      {#Class, &popups::OpenIfArgumentsFit<Class>, []() -> IUIPopup* { return Class::Instance(); }});
