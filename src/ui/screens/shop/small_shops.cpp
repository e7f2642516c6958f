/*
 * Runs the popups that each sell one section of the shop. The shared base calls OnEnter of the
 * shop items and closes the popup after a purchase. The popup for items adds a crystal count that
 * follows the player's balance.
 */
#include "ui/screens/shop/small_shops.h"

#include "foundation/values/money.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "ui/screens/shop/shop_items.h"

POPUP(UIPopup_PurchaseSmallShop_Bell)
POPUP(UIPopup_PurchaseSmallShop_Crystal)
POPUP(UIPopup_PurchaseSmallShop_Energy)
POPUP(UIPopup_PurchaseSmallShop_Gem)
POPUP(UIPopup_PurchaseSmallShop_Item)

// Makes the popup close as soon as the player has bought one of its packages.
void SmallShopPopup::Initialize() {
  Listen(PlayerDataChanged(PlayerTopic::Packages), [this] {
    for (const UIItem_Shop_Package* package : Owner().GetAllInTree<UIItem_Shop_Package>()) {
      const InAppProduct product = Table_Shop::Instance()->GetInAppProduct_ShopID(package->shopID);
      const bool wasBought = UserDataManager::UserShopData.GetInAppPurchaseCount(product) > 0;
      // The signal doesn't say which package changed, so the purchase count of each one is
      // checked.
      if (wasBought) return ForceClose();
    }
  });
}

void SmallShopPopup::OnEnter() { CallOnEnterOfShopItems(Owner()); }

void UIPopup_PurchaseSmallShop_Item::Initialize() {
  // Without this call, the popup would stay open after a purchase.
  SmallShopPopup::Initialize();
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::Crystal), [this] { SetCrystalCount(); });
  // Fills the label at once; the listener handles later changes.
  SetCrystalCount();
}

void UIPopup_PurchaseSmallShop_Item::SetCrystalCount() {
  constexpr CurrencyType crystal = CurrencyType::Crystal;
  txt_CrystalCount->SetText(
      Function::MoneyFormatter::GetMoneyString(UserDataManager::UserResourceData.GetCurrency(crystal), crystal));
}
