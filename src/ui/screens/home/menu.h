// The main menu of the restaurant. It has five pages, and a bar with a button for each page. Only one page is shown at
// a time.
#pragma once

#include <string>

#include "ui/frame/ui_manager.h"

#define MENU_TYPES(X) X(Shop, 0) X(Collection, 1) X(Main, 2) X(Talent, 3) X(Dungeon, 4) X(Rift, 5)
ENUM(MenuType, int, MENU_TYPES)

// A page of the menu. Its layout is assets/layouts/pages/<class name>.json.
class IUIOutGame_MenuPage : public UIPart {
 public:
  virtual void Initialize() = 0;  // called once, when the menu is made
  virtual void Clear() = 0;
  virtual void OnEnter() {}  // called when the player enters the restaurant
  virtual void OnExit() {}
  // Called on all pages when the player opens the page `focusedMenu`. Overrides must call the base function.
  virtual void SetPage(MenuType focusedMenu);
  void RefreshNoti();  // updates the badge of the page's button

  ::MenuType menuType = ::MenuType::Main;
  FIELDS(menuType)
};
template <class T>
class UIOutGame_MenuPage : public SingletonObject<T, IUIOutGame_MenuPage> {};

// A button in the menu's bar. A tutorial unlocks the button. A tap on a locked button shows how to unlock it.
class UIOutGame_MenuButton : public UIPart {
 public:
  void OnEnter();
  void OnExit() { activeSubscriptions_.clear(); }
  void OnFocus(bool skipAnimation);
  void OnRelease();  // shows the button as not selected, because another page is open
  void RefreshNoti();
  void RefreshLock();

  ::MenuType menuType = ::MenuType::Main;
  FIELDS(menuType)

 private:
  void OnClick_Button();
  void OnClick_Lock();
  std::string GetUnlockConditionText() const;
  WIDGET(Object, go_Selected)
  WIDGET(Object, go_Lock)
  WIDGET(Object, go_LockSign)
  WIDGET(Object, go_Noti)
  CLICKS(OnClick_Button, OnClick_Lock)
  std::vector<Subscription> activeSubscriptions_;
};

class UIOutGame_NavigatorController : public UIController<UIOutGame_NavigatorController> {
 public:
  void Initialize() override;
  void OnEnter() override;
  void OnExit() override;
  // Opens a page of the menu. A tutorial or an offer may open too.
  void OnFocusMenu(MenuType menuType, bool skipAnimation = false);
  MenuType CurrentMenuType() const { return currentMenuType_; }
  UIOutGame_MenuButton* GetMenuButton(MenuType menuType) const;  // null for Rift, which has no page

  // Calls `openPopup` to open the popup of a battle. Doesn't call it if a tutorial or another popup opens first.
  void OpenPopupUnlessTutorialStarts(std::function<void()> openPopup);

 private:
  void ShowStartPage();
  Routine WaitForTutorialsAndOpenPopup(std::function<void()> openPopup);
  std::vector<IUIOutGame_MenuPage*> pages_;
  std::vector<UIOutGame_MenuButton*> buttons_;
  MenuType currentMenuType_ = MenuType::Main;
  RoutineHandle popupOpeningRoutine_;
};

class UIOutGame : public UIRoot<UIOutGame> {
 public:
  void OnLoad() override;
  void OnEnter() override;
  void OnExit() override;
  void SetMenu(MenuType menuType);
  void SetActiveTouch(bool touch);  // false: the menu ignores taps

 private:
  std::vector<IUIController*> controllers_;
};

// Returns whether the page's button has a badge. The rules of the badges are in menu_badges.cpp.
bool HasMenuBadge(MenuType menuType);
