// The audition. The player pays, and a light wanders over three lids until it stays with one: the hero below it was
// drawn, and granted, before the lids fell. A second one can follow, then others come to the stage. While something is
// shown the popup can't be closed; a tap leads on.
#pragma once

#include "shop/audition.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/screens/shop/shop_recruits.h"

class UIPopup_HeroRecruit_Special : public UIPopup<UIPopup_HeroRecruit_Special> {
 public:
  void Initialize() override;
  void OnEnter();
  void Destroy() override;
  void Close() override;

  // For lessons.
  Object& ButtonRecruit() const { return *go_ButtonRecruit; }
  Object& CloseButton() const { return *closeButton_; }
  Object& NamePlate() const { return *go_NamePlate; }

  float spotlightTime = 5;          // seconds that the light wanders at least
  float changeMultiplyTime = 0.2f;  // in which the numbers of cards follow the choice
  FIELDS_AFTER(IUIPopup, spotlightTime, changeMultiplyTime)

 protected:
  void Frame(float seconds) override;

 private:
  void SetSlot();
  void RefreshDropRates();
  void SetButton();
  void SetPurse();
  void SetMultiplyRatio(float ratio);
  void SetEnableTouch(bool enable);
  Routine ShowPick(SpecialRecruitPick pick);
  Routine Wander(SpecialRecruitPick pick);
  Routine ShowReroll();
  void OnClick_Recruit();
  void OnClick_Retry();
  void OnClick_Multiply(int mul);
  void OnClick_Pity();
  void OnClick_LevelInfo();
  void OnClick_Slot(int no) { slots[size_t(no - 1)].OnClick_Slot(); }
  void OnClick_Skip() { isSkipped_ = true; }
  void OnClick_ContinueGotcha() { isTapped_ = true; }

  WIDGETS(UIShopPerformer, slots)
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
  WIDGET(Object, go_Question)
  WIDGET(Object, go_NamePlate)
  WIDGET(Label, txt_CharacterName)
  WIDGET(Label, txt_Gain)
  WIDGET(Object, go_BlockTouch)
  WIDGET(Object, go_Skip)
  CLICKS(OnClick_Recruit, OnClick_Retry, OnClick_Multiply, OnClick_Pity, OnClick_LevelInfo, OnClick_Slot, OnClick_Skip,
         OnClick_ContinueGotcha)

  Widget<Object> closeButton_{this, "CloseButton"};
  int cardCountMultiply_ = 1;
  float shownMultiply_ = 1;
  std::vector<CharacterType> newHeroes_;
  bool closeLock_ = false, isSkipped_ = false, isTapped_ = false, haveGrown_ = false;
};

// Better heroes come from now on: their chances before and after.
class UIPopup_HeroRecruit_Special_LevelUp : public UIPopup<UIPopup_HeroRecruit_Special_LevelUp> {
 public:
  void OnEnter();

 private:
  WIDGET(Label, txt_Level)
  WIDGETS(Object, go_Grown)  // these by tier
  WIDGETS(Label, txt_PrevRatios)
  WIDGETS(Label, txt_NextRatios)
  WIDGETS(Label, txt_SameRatios)
};
