// The player has reached a new level. It and its rewards are granted already.
#pragma once

#include "engine/view/tween.h"
#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/kit/rewards/reward_grid.h"

class UIPopup_LevelUp : public UIPopup<UIPopup_LevelUp> {
 public:
  void OnEnter(int level, std::function<void()> confirm = {});  // `confirm` lets the rewards fly to their counters
  void OnExit() override;
  void Destroy() override;
  bool ShowNewCosmetic(const std::string& text);  // of a frame that came with it; false if it tells of one already

 private:
  void OnClick_OK() { Close(); }
  void OnClick_SkipDelays() {
    if (!SkipDelays(Owner())) Close();
  }
  void ShowTeam();

  WIDGET(Image, img_Profile)
  WIDGET(Image, img_ProfileBG)
  WIDGET(Image, img_ProfileFrame)
  WIDGET(Label, txt_Level)
  WIDGET(UIItem_RewardGrid, rewardGrid)
  WIDGET(Object, go_RelicSlotOpen)
  WIDGET(Label, txt_Look)
  WIDGET(TweenScale, btnScale)
  WIDGETS(FigureImage, img_Heroes)
  CLICKS(OnClick_OK, OnClick_SkipDelays)

  std::function<void()> confirm_;
};
