// Shows how many ingredients the player has. A tap opens a bubble with the ingredients of one chapter.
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
  CurrencyType ingredient_ = CurrencyType::None;
};

class UIItem_Main_IngredientList : public UIPart {
 public:
  void Initialize();
  void OnEnter();
  void OnExit() { activeSubscriptions_.clear(); }
  void RefreshDetailList();
  Object& IngredientCountButton() const { return ingredientCountButton->Owner(); }
  void ActivePartice(CurrencyType ingredient);  // plays an effect when an ingredient has been added
  // Draws this widget and its bubble in front of all canvases with a lower order. 0 restores the original order.
  void SetCanvasOrder(int canvasOrder);

 private:
  // Shows the total number of ingredients. When it falls to 0, a tutorial or an offer may open.
  void RefreshAllIngredient();
  void SetActiveBubble();  // opens or closes the bubble
  void OnClick_Prev() { ChangeChapter(-1); }
  void OnClick_Next() { ChangeChapter(1); }
  void ChangeChapter(int direction);  // -1: previous chapter, 1: next chapter

  WIDGET(Label, txt_IngdCount)
  WIDGET(Object, go_IngredientRunOut)
  WIDGET(Object, go_IngredientBubble)
  WIDGETS(UIItem_Main_IngredientList_BubbleItem, items)
  WIDGET(Object, go_Empty)
  WIDGET(Object, go_PrevButton)
  WIDGET(Object, go_NextButton)
  WIDGET(Label, txt_Page)
  WIDGET(PassThrough, Outside)
  WIDGET(Button, ingredientCountButton)
  CLICKS(SetActiveBubble, OnClick_Prev, OnClick_Next)

  int chapter_ = 1;              // the chapter whose ingredients the bubble shows
  int originalBubbleOrder_ = 0;  // the order of the bubble's canvas before SetCanvasOrder was called
  bool canOpenBubble_ = true;
  double bubbleClosedAt_ = -1;  // the real time of the last tap outside the bubble
  std::vector<Subscription> activeSubscriptions_;
};
