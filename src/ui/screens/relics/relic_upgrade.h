// The popup that upgrades a relic. The player selects other relics, and the upgrade uses them up.
#pragma once

#include "engine/view/widgets/list.h"
#include "playerdata/rules/relic_upgrade.h"
#include "ui/frame/popup.h"
#include "ui/screens/relics/relic_parts.h"

// A relic that the player can select as an ingredient. An upgrade or an evolution of another relic uses it up.
class UIPopup_RelicInfo_Ingredient_Item : public UIPart {
 public:
  void Show(int relicKey, bool isSelected, bool isDim, UIItem_Slot::TapCallback onclick);

 private:
  Widget<UIItem_Slot_Relic> relicCell_{this, "item"};
  WIDGET(Object, go_Check)
  WIDGET(Object, go_Dim)
};

class UIPopup_RelicInfo_Upgrade : public UIPopup<UIPopup_RelicInfo_Upgrade> {
 public:
  int RelicKey = 0;

  void Initialize() override;
  void OnEnter(int relicKey);

 private:
  void Refresh();
  void RefreshList();
  void SetSelectedItem();
  void SetButton();
  void OnClick_Upgrade();
  void OnClick_Autoselect();
  void OnClick_Deselect();
  void OnClick_SelectTier(int tier);  // shows the relics of a tier in the list, or hides and deselects them

  WIDGET(UIRelicHeader, RelicHeader)
  WIDGET(UIValueChange, Level)
  WIDGET(GaugeFillAnimation, gauge)
  WIDGET(Label, txt_Gauge)
  WIDGET(Label, txt_DefaultAbilityTitle)
  WIDGET(UIValueChange, Value)
  WIDGETS(Object, go_TierOn)
  WIDGETS(Object, go_TierOff)
  WIDGET(List, materials)
  WIDGET(Object, go_NoMaterials)
  WIDGET(Object, go_EnableUpgradeButton)
  WIDGET(Object, go_DisableUpgradeButton)
  CLICKS(OnClick_Upgrade, OnClick_Autoselect, OnClick_Deselect, OnClick_SelectTier)

  int lastShownLevel_ = 0;  // the level whose progress the progress bar shows
  RelicUpgradeSelection relicUpgrade_;
  std::vector<int> selectableRelicKeys_;  // the relics in the list, which the player can select
};
