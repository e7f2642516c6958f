// The way into the mine, the vault and the kitchen: one level at a time, what it gives, its battle, and a sweep of
// those that were won before. Battle and sweep cost the same.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/currency_cell.h"

class UIPopup_Dungeon : public UIPopup<UIPopup_Dungeon> {
 public:
  void Initialize() override;
  void OnEnter(StageType dungeonType, int level);
  Object& ButtonEnter() const { return *go_EnableEnter; }

  StageType DungeonType = StageType::Dungeon_Gold;
  int Level = 1;

 private:
  void SetLevel(int lv);
  void SetReward();
  void OnClick_PrevLevel();
  void OnClick_NextLevel() { SetLevel(Level + 1); }
  void OnClick_Enter();
  void OnClick_Sweep();

  WIDGET(Label, Ribbon)
  WIDGET(Label, txt_Desc)
  WIDGET(Label, txt_Level)
  WIDGET(Object, go_Prev)
  WIDGET(Object, go_Next)
  WIDGETS(Object, go_Scenes)  // of the stone, the gold and the ingredients
  WIDGET(FigureImage, Rock)
  WIDGET(Object, go_EnableLevel)
  WIDGET(Object, go_DisableLevel)
  WIDGET(Label, txt_LevelCondition)
  WIDGETS(UICurrency, currencyItems)
  WIDGET(Object, go_EnableEnter)
  WIDGET(Object, go_EnableSweep)
  WIDGET(Object, go_DisableEnter)
  WIDGETS(UICost, Price)
  CLICKS(OnClick_PrevLevel, OnClick_NextLevel, OnClick_Enter, OnClick_Sweep)
};
