// The page of the three talents. They are raised one level at a time; whenever all three have completed ten more, a
// chest opens.
#pragma once

#include "playerdata/rules/talents.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/screens/home/menu.h"

// One talent and the button that raises it.
class UIItem_TalentUpgradeSlot : public UIPart {
 public:
  void Refresh(int maxLv);  // it can be raised up to there

  ::TalentUpgradeType TalentUpgradeType{};
  FIELDS(TalentUpgradeType)

 private:
  void OnClick_Upgrade();
  WIDGET(Object, go_Enable)
  WIDGET(Object, go_Max)
  WIDGET(Object, go_Wait)  // for the other two
  WIDGET(Label, txt_Level)
  WIDGET(Label, txt_Value)
  WIDGET(Label, txt_NextValue)
  WIDGET(UICost, Price)
  CLICKS(OnClick_Upgrade)
};

// A chest, or the mark that it was opened.
class UIItem_Talent_RewardItem : public UIPart {
 public:
  void Initialize(int step, int maxLv);  // opened: those before maxLv
  int Step = 0;

 private:
  void OnClick_Chest();
  WIDGET(Object, go_Complete)
  WIDGET(Object, go_RewardBox)
  WIDGETS(Label, txt_StepNo)
  CLICKS(OnClick_Chest)
};

// The way from the last chest to the next one.
class UIItem_Talent_Reward : public UIPart {
 public:
  void Initialize(std::function<void()> full);  // told when it has filled up before the player's eyes
  void Refresh();                               // as it is now
  void SetGauge(float progress) { gaugeAnimation->SetTarget(progress, false); }
  void MoveOn();  // the next chest comes

 private:
  void SetLevel();
  WIDGETS(UIItem_Talent_RewardItem, items)
  WIDGET(GaugeFillAnimation, gaugeAnimation)
  WIDGET(Label, txt_Progress)
  WIDGET(Label, txt_Rewards)
};

class UIOutGame_MenuPage_Talent : public UIOutGame_MenuPage<UIOutGame_MenuPage_Talent> {
 public:
  void Initialize() override;
  void OnEnter() override { Refresh(); }
  void SetPage(::MenuType focused) override;
  void Refresh();
  void Raise(TalentUpgradeType type);

 protected:
  void OnHidden() override;

 private:
  void ShowReward();
  void EndReward();
  WIDGET(Label, txt_UnlockDesc)
  WIDGET(Label, txt_HPValue)
  WIDGET(UIItem_Talent_Reward, talentReward)
  WIDGETS(UIItem_TalentUpgradeSlot, talentSlots)
  TalentUpgradeResult reward_;  // of the chest that opens now: the player's already, but not shown yet
};
