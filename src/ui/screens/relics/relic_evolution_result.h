// The show of an evolution that has taken place: what went in, then what came out.
#pragma once

#include "ui/frame/popup.h"
#include "ui/screens/relics/relic_parts.h"

class UIPopup_Relicinfo_Evolve_Result : public UIPopup<UIPopup_Relicinfo_Evolve_Result> {
 public:
  void Initialize() override;
  void OnEnter(int relicKey, std::vector<UserRelicInfo> used);  // the relic as it was, then the two others

 private:
  void EffectNewAbility();
  void OnClick_Skip();

  WIDGET(Object, go_Step1)
  WIDGET(Label, txt_Title)
  WIDGETS(Image, img_Relics)
  WIDGETS(UIItem_Slot_Relic, item_Relics)
  WIDGET(Image, img_Tier)
  WIDGET(Label, txt_NewLevel)
  WIDGET(Label, txt_Common)
  WIDGET(Label, txt_Now)
  WIDGET(Label, txt_Next)
  WIDGETS(UIAbilityRow, Abilities)
  CLICKS(OnClick_Skip)

  const TableRelicItemData* row_ = nullptr;  // of what it has become
};
