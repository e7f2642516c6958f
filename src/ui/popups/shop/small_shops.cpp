/*
 * Small shops for single currencies and items. They share SmallShopPopup::OnEnter, which sets up
 * the shop items below the popup; the one for items also shows how many crystals the player has.
 */
#include "ui/popups/shop/small_shops.h"

#include "foundation/values/money.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "ui/pages/shop/shop_items.h"

POPUP(UIPopup_PurchaseSmallShop_Bell)
POPUP(UIPopup_PurchaseSmallShop_Crystal)
POPUP(UIPopup_PurchaseSmallShop_Energy)
POPUP(UIPopup_PurchaseSmallShop_Gem)
POPUP(UIPopup_PurchaseSmallShop_Item)

void SmallShopPopup::OnEnter() { EnterShopItems(Owner()); }

void UIPopup_PurchaseSmallShop_Item::Initialize() {
  // The listener keeps the count right after a purchase; the call below it sets the first value.
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::Crystal), [this] { SetCrystalCount(); });
  SetCrystalCount();
}

void UIPopup_PurchaseSmallShop_Item::SetCrystalCount() {
  constexpr CurrencyType crystal = CurrencyType::Crystal;
  txt_CrystalCount->SetText(
      Function::MoneyFormatter::GetMoneyString(UserDataManager::UserResourceData.GetCurrency(crystal), crystal));
}
