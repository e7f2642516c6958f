// Popups: dialogs above the present screen. Each has a class and a layout, assets/layouts/popups/<class name>.json. The
// root of the layout has the class as a component, with its settings:
//
//   {"use": "ui/popup", "UIPopup_Greeting": {"order": "PriorityHigh"},
//    "parts": {"Title": {"Label": {...}}, "Content": {"children": [
//      {"name": "txt_Name", "Label": {}},
//      {"use": "ui/button-go", "name": "Wave", "Button": {"click": "OnClick_Wave"}}]}}}
//
//   class UIPopup_Greeting : public UIPopup<UIPopup_Greeting> {
//    public:
//     void OnEnter(std::string name, int level = 1);  // fills it; also when it is opened again while it is open
//
//    private:
//     void OnClick_Wave() { Close(); }
//     WIDGET(Label, txt_Name)
//     CLICKS(OnClick_Wave)  // "Close" works in every popup
//   };
//   POPUP(UIPopup_Greeting)  // in the .cpp
//
//   UIPopup_Greeting::Open("Ann", 3);
//   OpenPopup("UIPopup_Greeting", "Ann", 3);  // the same by name, see foundation/runtime/popups.h
//
// Popups that only differ in their layouts share a base class, and need one line each:
//
//   class UIPopup_Farewell : public UIPopup<UIPopup_Farewell, GreetingBase> {};  // GreetingBase : public IUIPopup
//
// A popup that is opened is in front, also if it was open already, or was opened from a popup with a higher order.
// There are two exceptions: popups with the order Background stay behind all others, and those with Always in front.
//
// The panel appears with the clip "ui/show#open", also in a paused battle, and can be tapped at once. The back key
// closes it once it was visible for 0.25 seconds and has revealed everything (TrySkipAnimations). Closing does this, in
// order: it removes the popup from the list of open ones, calls OnExit, hides and destroys the object, and calls
// Destroy, for what is to follow. Only a picture of it stays for a moment (farewell.h). A popup may close itself in one
// of its own clicks, since the object is freed only at the end of the frame.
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
  virtual void Initialize() {}  // called once, after it was made
  void OnEnter() {}             // called with the arguments of Open
  virtual void OnExit() {}
  virtual void Destroy() {}            // the last step of closing, when the object is destroyed
  virtual void Close() { Dismiss(); }  // called by its buttons and the back key; an override may refuse or do more
  virtual bool EnableBackButton() { return backButton; }
  // For popups that reveal a random result: shows all of it at once, or returns false if that has happened already. The
  // back key calls this first, so that the player doesn't miss the result.
  virtual bool TrySkipAnimations() { return false; }

  void Dismiss();  // always closes it
  bool IsOpen() const { return isOpen_; }

  // ---- settings, in its layout ----
  bool addOpenPopupList = true;                // counts as open for the back key, lessons and the battle
  bool destroy = true;                         // when it closes; if false, it is only hidden, and used again
  bool backButton = true;                      // the back key closes it
  PopupOrder order = PopupOrder::PriorityLow;  // its layer, or that of the open popup in front if that is higher
  bool playOpenHaptic = true, playCloseHaptic = true;
  FIELDS(addOpenPopupList, destroy, backButton, order, playOpenHaptic, playCloseHaptic)

 protected:
  bool HandleClick(std::string_view click, const int* argument) override;
  static IUIPopup* Build(std::string_view name);  // null, with a report, if there is no layout
  void Enter();
  void OnShown() override;

 private:
  friend class UIPopupManager;
  bool isOpen_ = false;
  double shownAt_ = 0;                         // real seconds
  PopupOrder layer_ = PopupOrder::Background;  // its present layer
};

template <class T, class Base = IUIPopup>
class UIPopup : public Base {
 public:
  template <class... Arguments>
  static T* Open(Arguments&&... arguments) {  // null if there is no layout
    if (!instance_) {
      IUIPopup* made = IUIPopup::Build(TypeName<T>());
      if (!made) return nullptr;
      instance_ = static_cast<T*>(made);
      made->Initialize();
    }
    T* popup = Instance();
    popup->Enter();
    popup->OnEnter(std::forward<Arguments>(arguments)...);
    return popup;
  }
  static T* Instance() { return instance_.Get(); }           // null while there is none
  static bool GetActive() { return Instance() != nullptr; }  // open, or hidden but kept
  static void CloseIfOpen() {
    if (T* popup = Instance()) popup->Dismiss();
  }

 private:
  static inline Handle<T> instance_;
};

// ---- from here on: how popups are found by name ----

struct PopupKind {
  std::string_view name;
  bool (*open)(PopupArguments& arguments);  // false if the arguments don't fit
  IUIPopup* (*instance)();
  static bool Register(const PopupKind& kind);
  static std::vector<std::string_view> Names();
};

namespace popups {
template <class Class, class... Parameters>
std::tuple<std::decay_t<Parameters>...> ParametersOf(void (Class::*)(Parameters...));

template <class T, class Parameters, size_t... index>
bool Open(PopupArguments& arguments, std::index_sequence<index...>) {
  if constexpr (requires(T & popup) { popup.OnEnter(std::declval<std::tuple_element_t<index, Parameters>>()...); }) {
    if (!(std::any_cast<std::tuple_element_t<index, Parameters>>(&arguments[index]) && ...)) return false;
    T::Open(std::move(*std::any_cast<std::tuple_element_t<index, Parameters>>(&arguments[index]))...);
    return true;
  } else {
    return false;
  }
}

template <class T, size_t count = 0>
bool OpenByName(PopupArguments& arguments) {
  using Parameters = decltype(ParametersOf(&T::OnEnter));
  if (arguments.size() == count) return Open<T, Parameters>(arguments, std::make_index_sequence<count>());
  if constexpr (count < std::tuple_size_v<Parameters>)
    return OpenByName<T, count + 1>(arguments);
  else
    return false;
}
}  // namespace popups

#define POPUP(Class)                         \
  COMPONENT(Class)                           \
  static const bool registeredPopup##Class = \
      PopupKind::Register({#Class, &popups::OpenByName<Class>, []() -> IUIPopup* { return Class::Instance(); }});
