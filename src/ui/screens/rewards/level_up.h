// The popup that opens when the player has reached a new level. It shows the rewards for this level.
#pragma once

#include "engine/view/tween.h"
#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/kit/rewards/reward_grid.h"

class UIPopup_LevelUp : public UIPopup<UIPopup_LevelUp> {
 public:
  // `onConfirmed` is called when the popup closes.
  void OnEnter(int level, std::function<void()> onConfirmed = {});
  void OnExit() override;
  void Destroy() override;
  // Adds a text about a new profile frame or name effect. Returns false if the popup already has such a text.
  bool TryShowCosmeticText(const std::string& cosmeticText);

 private:
  void OnClick_OK() { Close(); }
  void OnClick_SkipDelays() {
    if (!TrySkipTweenDelays(Owner())) Close();
  }
  void ShowDeckHeroes();

  WIDGET(Image, img_Profile)
  WIDGET(Image, img_ProfileBG)
  WIDGET(Image, img_ProfileFrame)
  WIDGET(Label, txt_Level)
  WIDGET(UIItem_RewardGrid, rewardGrid)
  WIDGET(Object, go_RelicSlotOpen)
  WIDGET(Label, txt_Cosmetic)
  WIDGET(TweenScale, btnScale)
  WIDGETS(FigureImage, img_Heroes)
  CLICKS(OnClick_OK, OnClick_SkipDelays)

  std::function<void()> onConfirmed_;
};
