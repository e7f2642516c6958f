// Small shops open when the player needs more of a currency. Each small shop contains one section of the shop.
#pragma once

#include "ui/frame/popup.h"

class SmallShopPopup : public IUIPopup {
 public:
  void Initialize() override;  // an override must call this function
  void OnEnter();
};

class UIPopup_PurchaseSmallShop_Bell : public UIPopup<UIPopup_PurchaseSmallShop_Bell, SmallShopPopup> {};
class UIPopup_PurchaseSmallShop_Crystal : public UIPopup<UIPopup_PurchaseSmallShop_Crystal, SmallShopPopup> {};
class UIPopup_PurchaseSmallShop_Energy : public UIPopup<UIPopup_PurchaseSmallShop_Energy, SmallShopPopup> {};
class UIPopup_PurchaseSmallShop_Gem : public UIPopup<UIPopup_PurchaseSmallShop_Gem, SmallShopPopup> {};

// The small shop for items. It shows the player's crystals, because the battle screen hides them.
class UIPopup_PurchaseSmallShop_Item : public UIPopup<UIPopup_PurchaseSmallShop_Item, SmallShopPopup> {
 public:
  void Initialize() override;

 private:
  void SetCrystalCount();
  WIDGET(Label, txt_CrystalCount)
};
