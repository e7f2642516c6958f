// A box of relics opens. What was in it belongs to the player already; closing the popup shows it.
#pragma once

#include "playerdata/saving/hooks.h"
#include "ui/frame/popup.h"

class UIPopup_RelicBox : public UIPopup<UIPopup_RelicBox> {
 public:
  RewardLists rewardDic;

  void OnEnter(CurrencyType box, RewardLists rewards = {});
  void Close() override;

 private:
  void OnClick_Skip();

  WIDGET(Label, txt_Title)
  WIDGETS(Object, go_NormalBoxies)
  WIDGETS(Object, go_GoldBoxies)
  CLICKS(OnClick_Skip)
};
