// The restaurant's dishes: the menu of each chapter, one dish as a card, and the cards of those that were just learnt.
#pragma once

#include "engine/view/tween.h"
#include "engine/view/widgets/list.h"
#include "foundation/ids/currency_type.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/currency_cell.h"

struct TableFoodData;

// ---- the menu ----

class UIPopup_FoodList_InfiniteItem : public UIPart {
 public:
  void UpdateData(CurrencyType foodID);
  CurrencyType FoodID = CurrencyType::None;
  Object& InfoButton() const { return *go_InfoButton; }  // for lessons

 private:
  void OnClick_Info();
  WIDGET(Object, go_Available)
  WIDGET(Object, go_Undiscovered)
  WIDGET(Object, go_NotiNew)
  WIDGET(Object, go_InfoButton)
  WIDGET(Image, img_FoodIcon)
  WIDGET(Label, txt_Name)
  WIDGET(UICurrency, value)
  CLICKS(OnClick_Info)
};

class UIPopup_FoodList : public UIPopup<UIPopup_FoodList> {
 public:
  void Initialize() override;
  void OnEnter();
  void OnExit() override;
  void RefreshItem() { recycleList->Refresh(); }
  UIPopup_FoodList_InfiniteItem* GetItem(CurrencyType food);  // scrolls there; null if this chapter hasn't got it

 private:
  void Refresh();
  void OnClick_Left() { Turn(-1); }
  void OnClick_Right() { Turn(1); }
  void Turn(int way);
  WIDGET(List, recycleList)
  WIDGET(Label, txt_Title)
  WIDGET(Object, go_Prev)
  WIDGET(Object, go_Next)
  CLICKS(OnClick_Left, OnClick_Right)
  int chapter_ = 1;
};

// ---- cards ----

class UIPopup_NewFood_Item : public UIPart {
 public:
  void SetItem(CurrencyType food);
  void SetDim(bool dim) { go_Dim->SetActive(dim); }
  void SetPlace(Vec2 position, float scale);
  void Glide(Vec2 position, float scale);
  const TableFoodData* Data = nullptr;

 private:
  WIDGET(Label, txt_FoodName)
  WIDGET(Label, txt_FoodDiscription)
  WIDGET(Label, txt_FoodSignature)
  WIDGET(Image, img_FoodIcon)
  WIDGET(Object, go_Dim)
};

class UIPopup_FoodInfo : public UIPopup<UIPopup_FoodInfo> {
 public:
  void OnEnter(CurrencyType food);
  void OnExit() override;

 private:
  WIDGET(UIPopup_NewFood_Item, item)
  WIDGET(UICurrency, ingredient)
  WIDGET(UICurrency, price)
};

// A pile of them: the next one peeks out behind.
class UIPopup_NewFood : public UIPopup<UIPopup_NewFood> {
 public:
  void OnEnter();

  float scaleChange = -0.05f;  // from one card to the next
  Vec2 positionChange{0, 70};
  FIELDS_AFTER(IUIPopup, scaleChange, positionChange)

 private:
  void OnClick_Next();
  void SetButton();
  float ScaleOf(size_t place) const { return 1 + scaleChange * Depth(place); }
  Vec2 PositionOf(size_t place) const { return positionChange * Depth(place); }
  static float Depth(size_t place) { return float(std::min<size_t>(place, 2)); }  // all others lie behind the third
  WIDGET(Object, itemParent)
  WIDGET(Object, go_Next)
  WIDGET(Object, go_Close)
  CLICKS(OnClick_Next)
  std::vector<UIPopup_NewFood_Item*> items_;  // the first lies on top
};
