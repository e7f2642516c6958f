// The main page: the restaurant is seen behind it, and its buttons lead to everything else.
//
// The code of all buttons stands in main_buttons.cpp. One table there says when each button is shown, when it has a
// dot, and which popup it opens. Buttons that show more have classes of their own in main_buttons.h.
#pragma once

#include "ui/screens/home/ingredient_list.h"
#include "ui/screens/home/menu.h"

// What a button leads to.
// clang-format off
#define MAIN_BUTTONS(X) \
  X(None, 0) X(Attendance, 1) X(Chapter, 2) X(ChapterAchievement, 3) X(CrystalJar, 4) X(Exchange, 5) X(GameStart, 6) \
  X(InfinityTower, 7) X(Inventory, 8) X(LevelUpPass, 9) X(Mail, 10) X(Quest, 11) X(RestaurantMenu, 12) X(Rift, 13) \
  X(Setting, 14) X(SpeedUp, 15)
// clang-format on
ENUM(MainButtonKind, uint8_t, MAIN_BUTTONS)

class UIOutGame_MainButton : public UIPart {
 public:
  virtual void Initialize() {}
  virtual void OnEnter();
  virtual void OnExit() { heard_.clear(); }
  virtual void SetActive(bool active);  // shown if it may be
  virtual void Refresh();               // its notice

  MainButtonKind kind = MainButtonKind::None;
  FIELDS(kind)

 protected:
  virtual void OnClick_Button();
  const struct MainButtonRule& Rule() const;
  void RefreshOn(Signal<>& signal) {
    heard_.push_back(signal.Listen([this] { Refresh(); }));
  }
  WIDGET(Object, go_Noti)
  CLICKS(OnClick_Button)
  std::vector<Subscription> heard_;
};

class UIOutGame_MenuPage_Main : public UIOutGame_MenuPage<UIOutGame_MenuPage_Main> {
 public:
  void Initialize() override;
  void OnEnter() override;
  void OnExit() override;
  void SetPage(::MenuType focused) override;

  UIItem_Main_IngredientList& IngredientList() const { return *ingredientList; }
  UIOutGame_MainButton* Button(MainButtonKind kind) const;  // null if there is none
  void SetHideUI(bool hideUI);                              // only the restaurant is left to be seen
  bool HideUI() const { return hideUI_; }

  Object* GetCurrencyTarget(CurrencyType type) const;  // null: not here
  bool ActiveParticle(CurrencyType type);              // false: not here

 private:
  void OnClick_HideUI() { SetHideUI(!hideUI_); }
  WIDGET(UIItem_Main_IngredientList, ingredientList)
  WIDGET(Object, go_RestaurantEvent)  // there is something to cook
  WIDGET(Object, go_RestaurantViewHide)
  WIDGET(Object, go_RestaurantViewBack)
  void OnClick_Bell();
  CLICKS(OnClick_HideUI, OnClick_Bell)
  std::vector<UIOutGame_MainButton*> buttons_;
  bool hideUI_ = false;
};
