// How many ingredients are in store, and a bubble that lists those of a chapter.
#pragma once

#include <vector>

#include "foundation/ids/currency_type.h"
#include "ui/frame/ui_part.h"

class UIItem_Main_IngredientList_BubbleItem : public UIPart {
 public:
  void Refresh(CurrencyType ingredient);

 private:
  void OnClick_Icon();
  WIDGET(Image, img_Icon)
  WIDGET(Label, txt_Count)
  CLICKS(OnClick_Icon)
  CurrencyType type_ = CurrencyType::None;
};

class UIItem_Main_IngredientList : public UIPart {
 public:
  void Initialize();
  void OnEnter();
  void OnExit() { heard_.clear(); }
  void RefreshDetailList();
  Object& Counter() const { return Store->Owner(); }
  void ActivePartice(CurrencyType ingredient);  // one has arrived
  void RaiseCanvas(int order);                  // above a popup, as a canvas of this order; 0 puts it back

 private:
  void RefreshAllIngredient();
  void SetActiveBubble();
  void OnClick_Prev() { Turn(-1); }
  void OnClick_Next() { Turn(1); }
  void Turn(int way);

  WIDGET(Label, txt_IngdCount)
  WIDGET(Object, go_IngredientRunOut)
  WIDGET(Object, go_IngredientBubble)
  WIDGETS(UIItem_Main_IngredientList_BubbleItem, items)
  WIDGET(Object, go_Empty)
  WIDGET(Object, go_PrevButton)
  WIDGET(Object, go_NextButton)
  WIDGET(Label, txt_Page)
  WIDGET(PassThrough, Outside)
  WIDGET(Button, Store)
  CLICKS(SetActiveBubble, OnClick_Prev, OnClick_Next)

  int chapter_ = 1, bubbleOrder_ = 0;
  bool enableActiveBubble_ = true;
  double closedAt_ = -1;
  std::vector<Subscription> heard_;
};
