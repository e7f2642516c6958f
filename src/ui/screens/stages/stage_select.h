// The popup in which the player chooses a stage. The stages of the chapter are cards in a horizontal list, and the card
// in the center is selected. The popup shows the details and rewards of this stage, and buttons to start or sweep it.
#pragma once

#include "engine/view/widgets/list.h"
#include "playerdata/rules/stage_rewards.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/kit/cards/deck.h"
#include "ui/kit/rewards/chest.h"

// Shows a reward of the stage. If the amount is random, shows a text instead of a number, such as "10-20".
class UIPopup_StageList_DropItemInfo : public UICurrency {
 public:
  void SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText) override;

 private:
  WIDGET(Label, txt_Currency)
};

class UIPopup_StageSelect : public UIPopup<UIPopup_StageSelect> {
 public:
  void Initialize() override;
  void OnEnter();

  void MoveToStage(int stageNo);  // scrolls to a stage and selects it, but doesn't start it
  int CurrentSelectChapter = 1;
  int CurrentSelectStage() const;  // 0 while the list is moving
  void RefreshEnergy();
  Object& SweepButton() const { return *go_Sweep; }
  Object& StartButton() const { return *go_Start; }

 protected:
  void OnLateUpdate(float seconds) override;

 private:
  void OnStartSnap();  // called when the player begins to move the list
  void OnEndSnap();    // called when the list has stopped at a stage
  void RefreshStageInfo();
  void SetStageReward();
  void ClaimAllChests() const;
  void ShowMarkersForClaimableChests();
  // Moves to the nearest stage with a chest to claim. `direction` is -1 for left and 1 for right.
  void MoveToNearestStageWithChest(int direction);
  // These two functions call MoveToNearestStageWithChest.
  void OnClick_Prev();
  void OnClick_Next();
  void OnClick_Start();
  void OnClick_Sweep();
  void OnClick_Rule();

  WIDGET(Label, txt_Energy)
  WIDGET(UITimeLeft, txt_EnergyRefillTimer)
  WIDGET(Object, go_EnergyRefillTimer)
  WIDGET(UIDeck, item_Heroes)
  WIDGET(List, infiniteScroll)
  WIDGET(Object, go_StageInfo)
  WIDGET(Object, go_Clear)
  WIDGET(Label, txt_StageNo)
  WIDGET(Label, txt_StageTitle)
  WIDGET(Object, go_Start)
  WIDGET(Object, go_Sweep)
  WIDGET(Object, go_Locked)
  WIDGET(Label, txt_Locked)
  WIDGET(Object, go_RewardInfo)
  WIDGET(GaugeFillAnimation, rewardGauge)
  WIDGET(Object, go_Rule)
  WIDGETS(UIChest, rewardItems)
  WIDGET(Object, go_ItemInfo)
  WIDGET(List, dropItemIngdInfiniteScroll)
  // Two markers, which show that the player can claim chests in the stages to the left and to the right. In both lists,
  // element 0 is the whole marker, and elements 1 and 2 are its chest pictures.
  WIDGETS(Object, go_StageReward_Prev)
  WIDGETS(Object, go_StageReward_Next)
  CLICKS(OnClick_Start, OnClick_Sweep, OnClick_Rule, OnClick_Prev, OnClick_Next)

  bool isListMoving_ = false;
  std::vector<StageRewards::PreviewItem> shownRewards_;  // the rewards of the stage in the center
};
