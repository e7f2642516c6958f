// Shows the player's rank in the previous rift week, and the rewards that he got for this rank. When the popup closes,
// the popup of the new week opens.
#pragma once

#include "engine/view/tween.h"
#include "playerdata/rules/rift_result.h"
#include "ui/frame/popup.h"
#include "ui/kit/rewards/reward_grid.h"

class UIPopup_RiftWorldRankResult : public UIPopup<UIPopup_RiftWorldRankResult> {
 public:
  void OnEnter(RiftResult result);
  void OnExit() override;
  void Destroy() override;

 private:
  void OnClick_SkipDelays();  // a tap beside the button shows everything at once; the next tap closes the popup
  WIDGET(Label, m_txt_Desc)
  WIDGET(Label, m_txt_RiftLevel)
  WIDGET(Label, m_txt_Rank)
  WIDGET(Label, m_txt_Score)
  WIDGETS(Image, m_trophyIcon)
  WIDGET(UIItem_RewardGrid, m_rewardGrid)
  WIDGET(TweenScale, m_tween_Button)
  CLICKS(OnClick_SkipDelays)
  FlyingRewards rewardsToShowOnExit_;
};
