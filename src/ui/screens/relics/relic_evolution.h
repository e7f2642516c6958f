// Three equal relics on a stove become one of the next tier.
#pragma once

#include "engine/view/tween.h"
#include "engine/view/widgets/list.h"
#include "playerdata/rules/relic_growth.h"
#include "ui/frame/popup.h"
#include "ui/screens/relics/relic_parts.h"

class UIPopup_RelicInfo_Evolve : public UIPopup<UIPopup_RelicInfo_Evolve> {
 public:
  int RelicKey = 0;

  void Initialize() override;
  void OnEnter(int relicKey);

 private:
  void RefreshAll();
  void RefreshChoice();
  void SetSelectedItem();
  void RefreshEvolveInfo();
  void Choose(int key, const Object& cell);
  void OnClick_Unselect(int place);
  void OnClick_Evolve();

  WIDGET(Label, txt_Title)
  WIDGET(UIItem_Slot_Relic, item_Target)
  WIDGET(Label, txt_NextLevel)
  WIDGET(GaugeFillAnimation, gauge)
  WIDGET(Object, go_Ready)  // steam and light, once all burners are lit
  WIDGETS(Object, go_Flames)
  WIDGETS(UIItem_Slot_Relic, item_Selected)  // the relic itself between the two places
  WIDGETS(TweenPosition_Local, Hops)
  WIDGET(UIChange, Value)
  WIDGET(Label, txt_Common)
  WIDGET(UIAbilityRow, Ability)
  WIDGET(Label, go_EvolveGuideText)
  WIDGET(Object, go_EvolveButton)
  WIDGET(List, materials)
  CLICKS(OnClick_Evolve)

  RelicEvolution evolution_;
  std::vector<int> shown_;
};
