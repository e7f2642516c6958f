// Shows the result of an evolution that has just taken place: the three old relics, then the new one.
#pragma once

#include "ui/frame/popup.h"
#include "ui/screens/relics/relic_parts.h"

class UIPopup_Relicinfo_Evolve_Result : public UIPopup<UIPopup_Relicinfo_Evolve_Result> {
 public:
  void Initialize() override;
  // `usedRelics` contains the relic as it was before, then the two others.
  void OnEnter(int relicKey, std::vector<UserRelicInfo> usedRelics);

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

  const TableRelicItemData* newRow_ = nullptr;  // the new relic; null after its ability was shown
};
