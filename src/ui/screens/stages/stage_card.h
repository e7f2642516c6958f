// The card of a stage. It shows the monsters of the stage in the landscape of the chapter. A sign on the card shows
// whether the stage is locked, cleared or perfectly cleared.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/ui_part.h"

// The picture of a stage: its monsters in the landscape of the chapter.
class UIPopup_StageList_ListItem_StageInfo : public UIPart {
 public:
  void Show(int chapter, int stage);
  void SetAnimationsPaused(bool arePaused);

 private:
  WIDGET(FigureImage, tr_BossParent)
  WIDGETS(FigureImage, img_Monsters)
};

class UIPopup_StageList_ListItem : public UIPart {
 public:
  void Show(int chapter, int stage);
  void ScaleByDistanceFromCenter(float cardWidths);  // cards further away are smaller

  std::function<void(int stage)> onTap;

 private:
  void OnClick_Card() {
    if (onTap) onTap(stage_);
  }
  CLICKS(OnClick_Card)
  int stage_ = 0;
  WIDGET(Object, tr_Content)
  WIDGET(UIPopup_StageList_ListItem_StageInfo, StagePicture)
  WIDGET(Object, go_Lock)
  WIDGET(Object, go_NormalClear)
  WIDGET(Object, go_PerfectClear)
};
