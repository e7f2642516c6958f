// The menu page of the three talents. A chest opens each time all three talents have gained another ten levels.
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

// One chest in the row of chests. It is closed or marked as opened.
class UIItem_Talent_RewardItem : public UIPart {
 public:
  void Initialize(int chestNo, int nextChestNo);  // shows the chests before `nextChestNo` as opened
  int Step = 0;                                   // the number of the chest, from 1

 private:
  void OnClick_Chest();  // shows the rewards in the chest, but doesn't open it
  WIDGET(Object, go_Complete)
  WIDGET(Object, go_RewardBox)
  WIDGETS(Label, txt_StepNo)
  CLICKS(OnClick_Chest)
};

// Shows the player's progress to the next chest, and a row of chests.
class UIItem_Talent_Reward : public UIPart {
 public:
  void Initialize(std::function<void()> onGaugeFull);  // `onGaugeFull` is called when the progress bar is full
  void Refresh();                                      // shows the current progress without an animation
  void SetGauge(float progress) { gaugeAnimation->SetTarget(progress, withAnimation); }
  void ShowNextChest();  // moves on to the next chest, with an animation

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
  void SetPage(::MenuType focusedMenu) override;
  void Refresh();
  void Upgrade(TalentUpgradeType type);

 protected:
  void OnHidden() override;

 private:
  void ShowChestRewards();
  void FinishOpeningChest();
  WIDGET(Label, txt_UnlockDesc)
  WIDGET(Label, txt_HPValue)
  WIDGET(UIItem_Talent_Reward, talentReward)
  WIDGETS(UIItem_TalentUpgradeSlot, talentSlots)
  // The upgrade whose chest is opening now. The player has already received the rewards of the chest.
  TalentUpgradeResult upgradeThatOpensChest_;
};
