// Opens after each new level in a battle. The player chooses one of three cards, which offer a hero, a skill or gold.
// The battle is paused, but the player can still see his heroes on the board.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/screens/battle/battle_reward.h"

class UIPopup_SkillSelect_Item : public UIBattleReward {
 public:
  void SetItem(const ::LevelUpDataInfo& info) override;

 private:
  void ShowBoard(CharacterType hero, int mergeStep);
  WIDGET(Label, nameText)
  WIDGET(FigureImage, heroFigure)
  WIDGET(Object, go_Gold)
  WIDGET(Label, txt_Gold)
  WIDGET(Object, go_Recommend)
  WIDGET(Object, Units)  // see ShowBoard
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
  void Destroy() override;  // gives the player the hero, skill or gold on the chosen card

 private:
  // Shows the cards with an animation. The player can tap a card only after the animation.
  void PlayAnimation();
  void SetEnableTouch(bool enable);
  void SetData();
  void SetRetryButton();
  void RerollAndShowOffers();
  void FlyCardToBoard();  // to the new hero on the board; cards with a skill or gold fly to the center of the board
  void OnClick_Select(int cardIndex);
  // Replaces the three cards. The player may have to watch an advert first.
  void OnClick_Retry();
  WIDGET(Object, go_Choice)  // everything except the dark background
  WIDGET(Label, subtitle)
  WIDGETS(UIPopup_SkillSelect_Item, items)
  WIDGET(Object, go_RetryButton)
  WIDGET(Object, go_RetryButtonAds)
  WIDGET(Label, txt_RetryCount)
  CLICKS(OnClick_Select, OnClick_Retry)
  bool areCardsEnabled_ = false;
  int chosenIndex_ = 0;        // the chosen card; if the popup closes without a choice, the first card is chosen
  Handle<Object> flyingCard_;  // a copy of the chosen card
  bool isHeroChosen_ = false;  // whether the chosen card is a hero
};
