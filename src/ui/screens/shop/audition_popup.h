// The popup of the audition. The player pays to draw one of three heroes. An animation then shows which hero was drawn.
// After that, the player can draw a second hero.
#pragma once

#include "shop/hero_audition.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/screens/shop/shop_recruits.h"

class UIPopup_HeroRecruit_Special : public UIPopup<UIPopup_HeroRecruit_Special> {
 public:
  void Initialize() override;
  void OnEnter();
  void Destroy() override;
  void Close() override;  // does nothing while an animation is playing

  // Tutorials highlight these widgets.
  Object& ButtonRecruit() const { return *go_ButtonRecruit; }
  Object& CloseButton() const { return *closeButton_; }
  Object& NamePlate() const { return *go_NamePlate; }

  float spotlightTime = 5;  // the spotlight moves for at least this many seconds
  // When the player selects another multiplier, the shown numbers of cards count up or down for this many seconds.
  float changeMultiplyTime = 0.2f;
  FIELDS_AFTER(IUIPopup, spotlightTime, changeMultiplyTime)

 protected:
  void OnUpdate(float seconds) override;

 private:
  void SetSlot();
  void RefreshDropRates();
  void SetButton();
  void ShowOwnedCurrencies();
  void SetMultiplyRatio(float multiplier);  // shows how many cards the player gets with this multiplier
  void SetEnableTouch(bool enable);
  Routine ShowRecruitedHero(SpecialRecruitResult recruitResult);
  Routine PlaySpotlight(SpecialRecruitResult recruitResult);
  Routine PlayRerollAnimation();
  void OnClick_Recruit();
  // Replaces the three heroes. The player may have to pay for this.
  void OnClick_Retry();
  void OnClick_Multiply(int multiplier);
  // Claims the pity reward. If the player hasn't spent enough tickets yet, explains the reward.
  void OnClick_Pity();
  void OnClick_LevelInfo();  // shows the chances with which heroes are offered
  void OnClick_Slot(int heroNumber) { slots[size_t(heroNumber - 1)].OnClick_Slot(); }
  void OnClick_Skip() { isSkipped_ = true; }
  void OnClick_ContinueGotcha() { isTapped_ = true; }

  WIDGETS(UIAuditionHero, slots)
  WIDGETS(Image, img_Tiers)
  WIDGETS(Label, txt_Rates)
  WIDGETS(Label, txt_Counts)
  WIDGETS(Object, go_DisableMultiply)
  WIDGETS(Object, go_EnableMultiply)
  WIDGETS(UICost, balances)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Object, Board)
  WIDGET(Object, go_ButtonRecruit)
  WIDGET(Object, go_ButtonRetry)
  WIDGET(Label, txt_Recruit)
  WIDGET(UICost, RecruitPrice)
  WIDGET(UICost, RetryPrice)
  WIDGET(Image, img_PityPrice)
  WIDGET(Image, img_PityReward)
  WIDGET(Label, txt_Pity)
  WIDGET(Label, txt_PityReward)
  WIDGET(Object, go_PityFullObjects)
  WIDGET(GaugeFillAnimation, gauge_Pity)
  WIDGET(Object, Shadow)
  WIDGET(Object, go_Question)  // a text that asks which hero will be drawn
  WIDGET(Object, go_NamePlate)
  WIDGET(Label, txt_CharacterName)
  WIDGET(Label, txt_Gain)
  WIDGET(Object, go_BlockTouch)
  WIDGET(Object, go_Skip)
  CLICKS(OnClick_Recruit, OnClick_Retry, OnClick_Multiply, OnClick_Pity, OnClick_LevelInfo, OnClick_Slot, OnClick_Skip,
         OnClick_ContinueGotcha)

  Widget<Object> closeButton_{this, "CloseButton"};
  int selectedCardCountMultiplier_ = 1;
  float shownCardCountMultiplier_ = 1;  // changes smoothly to selectedCardCountMultiplier_
  std::vector<CharacterType> newHeroesForOffers_;
  bool isAnimationRunning_ = false, isSkipped_ = false, isTapped_ = false, isHeroProgressDirty_ = false;
};

// Opens when the audition reaches a new level, and compares the old and the new chances of each tier.
class UIPopup_HeroRecruit_Special_LevelUp : public UIPopup<UIPopup_HeroRecruit_Special_LevelUp> {
 public:
  void OnEnter();

 private:
  WIDGET(Label, txt_Level)
  WIDGETS(Object, go_RaisedRatios)  // this list and the following ones have an element for each tier
  WIDGETS(Label, txt_PrevRatios)
  WIDGETS(Label, txt_NextRatios)
  WIDGETS(Label, txt_SameRatios)
};
