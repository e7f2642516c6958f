// Popups in which the player uses an item in a battle. There are three items: one repairs the wall, one makes the
// heroes berserk, and one rebuilds the destroyed wall.
#pragma once

#include "foundation/ids/currency_type.h"
#include "ui/kit/amounts/value_change.h"
#include "ui/screens/battle/pausing_popup.h"

class UIPopup_UseItem : public UIPausingPopup {
 public:
  void OnEnter(CurrencyType item);

 private:
  void OnClick_Use();
  // Shows how many of the item the player has. If he has any, closes the shop for items.
  void SetItemCount();
  void ShowWallRepair(float repairedPercent);  // shows the health of the wall before and after the use of the item
  WIDGETS(Image, img_Icons)
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Desc)
  WIDGET(Label, txt_Desc2)  // how often the item can still be used in this battle
  WIDGET(Label, txt_Count)
  WIDGET(Object, go_Wall)
  WIDGET(Label, txt_WallNow)
  WIDGET(Label, txt_WallNext)
  WIDGET(Image, img_WallNext)
  CLICKS(OnClick_Use)
  CurrencyType itemType_ = CurrencyType::None;
  Subscription itemSubscription_;
};

class UIPopup_UseItem_Default : public UIPopup<UIPopup_UseItem_Default, UIPopup_UseItem> {};

// Opens when the wall is destroyed. If the player doesn't use the item that rebuilds the wall, the battle is lost.
class UIPopup_UseItem_Revive : public UIPopup<UIPopup_UseItem_Revive, UIPopup_UseItem> {
 public:
  void Initialize() override {}  // the battle is already paused
  void OnEnter() { UIPopup_UseItem::OnEnter(CurrencyType::InGameItem_Revive); }
  void Destroy() override;
};
