// The popup in which the player chooses a stage. The stages of the chapter are cards in a horizontal list. For the card
// in the center it shows the details, the rewards and the buttons to start or sweep the stage.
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

// A reward of the stage. If its amount is random, it shows a text such as a range.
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

  void MoveToStage(int stageNo);
  int CurrentSelectChapter = 1;
  int CurrentSelectStage() const;  // 0 while the list is moving
  void RefreshEnergy();
  Object& SweepButton() const { return *go_Sweep; }
  Object& StartButton() const { return *go_Start; }

 protected:
  void LateFrame(float seconds) override;

 private:
  void OnStartSnap();
  void OnEndSnap();
  void RefreshStageInfo();
  void SetStageReward();
  void ClaimChests() const;
  void SetMarkers();
  void MoveToChest(int direction);  // to the nearest chest that can be claimed; -1: to the left, 1: to the right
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
  WIDGETS(Object, go_StageReward_Prev)
  WIDGETS(Object, go_StageReward_Next)
  CLICKS(OnClick_Start, OnClick_Sweep, OnClick_Rule, OnClick_Prev, OnClick_Next)

  bool isListMoving_ = false;
  std::vector<StageRewards::PreviewItem> drops_;
};
