// The popups of the level pass and the tower pass. They show a list of steps. Each step has rewards for all players,
// and rewards for players who own the pass.
#pragma once

#include "engine/view/widgets/list.h"
#include "playerdata/rules/reward_track.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/currency_cell.h"

// Shows one reward of a step. The fields `rewardNo` and `isBM` choose the reward.
class UIPassReward : public UICurrency {
 public:
  void Show(const RewardTrack& track, int step);

  int rewardNo = 1;   // the first or the second reward: 1 or 2
  bool isBM = false;  // whether only owners of the pass get this reward
  FIELDS(rewardNo, isBM)

 private:
  // Claims all available pass rewards if this is one of them. Otherwise explains the reward.
  void OnClick_Currency() override;
  WIDGET(Object, go_Dim)
  WIDGET(Object, go_Check)
  WIDGET(Object, go_Lock)
  WIDGET(Object, go_Claim)
  const RewardTrack* track_ = nullptr;
  int step_ = 0;
};

class UIPassStep : public UIPart {
 public:
  void Show(const RewardTrack& track, int step);

 private:
  WIDGETS(UIPassReward, Items)
  WIDGET(Image, GaugeFromPreviousStep)  // progress line between the previous step and this step
  WIDGET(Image, GaugeToNextStep)        // progress line between this step and the next step
  WIDGET(Object, go_StepBG_Lock)
  WIDGET(Object, go_StepBG_Current)
  WIDGET(Object, go_StepBG_Clear)
  WIDGETS(Label, txt_Step)
};

class UIPassPopup : public IUIPopup {
 public:
  void Initialize() override;
  void OnEnter();
  void RefreshAll();

 protected:
  virtual const RewardTrack& GetRewardTrack() const = 0;
  virtual void RefreshHeader() = 0;
  void OnClick_Guide();
  WIDGET(List, infiniteScroll)
  WIDGET(Object, go_PassOwnedMark)  // shown if the player owns the pass
  WIDGET(Object, go_Buy)
  CLICKS(OnClick_Guide)
};

class UIPopup_LevelUpPass : public UIPopup<UIPopup_LevelUpPass, UIPassPopup> {
 private:
  const RewardTrack& GetRewardTrack() const override { return RewardTrack::OfLevelPass(); }
  void RefreshHeader() override;
  WIDGET(Label, txt_Level)
  WIDGET(Image, img_LevelGauge)
  WIDGET(Label, txt_Exp)
};

class UIPopup_InfinityTowerPass : public UIPopup<UIPopup_InfinityTowerPass, UIPassPopup> {
 private:
  const RewardTrack& GetRewardTrack() const override { return RewardTrack::OfTowerPass(); }
  void RefreshHeader() override;
  void OnClick_BMRewardClaimAll();
  WIDGET(Object, go_BMRewardClaimAllButton)
  CLICKS_AFTER(UIPassPopup, OnClick_BMRewardClaimAll)
};

// These popups explain the advantages of the passes.
class UIPopup_LevelUpPass_Guide : public UIPopup<UIPopup_LevelUpPass_Guide> {};
class UIPopup_InfinityTowerPass_Guide : public UIPopup<UIPopup_InfinityTowerPass_Guide> {};
