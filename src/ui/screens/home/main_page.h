// The main page of the menu. It shows the restaurant and the buttons that open most popups.
//
// The code of the buttons is in main_buttons.cpp. A table there defines for each button when it is shown, when it has a
// badge, and which popup it opens. Buttons that show more than a badge have their own classes in main_buttons.h.
#pragma once

#include "ui/screens/home/ingredient_list.h"
#include "ui/screens/home/menu.h"

// The buttons of the main page, named after what they open.
// clang-format off
#define MAIN_BUTTONS(X) \
  X(None, 0) X(Attendance, 1) X(Chapter, 2) X(ChapterAchievement, 3) X(CrystalJar, 4) X(Exchange, 5) X(GameStart, 6) \
  X(InfinityTower, 7) X(Inventory, 8) X(LevelUpPass, 9) X(Mail, 10) X(Quest, 11) X(RestaurantMenu, 12) X(Rift, 13) \
  X(Setting, 14) X(SpeedUp, 15)
// clang-format on
ENUM(MainPageButtonKind, uint8_t, MAIN_BUTTONS)

class UIOutGame_MainButton : public UIPart {
 public:
  virtual void Initialize() {}
  virtual void OnEnter();
  virtual void OnExit() { activeSubscriptions_.clear(); }
  virtual void SetActive(bool active);  // shows the button only if its behavior allows it
  virtual void Refresh();               // updates the badge and whether the button is shown

  MainPageButtonKind kind = MainPageButtonKind::None;
  FIELDS(kind)

 protected:
  virtual void OnClick_Button();
  const struct MainButtonBehavior& GetBehavior() const;
  void RefreshOnSignal(Signal<>& signal) {
    activeSubscriptions_.push_back(signal.Listen([this] { Refresh(); }));
  }
  WIDGET(Object, go_Noti)
  CLICKS(OnClick_Button)
  std::vector<Subscription> activeSubscriptions_;
};

class UIOutGame_MenuPage_Main : public UIOutGame_MenuPage<UIOutGame_MenuPage_Main> {
 public:
  void Initialize() override;
  void OnEnter() override;
  void OnExit() override;
  void SetPage(::MenuType focusedMenu) override;

  UIItem_Main_IngredientList& IngredientList() const { return *ingredientList; }
  UIOutGame_MainButton* Button(MainPageButtonKind kind) const;  // null if the page has no such button
  void SetHideUI(bool hideUI);  // hides all buttons, so that only the restaurant is visible
  bool HideUI() const { return hideUI_; }

  Object* GetCurrencyTarget(CurrencyType type) const;  // null: the currency has no target on this page
  bool ActiveParticle(CurrencyType type);              // false: the currency has no effect on this page

 private:
  void OnClick_HideUI() { SetHideUI(!hideUI_); }
  WIDGET(UIItem_Main_IngredientList, ingredientList)
  WIDGET(Object, go_RestaurantEvent)  // a bell; a tap on it explains what happens in the restaurant
  WIDGET(Object, go_RestaurantViewHide)
  WIDGET(Object, go_RestaurantViewBack)
  void OnClick_Bell();
  CLICKS(OnClick_HideUI, OnClick_Bell)
  std::vector<UIOutGame_MainButton*> buttons_;
  bool hideUI_ = false;
};
