// A box of relics opens. What was in it belongs to the player already; closing the popup shows it. It closes by itself
// when the best ones were seen, or sooner by a tap.
#pragma once

#include "playerdata/saving/hooks.h"
#include "ui/frame/popup.h"

// One of them: {"use": "layouts/cells/relic-won"}
class UIRelicWon : public UIPart {
 public:
  void Show(int id, const std::vector<int>& drawn);  // these came out of the box, and are the player's

 private:
  WIDGET(Image, img_Relic)
  WIDGET(Label, txt_Name)
  WIDGET(Object, go_New)  // the player had none of its kind
};

class UIPopup_RelicBox : public UIPopup<UIPopup_RelicBox> {
 public:
  RewardLists rewardDic;

  void Initialize() override;
  void OnEnter(CurrencyType box, RewardLists rewards = {});
  void Close() override;

 private:
  void OnClick_Skip();
  void ShowRelics();

  WIDGET(Label, txt_Title)
  WIDGETS(Object, go_NormalBoxies)
  WIDGETS(Object, go_GoldBoxies)
  WIDGETS(UIRelicWon, relics)  // the best one first
  WIDGET(Object, Halo)
  CLICKS(OnClick_Skip)
};
