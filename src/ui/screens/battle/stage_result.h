// The end of a battle: what it earned, who fought for it, and the way home. All of it is the player's already.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "foundation/values/ordered_map.h"
#include "ui/frame/popup.h"
#include "ui/screens/battle/earned.h"

// Back to the restaurant, which hands out what was earned.
void GoHome(bool isClear);

class UIPopup_StageResult : public IUIPopup {
 public:
  void Initialize() override;
  void OnEnter(float delay = 0);  // real seconds before it is seen

  float tweenDelayTime = 0.05f;  // seconds from one thing to the next
  FIELDS_AFTER(IUIPopup, tweenDelayTime)

 protected:
  virtual bool IsClear() const = 0;

 private:
  Routine Show(float delay);
  Routine Watch(float delay);
  void ShowStage();
  void ShowHeroes();
  bool ShowItems();  // whether something of it can be doubled
  void StartGetItemTween();
  void OnClick_IngredientX2();
  void OnClick_Confirm();
  void OnClick_SkipDelays();
  WIDGET(Label, txt_StageNo)
  WIDGET(Label, txt_StageName)
  WIDGET(Label, txt_Held)  // why it is won, while the field is still seen
  WIDGETS(Object, go_Wall)
  WIDGETS(Object, go_Hearts)  // how much of it is left: any, half, all
  WIDGET(Box, itemLayout)
  WIDGET(Object, itemParent)
  WIDGET(Object, go_DoubleReward)
  WIDGET(UIPopup_Item_DamageMeter, itemDamageMeter)
  WIDGETS(FigureImage, img_Heroes)
  CLICKS(OnClick_IngredientX2, OnClick_Confirm, OnClick_SkipDelays)
  std::vector<Handle<UIPopup_GameResult_Item>> items_;
  bool areItemsRevealed_ = false;
  bool isWatching_ = false;  // the end on the field
  int coming_ = 0;           // of them
};

class UIPopup_StageClear : public UIPopup<UIPopup_StageClear, UIPopup_StageResult> {
  bool IsClear() const override { return true; }
};
class UIPopup_StageFail : public UIPopup<UIPopup_StageFail, UIPopup_StageResult> {
 public:
  void OnEnter(float delay = 0);
  OrderedMap<std::string, float> placesInDungeon;  // where they stand beside the rock or the vault, which is larger
  FIELDS_AFTER(UIPopup_StageResult, placesInDungeon)

 private:
  bool IsClear() const override { return false; }
  WIDGET(Sprite, Wall)
  WIDGET(Image, Soup)  // or whoever laughs at a lost minute
  WIDGET(Label, Words)
};
