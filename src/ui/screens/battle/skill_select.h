// Opens after each new level in a battle: the player chooses one of three cards with a hero, a skill or gold. The
// battle is paused. The board stays visible, so that the player can choose what fits.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/screens/battle/battle_reward.h"

class UIPopup_SkillSelect_Item : public UIBattleReward {
 public:
  void SetItem(const ::LevelUpDataInfo& info) override;

 private:
  void ShowBoard(CharacterType hero, int step);
  WIDGET(Label, nameText)
  WIDGET(FigureImage, heroFigure)
  WIDGET(Object, go_Gold)
  WIDGET(Label, txt_Gold)
  WIDGET(Object, go_Recommend)
  WIDGET(Object, Units)  // the same heroes on the board, and an empty slot for the new one
  WIDGETS(Box, go_SummonUnits)
  WIDGETS(FigureImage, img_SummonUnits)
  WIDGET(Box, go_Next)
  WIDGET(FigureImage, img_Merged)
  WIDGET(Object, go_PlusOne)
  WIDGET(Object, go_Third)
};

class UIPopup_SkillSelect : public UIPopup<UIPopup_SkillSelect> {
 public:
  void Initialize() override;
  void OnEnter();
  void OnExit() override;
  void Destroy() override;

 private:
  // Shows the cards with an animation. They can't be tapped before its end, because the player may still be tapping the
  // battlefield.
  void PlayAnimation();
  void SetEnableTouch(bool enable) { areCardsEnabled_ = enable; }
  void SetData();
  void SetRetryButton();
  void Reroll();
  void FlyCardToTarget();  // moves the chosen card to the new hero on the board, or to the middle for skills and gold
  void OnClick_Select(int card);
  void OnClick_Retry();
  WIDGET(Object, go_Choice)  // everything except the dark background
  WIDGET(Label, Sub)
  WIDGETS(UIPopup_SkillSelect_Item, items)
  WIDGET(Object, go_RetryButton)
  WIDGET(Object, go_RetryButtonAds)
  WIDGET(Label, txt_RetryCount)
  CLICKS(OnClick_Select, OnClick_Retry)
  bool areCardsEnabled_ = false;
  int chosenIndex_ = 0;        // the chosen card; the first one if the popup closes without a choice
  Handle<Object> flyingCard_;  // a copy of the chosen card
  bool isHeroChosen_ = false;  // whether the chosen card is a hero
};
