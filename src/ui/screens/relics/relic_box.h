// The popup that opens a relic box and shows the best relics that the player has drawn. It closes after some seconds,
// or when the player taps. Then a reward popup shows all drawn relics.
#pragma once

#include "playerdata/saving/game_callbacks.h"
#include "ui/frame/popup.h"

// Shows one relic that the player has drawn. Layouts use it with {"use": "layouts/cells/relic-won"}.
class UIDrawnRelic : public UIPart {
 public:
  void Show(int relicId, const std::vector<int>& relicIdsFromBox);

 private:
  WIDGET(Image, img_Relic)
  WIDGET(Label, txt_Name)
  WIDGET(Object, go_New)  // shown if the player didn't have this kind of relic before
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
  WIDGETS(UIDrawnRelic, relics)  // the best relic first
  WIDGET(Object, Halo)
  CLICKS(OnClick_Skip)
};
