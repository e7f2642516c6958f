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
//
// Modules that can't include this class use OpenPopup (foundation/runtime/popups.h). If they pass arguments, the popup
// needs an entry in the list in that file.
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
// the back key first skips these animations (TrySkipAnimations), and can close the popup after another 0.45 seconds.
//
// If a popup opens by itself, for example during a battle, the player may still be tapping something else. Then the
// buttons of the popup need `ignoresEarlyTaps` (engine/view/widgets/widget.h). During a level-up or a box, the battle
// is already paused (InGameStage::PauseUntilPlayerReacts). Other popups pause it with the base class UIPausingPopup
// (ui/screens/battle/pausing_popup.h).
//
// When a popup closes, it is removed from the list of open popups. Then OnExit is called, the object is hidden and
// destroyed, and Destroy is called; an override of Destroy can open the next popup. A copy of the popup stays for a
// moment and fades out (closing_animation.h). A popup may close itself in a click of its own buttons, because the
// object is freed only at the end of the frame.
#pragma once

#include <any>
#include <concepts>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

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
  void (*open)(std::any arguments);  // see Popups::open
  IUIPopup* (*instance)();
  bool needsArguments;

  static bool Register(const PopupKind& kind);
  static const PopupKind* Find(std::string_view name);
  static std::vector<std::string_view> Names();
};

namespace popups {
// An argument that only fits a parameter of exactly the type T, because it can't be converted to other types.
template <class T>
struct ArgumentOfType {
  template <std::same_as<T> Parameter>
  operator Parameter() const;
};

// Whether T::OnEnter has these parameters. It may have more parameters if they have default values.
template <class T, class... Parameters>
constexpr bool HasParameters(void (*)(T&, Parameters...)) {
  return requires(T & popup) { popup.OnEnter(ArgumentOfType<Parameters>()...); };
}

template <class T>
constexpr bool needsArguments = !requires(T & popup) {
  popup.OnEnter();
};

template <class T>
void Open(std::any arguments) {
  if constexpr (requires { typename PopupArguments<T>; }) {
    static_assert(HasParameters<T>(::OnEnter),
                  "OnEnter differs from the list in foundation/runtime/popups.h. Correct the parameters there, and "
                  "write them without references.");
    if (auto* values = std::any_cast<PopupArguments<T>>(&arguments))
      return std::apply([](auto&... value) { T::Open(std::move(value)...); }, *values);
  }
  if constexpr (!needsArguments<T>) T::Open();
}
}  // namespace popups

#define POPUP(Class)                                              \
  COMPONENT(Class)                                                \
  static const bool registeredPopup##Class = PopupKind::Register( \
      {#Class, &popups::Open<Class>, []() -> IUIPopup* { return Class::Instance(); }, popups::needsArguments<Class>});
