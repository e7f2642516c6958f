// The popup of the stone, gold and ingredient dungeons. The player chooses a level and starts a battle. He can also
// sweep a cleared level, which gives him the rewards without a battle.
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
  void SetLevel(int requestedLevel);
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
  WIDGET(Object, Scenes)  // contains one scene for each dungeon, with the dungeon's name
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
