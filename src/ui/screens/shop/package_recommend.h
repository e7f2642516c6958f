// Offers a package to the player. The popup closes after the purchase, or when the offer ends.
#pragma once

#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/screens/shop/shop_items.h"

class UIPopup_PackageRecommend : public UIPopup<UIPopup_PackageRecommend> {
 public:
  void Initialize() override;
  void OnEnter(std::string shopID);

  std::string ShopID;

 private:
  void CloseIfBoughtOrExpired();
  void ShowPackagePicture();
  void OnClick_GoToShop();
  WIDGET(UIItem_Shop_Package, item)
  WIDGET(Image, img_Character)
  WIDGET(FigureImage, Figure)
  WIDGET(Object, go_Tier)
  WIDGET(Label, txt_Tier)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Object, GoToShop)  // hidden if the shop is open already
  CLICKS(OnClick_GoToShop)
  int remainingPurchases_ = 0;  // how often the player can still buy the package
};
