// The popup with the achievements of a chapter. Chests beside a progress bar contain additional rewards for the
// progress in the chapter.
#pragma once

#include "ui/frame/popup.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/rewards/chest.h"
#include "ui/kit/rewards/goal_row.h"
#include "ui/screens/stages/diner_picture.h"

class UIPopup_ChapterAchievement : public UIPopup<UIPopup_ChapterAchievement> {
 public:
  void Initialize() override;
  void OnEnter(int chapter);

  int Chapter = 0;

 private:
  void Refresh();
  void ShowChapterReward(UIChest& chest, int rewardNo);
  void OnClick_Currency();
  WIDGET(UIDinerPicture, Diner)
  WIDGET(Image, img_ChaterPoint)
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Point)
  WIDGET(GaugeFillAnimation, gauge)
  WIDGETS(UIChest, rewards)
  WIDGET(UIGoalList, Goals)
  CLICKS(OnClick_Currency)
};
