// The popup that evolves a relic to the next tier. The evolution uses up two other relics of the same kind and tier.
// The player can replace each of these two relics by several relics of a lower tier.
#pragma once

#include "engine/view/tween.h"
#include "engine/view/widgets/list.h"
#include "playerdata/rules/relic_upgrade.h"
#include "ui/frame/popup.h"
#include "ui/screens/relics/relic_parts.h"

class UIPopup_RelicInfo_Evolve : public UIPopup<UIPopup_RelicInfo_Evolve> {
 public:
  int RelicKey = 0;

  void Initialize() override;
  void OnEnter(int relicKey);

 private:
  void RefreshAll();
  void RefreshSelection();
  void SetSelectedItem();
  void RefreshEvolveInfo();
  void ToggleIngredient(int relicKey, const Object& tappedCell);
  void OnClick_Unselect(int slotIndex);
  void OnClick_Evolve();

  WIDGET(Label, txt_Title)
  WIDGET(UIItem_Slot_Relic, item_Target)
  WIDGET(Label, txt_NextLevel)
  WIDGET(GaugeFillAnimation, gauge)
  WIDGET(Object, go_Ready)  // effects that are visible when both slots are filled
  WIDGETS(Object, go_Flames)
  WIDGETS(UIItem_Slot_Relic, relicCells)  // [1] is the relic that evolves, [0] and [2] are the two slots
  WIDGETS(TweenPosition_Local, Hops)
  WIDGET(UIValueChange, Value)
  WIDGET(Label, txt_DefaultAbilityTitle)
  WIDGET(UIAbilityRow, Ability)
  WIDGET(Label, go_EvolveGuideText)
  WIDGET(Object, go_EvolveButton)
  WIDGET(List, materials)
  CLICKS(OnClick_Evolve)

  RelicEvolution evolution_;
  std::vector<int> selectableRelicKeys_;  // the relics in the list, which the player can put into the slots
};
