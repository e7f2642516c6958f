// The main menu of the restaurant: five pages, of which one is shown at a time, and the bar with the buttons of the
// pages.
#pragma once

#include <string>

#include "ui/frame/ui_manager.h"

#define MENU_TYPES(X) X(Shop, 0) X(Collection, 1) X(Main, 2) X(Talent, 3) X(Dungeon, 4) X(Rift, 5)
ENUM(MenuType, int, MENU_TYPES)

// Each page has a class and a layout, assets/layouts/pages/<class name>.json. SetPage is called on all pages when the
// player changes the page, so that a page also knows when it is hidden.
class IUIOutGame_MenuPage : public UIPart {
 public:
  virtual void Initialize() = 0;  // called once, when the menu is made
  virtual void Clear() = 0;
  virtual void OnEnter() {}  // called when the player enters the restaurant
  virtual void OnExit() {}
  // `focused` is the page that is shown now; an override must call this function at its end.
  virtual void SetPage(MenuType focused);
  void RefreshNoti();  // updates the badge of the page's button

  ::MenuType menuType = ::MenuType::Main;
  FIELDS(menuType)
};
template <class T>
class UIOutGame_MenuPage : public SingletonObject<T, IUIOutGame_MenuPage> {};

// A button of the bar. It is locked until the first tutorial about its page has started. A tap on a locked button shows
// what the player has to reach.
class UIOutGame_MenuButton : public UIPart {
 public:
  void OnEnter();
  void OnExit() { activeSubscriptions_.clear(); }
  void OnFocus(bool direct);  // `direct`: without an animation
  void OnRelease();
  void RefreshNoti();
  void RefreshLock();

  ::MenuType menuType = ::MenuType::Main;
  FIELDS(menuType)

 private:
  void OnClick_Button();
  void OnClick_Lock();
  std::string GetUnlockCondition() const;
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
  void OnFocusMenu(MenuType menuType, bool direct = false);
  MenuType CurrentMenuType() const { return currentMenuType_; }
  UIOutGame_MenuButton* GetMenuButton(MenuType menuType) const;  // null for Rift, which has no page

  // Calls `open`, which must open a popup in which a battle is started. If a tutorial may still start, this function
  // waits for that first, for at most three frames. It doesn't call `open` if a tutorial or popup has opened by then,
  // or if the player has changed the page. All rewards that are still flying are added to their counters at once,
  // because they can cause a tutorial.
  void OpenBattlePopup(std::function<void()> open);

 private:
  void ShowFirstPage();
  Routine OpenAfterTutorialCheck(std::function<void()> open);
  std::vector<IUIOutGame_MenuPage*> pages_;
  std::vector<UIOutGame_MenuButton*> buttons_;
  MenuType currentMenuType_ = MenuType::Main;
  RoutineHandle openingRoutine_;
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

// Whether the button of a page has a badge, because the player can do something on the page (menu_badges.cpp).
bool HasMenuBadge(MenuType menuType);
