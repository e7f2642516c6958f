// Small shops, for who lacks something and wants to go on: a section of the shop each, which sells as it does there.
// Nothing is bought again by itself: the player returns to what he wanted.
#pragma once

#include "ui/frame/popup.h"

class SmallShopPopup : public IUIPopup {
 public:
  void Initialize() override;  // an override calls it
  void OnEnter();
};

class UIPopup_PurchaseSmallShop_Bell : public UIPopup<UIPopup_PurchaseSmallShop_Bell, SmallShopPopup> {};
class UIPopup_PurchaseSmallShop_Crystal : public UIPopup<UIPopup_PurchaseSmallShop_Crystal, SmallShopPopup> {};
class UIPopup_PurchaseSmallShop_Energy : public UIPopup<UIPopup_PurchaseSmallShop_Energy, SmallShopPopup> {};
class UIPopup_PurchaseSmallShop_Gem : public UIPopup<UIPopup_PurchaseSmallShop_Gem, SmallShopPopup> {};

// Opens in battle, too, where nothing else shows the player's crystals.
class UIPopup_PurchaseSmallShop_Item : public UIPopup<UIPopup_PurchaseSmallShop_Item, SmallShopPopup> {
 public:
  void Initialize() override;

 private:
  void SetCrystalCount();
  WIDGET(Label, txt_CrystalCount)
};
