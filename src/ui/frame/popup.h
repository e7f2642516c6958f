// Popups: dialogs above the present screen. Each is a class and a layout, assets/layouts/popups/<class name>.json,
// whose root carries the class with its settings:
//
//   {"use": "ui/popup", "UIPopup_Greeting": {"order": "PriorityHigh"},
//    "parts": {"Title": {"Label": {...}}, "Content": {"children": [...]}}}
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
// Several that differ only in their layouts share a class, and have one line each:
//
//   class UIPopup_Farewell : public UIPopup<UIPopup_Farewell, GreetingBase> {};  // GreetingBase : public IUIPopup
//
// What opens lies in front, also when it was open already, or when it was opened from a popup of a higher order. Only
// that of the order Background stays behind all others.
//
// Its panel comes by "ui/show#open", also in a paused battle, and can be tapped at once; the back key closes it once it
// was seen. Closing leaves the list of open popups, then calls OnExit, hides and destroys the object, and calls Destroy
// for whatever is to follow; only a picture of it lingers (farewell.h). It may happen inside one of its own clicks: the
// object is only freed at the end of the frame.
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
  virtual void Initialize() {}  // once, when it was made
  void OnEnter() {}             // with the arguments of Open
  virtual void OnExit() {}
  virtual void Destroy() {}            // the last step of closing; its object is gone already, unless it is kept
  virtual void Close() { Dismiss(); }  // by its buttons and the back key: an override may refuse or add something
  virtual bool EnableBackButton() { return backButton; }

  void Dismiss();  // closes it in any case
  bool IsOpen() const { return isOpen_; }

  // ---- settings, in its layout ----
  bool addOpenPopupList = true;                // counts as open: the back key, lessons and the battle heed it
  bool destroy = true;                         // by closing; otherwise it is only hidden, and opens again as it was
  bool backButton = true;                      // the back key closes it
  PopupOrder order = PopupOrder::PriorityLow;  // it lies in this layer, or in that of the open popup in front
  bool playOpenHaptic = true, playCloseHaptic = true;
  FIELDS(addOpenPopupList, destroy, backButton, order, playOpenHaptic, playCloseHaptic)

 protected:
  bool AnswerClick(std::string_view click, const int* argument) override;
  static IUIPopup* Build(std::string_view name);  // null, with a report, if it has no layout
  void Enter();
  void Shown() override;

 private:
  friend class UIPopupManager;
  bool isOpen_ = false;
  double shownAt_ = 0;                         // real seconds
  PopupOrder layer_ = PopupOrder::Background;  // where it lies now
};

template <class T, class Base = IUIPopup>
class UIPopup : public Base {
 public:
  template <class... Arguments>
  static T* Open(Arguments&&... arguments) {  // null if its layout is missing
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
  static bool GetActive() { return Instance() != nullptr; }  // open, or hidden and kept
  static void CloseIfOpen() {
    if (T* popup = Instance()) popup->Dismiss();
  }

 private:
  static inline Handle<T> instance_;
};

// ---- from here on: how popups are found by name ----

struct PopupKind {
  std::string_view name;
  bool (*open)(PopupArguments& arguments);  // false if they don't fit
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
