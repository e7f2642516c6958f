// The popup with the result of a battle. It shows the rewards and the damage of each hero. The player has already
// received the rewards when the popup opens.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "foundation/values/ordered_map.h"
#include "ui/frame/popup.h"
#include "ui/screens/battle/battle_summary.h"

// Loads the restaurant. Session remembers whether the player has won the battle (`isBattleWon`) and how long the battle
// lasted.
void ReturnToRestaurant(bool isBattleWon);

class UIPopup_StageResult : public IUIPopup {
 public:
  void Initialize() override;
  void OnEnter(float secondsUntilResult = 0);  // real seconds until the result is visible

  float tweenDelayTime = 0.05f;  // seconds between two rewards that appear
  FIELDS_AFTER(IUIPopup, tweenDelayTime)

 protected:
  virtual bool IsBattleWon() const = 0;

 private:
  Routine ShowResult(float secondsUntilResult);
  // Hides the result for `secondsUntilResult` seconds, so that the player first sees the end of the battle.
  Routine HideResultFor(float secondsUntilResult);
  void ShowStageNameAndHearts();
  void ShowDeckHeroes();
  bool ShowRewardsAndCheckDoubling();  // shows the rewards, and returns whether any of them can be doubled
  void StartGetItemTween();
  // Doubles the ingredients and hero stones of the battle. The player may have to watch an advert first.
  void OnClick_IngredientX2();
  void OnClick_Confirm();
  void OnClick_SkipDelays();
  WIDGET(Label, txt_StageNo)
  WIDGET(Label, txt_StageName)
  WIDGET(Label, txt_WallDefended)  // shown during the end of the battle
  WIDGETS(Object, go_Wall)
  WIDGETS(Object, go_Hearts)  // the second heart needs at least half of the wall's health, the third needs all of it
  WIDGET(Box, itemLayout)
  WIDGET(Object, itemParent)
  WIDGET(Object, go_DoubleReward)
  WIDGET(UIPopup_Item_DamageMeter, itemDamageMeter)
  WIDGETS(FigureImage, img_Heroes)
  CLICKS(OnClick_IngredientX2, OnClick_Confirm, OnClick_SkipDelays)
  std::vector<Handle<UIPopup_GameResult_Item>> items_;
  bool hasRevealStarted_ = false;
  bool isResultHidden_ = false;  // while this is true, the result is hidden
  int pendingReveals_ = 0;       // rewards that haven't appeared yet
};

class UIPopup_StageClear : public UIPopup<UIPopup_StageClear, UIPopup_StageResult> {
  bool IsBattleWon() const override { return true; }
};
class UIPopup_StageFail : public UIPopup<UIPopup_StageFail, UIPopup_StageResult> {
 public:
  void OnEnter(float secondsUntilResult = 0);
  // The x positions of widgets beside the larger pictures of a resource dungeon.
  OrderedMap<std::string, float> xPositionsInDungeon;
  FIELDS_AFTER(UIPopup_StageResult, xPositionsInDungeon)

 private:
  bool IsBattleWon() const override { return false; }
  WIDGET(Sprite, Wall)
  WIDGET(Image, DefeatPicture)  // in a resource dungeon: the laughing enemy
  WIDGET(Label, Words)
};
