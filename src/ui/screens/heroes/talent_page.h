// The menu page of the three talents. The player upgrades them one level at a time. Whenever all three have completed
// another ten levels, a chest opens.
#pragma once

#include "playerdata/rules/talents.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/screens/home/menu.h"

// One talent, with the button that upgrades it.
class UIItem_TalentUpgradeSlot : public UIPart {
 public:
  void Refresh(int maxLv);  // `maxLv` is the highest level that the talent can have now

  ::TalentUpgradeType TalentUpgradeType{};
  FIELDS(TalentUpgradeType)

 private:
  void OnClick_Upgrade();
  WIDGET(Object, go_Enable)
  WIDGET(Object, go_Max)
  WIDGET(Object, go_Wait)  // shown while the other talents have to catch up first
  WIDGET(Label, txt_Level)
  WIDGET(Label, txt_Value)
  WIDGET(Label, txt_NextValue)
  WIDGET(UICost, Price)
  CLICKS(OnClick_Upgrade)
};

// A chest of the row, or a sign that it was opened.
class UIItem_Talent_RewardItem : public UIPart {
 public:
  void Initialize(int step, int maxLv);  // the chest counts as opened if its step is below `maxLv`
  int Step = 0;

 private:
  void OnClick_Chest();
  WIDGET(Object, go_Complete)
  WIDGET(Object, go_RewardBox)
  WIDGETS(Label, txt_StepNo)
  CLICKS(OnClick_Chest)
};

// The progress from the last opened chest to the next one, and the row of chests.
class UIItem_Talent_Reward : public UIPart {
 public:
  void Initialize(std::function<void()> onFull);  // `onFull` is called when the gauge's animation reaches its end
  void Refresh();                                 // shows the present progress without an animation
  void SetGauge(float progress) { gaugeAnimation->SetTarget(progress, false); }
  void ShowNextChest();  // with an animation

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
  void Upgrade(TalentUpgradeType type);

 protected:
  void OnHidden() override;

 private:
  void ShowReward();
  void EndReward();
  WIDGET(Label, txt_UnlockDesc)
  WIDGET(Label, txt_HPValue)
  WIDGET(UIItem_Talent_Reward, talentReward)
  WIDGETS(UIItem_TalentUpgradeSlot, talentSlots)
  TalentUpgradeResult openingChest_;  // the rewards of a chest that opens now; granted, but not shown yet
};
