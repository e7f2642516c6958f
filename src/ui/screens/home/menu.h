// The frame of the restaurant's half: five pages, of which one is seen, and the bar of buttons that leads to them.
#pragma once

#include <string>

#include "ui/frame/ui_manager.h"

#define MENU_TYPES(X) X(Shop, 0) X(Collection, 1) X(Main, 2) X(Talent, 3) X(Dungeon, 4) X(Rift, 5)
ENUM(MenuType, int, MENU_TYPES)

// A page is a class and a layout, assets/layouts/pages/<class name>.json. Every page hears of every change, so it knows
// when it is left.
class IUIOutGame_MenuPage : public UIPart {
 public:
  virtual void Initialize() = 0;  // once, when the frame is made
  virtual void Clear() = 0;
  virtual void OnEnter() {}  // the restaurant is entered
  virtual void OnExit() {}
  virtual void SetPage(MenuType focused);  // an override calls it last
  void RefreshNoti();                      // the dot of its button

  ::MenuType menuType = ::MenuType::Main;
  FIELDS(menuType)
};
template <class T>
class UIOutGame_MenuPage : public SingletonObject<T, IUIOutGame_MenuPage> {};

// One of the bar. Locked until a lesson opens its page, and while nobody has built the page. Who taps the lock is told
// when that will be.
class UIOutGame_MenuButton : public UIPart {
 public:
  void OnEnter();
  void OnExit() { heard_.clear(); }
  void OnFocus(bool direct);  // at once, or with a movement
  void OnRelease();
  void RefreshNoti();
  void RefreshLock();

  ::MenuType menuType = ::MenuType::Main;
  FIELDS(menuType)

 private:
  void OnClick_Button();
  void OnClick_Lock();
  std::string OpensWhen() const;
  WIDGET(Object, go_Selected)
  WIDGET(Object, go_Lock)
  WIDGET(Object, go_LockSign)
  WIDGET(Object, go_Noti)
  CLICKS(OnClick_Button, OnClick_Lock)
  std::vector<Subscription> heard_;
};

class UIOutGame_NavigatorController : public UIController<UIOutGame_NavigatorController> {
 public:
  void Initialize() override;
  void OnEnter() override;
  void OnExit() override;
  void OnFocusMenu(MenuType menuType, bool direct = false);
  MenuType CurrentMenuType() const { return current_; }
  UIOutGame_MenuButton* GetMenuButton(MenuType menuType) const;  // null for Rift

  // Opens the popup from which a battle starts, within three frames, unless a new level, a new dish or a tutorial comes
  // first, or the player turns to another page. To know that at once, it ends all flights of rewards.
  void OpenWayToBattle(std::function<void()> open);

 private:
  void FocusFirst();
  Routine OpenAfterTutorialCheck(std::function<void()> open);
  std::vector<IUIOutGame_MenuPage*> pages_;
  std::vector<UIOutGame_MenuButton*> buttons_;
  MenuType current_ = MenuType::Main;
  RoutineHandle opening_;
};

class UIOutGame : public UIRoot<UIOutGame> {
 public:
  void OnLoad() override;
  void OnEnter() override;
  void OnExit() override;
  void SetMenu(MenuType menuType);
  void SetActiveTouch(bool touch);  // false: the menus ignore taps for a moment

 private:
  std::vector<IUIController*> controllers_;
};

// Whether something can be done on a page: its button then has a dot. See menu_notices.cpp.
bool HasMenuBadge(MenuType menuType);
