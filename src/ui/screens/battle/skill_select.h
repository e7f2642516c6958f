// A level in battle: the player takes one of three gains. Field and time stand still, and the board stays in sight,
// since it decides what fits.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/screens/battle/gain.h"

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
  WIDGET(Object, Units)  // those of his kind that stand on the board, and the place of the new one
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
  // The cards come. Until they lie there they can't be taken, so that no tap that was meant for the field hits one.
  void PlayAnimation();
  void SetEnableTouch(bool enable) { enableTouch_ = enable; }
  void SetData();
  void SetRetryButton();
  void Reroll();
  void Drop();  // the taken card, onto what it is for
  void OnClick_Select(int card);
  void OnClick_Retry();
  WIDGET(Object, go_Choice)  // all but the dark
  WIDGET(Label, Sub)
  WIDGETS(UIPopup_SkillSelect_Item, items)
  WIDGET(Object, go_RetryButton)
  WIDGET(Object, go_RetryButtonAds)
  WIDGET(Label, txt_RetryCount)
  CLICKS(OnClick_Select, OnClick_Retry)
  bool enableTouch_ = false;
  int picked_ = 0;           // also when something else than a tap closes it
  Handle<Object> dropping_;  // the picture of a card that was tapped
  bool isHero_ = false;      // what that one brings
};
