/*
 * Offers one shop package in a popup, with its hero or its picture, and closes when fewer
 * purchases remain than before. OnEnter stores the shop ID and the number of remaining purchases.
 * Two listeners, one for changed package data and one for the end of the countdown, later compare
 * this number with a fresh one.
 */
#include "ui/screens/shop/package_recommend.h"

#include "media/sprite_manager.h"
#include "playerdata/saving/player_signals.h"
#include "shop/packages.h"
#include "tables/character.h"
#include "ui/frame/popup_manager.h"
#include "ui/kit/cards/hero_figure.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/screens/shop/shop.h"

POPUP(UIPopup_PackageRecommend)

void UIPopup_PackageRecommend::Initialize() {
  Listen(PlayerDataChanged(PlayerTopic::Packages), [this] { CloseIfBoughtOrExpired(); });
  Listen(txt_Time->ended, [this] { CloseIfBoughtOrExpired(); });
}

void UIPopup_PackageRecommend::OnEnter(std::string shopID) {
  // The package item needs the ID before its own OnEnter runs below, and the later checks read the
  // popup's copy.
  ShopID = item->shopID = std::move(shopID);
  remainingPurchases_ = GetRemainingPurchases(ShopID);
  if (remainingPurchases_ < 1) return ForceClose();
  ShowPackagePicture();
  const UIOutGame_MenuPage_Shop* shop = UIOutGame_MenuPage_Shop::Instance();
  const bool isShopOpen = shop && shop->Owner().IsActive();
  GoToShop->SetActive(shop && !isShopOpen);
  item->Owner().SetActive(true);
  item->OnEnter();
}

void UIPopup_PackageRecommend::CloseIfBoughtOrExpired() {
  // Stores the new number and compares it with the old one. A change from 2 to 1 closes the popup
  // although one purchase remains, while 2 and 2, after a change to another package, keeps it
  // open.
  const int previousCount = std::exchange(remainingPurchases_, GetRemainingPurchases(ShopID));
  if (remainingPurchases_ < previousCount) ForceClose();
}

// Shows the hero of the package. If the package contains no hero, shows a picture of the package instead.
void UIPopup_PackageRecommend::ShowPackagePicture() {
  const TableShopPackageData& package = *Table_Shop::Instance()->GetTableShopPackageData(ShopID);
  const BigInteger* heroId = package.RewardDictionary.Find(CurrencyType::Hero);
  const CharacterData* hero =
      heroId ? Table_Character::Instance()->GetCharacterData(CharacterType(heroId->ToInt())) : nullptr;
  Figure->Owner().SetActive(hero);
  img_Character->Owner().SetActive(!hero);
  go_Tier->SetActive(hero);
  ApplyTierSkins(Owner(), hero ? hero->Tier : Tier::Epic);
  if (hero) {
    Figure->SetArt(SpriteManager::GetCharacterSprite(hero->CharacterType, int(HeroCrop::Whole)));
    return txt_Tier->SetTranslationKey("Tier_" + Name(hero->Tier));
  }
  // This sprite is the fallback. It stays if the shop, its entry for this package or the picture
  // in that entry can't be found.
  img_Character->SetPicture(SpriteManager::GetSprite(package.RewardType01));
  if (const UIOutGame_MenuPage_Shop* shop = UIOutGame_MenuPage_Shop::Instance())
    if (const UIItem_Shop_Package* shopItem = shop->GetPackageList(ShopID))
      if (const Image* picture = shopItem->Owner().Find<Image>("img_Character"))
        img_Character->SetPicture(picture->picture);
}

void UIPopup_PackageRecommend::OnClick_GoToShop() {
  if (UIOutGame_MenuPage_Shop* shop = UIOutGame_MenuPage_Shop::Instance()) shop->OnFocus(ShopID);
  UIPopupManager::Instance()->AllPopupClose();
}
