// The popup that shows the result of an evolution: first the three old relics, then the new relic.
#pragma once

#include "ui/frame/popup.h"
#include "ui/screens/relics/relic_parts.h"

class UIPopup_Relicinfo_Evolve_Result : public UIPopup<UIPopup_Relicinfo_Evolve_Result> {
 public:
  void Initialize() override;
  // `relicsBeforeEvolution` contains the evolved relic in its old state, then the two other relics.
  void OnEnter(int relicKey, std::vector<UserRelicInfo> relicsBeforeEvolution);

 private:
  void EffectNewAbility();  // reveals the ability that the relic has gained
  void OnClick_Skip();

  WIDGET(Object, go_PreviousTierBackground)
  WIDGET(Label, txt_Title)
  WIDGETS(Image, img_Relics)
  WIDGETS(UIItem_Slot_Relic, item_Relics)
  WIDGET(Image, img_Tier)
  WIDGET(Label, txt_NewLevel)
  WIDGET(Label, txt_DefaultAbilityTitle)
  WIDGET(Label, txt_Now)
  WIDGET(Label, txt_Next)
  WIDGETS(UIAbilityRow, Abilities)
  CLICKS(OnClick_Skip)

  const TableRelicItemData* evolvedRelicData_ = nullptr;  // null after EffectNewAbility
};
