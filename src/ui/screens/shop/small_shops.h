// Small shops that open when the player lacks a currency. Each has one section of the shop. After a purchase, the
// player returns to what he wanted to do; it isn't repeated automatically.
#pragma once

#include "ui/frame/popup.h"

class SmallShopPopup : public IUIPopup {
 public:
  void Initialize() override;  // an override must call it
  void OnEnter();
};

class UIPopup_PurchaseSmallShop_Bell : public UIPopup<UIPopup_PurchaseSmallShop_Bell, SmallShopPopup> {};
class UIPopup_PurchaseSmallShop_Crystal : public UIPopup<UIPopup_PurchaseSmallShop_Crystal, SmallShopPopup> {};
class UIPopup_PurchaseSmallShop_Energy : public UIPopup<UIPopup_PurchaseSmallShop_Energy, SmallShopPopup> {};
class UIPopup_PurchaseSmallShop_Gem : public UIPopup<UIPopup_PurchaseSmallShop_Gem, SmallShopPopup> {};

// Also opens in battle. There no other widget shows the player's crystals, so this popup does.
class UIPopup_PurchaseSmallShop_Item : public UIPopup<UIPopup_PurchaseSmallShop_Item, SmallShopPopup> {
 public:
  void Initialize() override;

 private:
  void SetCrystalCount();
  WIDGET(Label, txt_CrystalCount)
};
