// The popups for the restaurant's dishes: the menu of each chapter, the card of one dish, and the cards of new dishes.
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
  Object& InfoButton() const { return *go_InfoButton; }  // opens the card of the dish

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
  // Scrolls to the dish and returns its row. Returns null if the dish isn't on the menu of the shown chapter.
  UIPopup_FoodList_InfiniteItem* GetItem(CurrencyType food);

 private:
  void Refresh();
  void OnClick_Left() { ChangeChapter(-1); }
  void OnClick_Right() { ChangeChapter(1); }
  void ChangeChapter(int direction);  // -1: previous chapter, 1: next chapter
  WIDGET(List, recycleList)
  WIDGET(Label, txt_Title)
  WIDGET(Object, go_Prev)
  WIDGET(Object, go_Next)
  CLICKS(OnClick_Left, OnClick_Right)
  int shownChapter_ = 1;
};

// ---- cards of dishes ----

class UIPopup_NewFood_Item : public UIPart {
 public:
  void SetItem(CurrencyType food);
  void SetDim(bool dim) { go_Dim->SetActive(dim); }
  void SetPlace(Vec2 position, float scale);
  void AnimateTo(Vec2 targetPosition, float targetScale);  // like SetPlace, but with an animation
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

// Shows the cards of all new dishes as a stack. The first three cards get smaller from front to back.
class UIPopup_NewFood : public UIPopup<UIPopup_NewFood> {
 public:
  void OnEnter();

  // The difference in scale and position between a card and the card in front of it.
  float scaleChange = -0.05f;
  Vec2 positionChange{0, 70};
  FIELDS_AFTER(IUIPopup, scaleChange, positionChange)

 private:
  void OnClick_Next();
  void SetButton();
  float GetCardScale(size_t index) const { return 1 + scaleChange * GetStackDepth(index); }
  Vec2 GetCardPosition(size_t index) const { return positionChange * GetStackDepth(index); }
  // All cards behind the third card have the same position and scale as the third card.
  static float GetStackDepth(size_t index) { return float(std::min<size_t>(index, 2)); }
  WIDGET(Object, itemParent)
  WIDGET(Object, go_Next)
  WIDGET(Object, go_Close)
  CLICKS(OnClick_Next)
  std::vector<UIPopup_NewFood_Item*> cards_;  // the first card is in front
};
