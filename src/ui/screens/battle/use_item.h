// Popups that let the player use an item in a battle: repair the wall, make the heroes berserk, or rebuild the
// destroyed wall. Each use costs one item.
#pragma once

#include "foundation/ids/currency_type.h"
#include "ui/kit/amounts/value_change.h"
#include "ui/screens/battle/pausing_popup.h"

class UIPopup_UseItem : public UIPausingPopup {
 public:
  void OnEnter(CurrencyType item);

 private:
  void OnClick_Use();
  void SetItemCount();
  void ShowWall(float percent);
  WIDGETS(Image, img_Icons)
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Desc)
  WIDGET(Label, txt_Desc2)  // how often this battle still allows the item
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

// Opens when the wall is destroyed. If the player doesn't revive the wall, the battle is lost.
class UIPopup_UseItem_Revive : public UIPopup<UIPopup_UseItem_Revive, UIPopup_UseItem> {
 public:
  void Initialize() override {}  // doesn't pause the battle, because it is already paused for this choice
  void OnEnter() { UIPopup_UseItem::OnEnter(CurrencyType::InGameItem_Revive); }
  void Destroy() override;
};
