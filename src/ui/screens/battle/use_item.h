// Offers one of the battle's items: a plaster for the wall, sauce for the heroes, or a new wall when the old one has
// fallen. Using one takes a piece of the player's stock.
#pragma once

#include "foundation/ids/currency_type.h"
#include "ui/kit/amounts/change.h"
#include "ui/screens/battle/pausing.h"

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
  WIDGET(Label, txt_Desc2)  // how often this battle still allows it
  WIDGET(Label, txt_Count)
  WIDGET(Object, go_Wall)
  WIDGET(Label, txt_WallNow)
  WIDGET(Label, txt_WallNext)
  WIDGET(Image, img_WallNext)
  CLICKS(OnClick_Use)
  CurrencyType itemType_ = CurrencyType::None;
  Subscription stock_;
};

class UIPopup_UseItem_Default : public UIPopup<UIPopup_UseItem_Default, UIPopup_UseItem> {};

// The battle's last question. Whoever doesn't rebuild the wall has lost.
class UIPopup_UseItem_Revive : public UIPopup<UIPopup_UseItem_Revive, UIPopup_UseItem> {
 public:
  void Initialize() override {}  // the battle stands still until it is answered
  void OnEnter() { UIPopup_UseItem::OnEnter(CurrencyType::InGameItem_Revive); }
  void Destroy() override;
};
