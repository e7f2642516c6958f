// The popup that offers a package of the shop in a situation in which the package helps the player. It closes when the
// offer ends, or after one purchase. If the package can be bought more often, this is possible in the shop.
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
  void ShowPicture();
  void OnClick_GoToShop();
  WIDGET(UIItem_Shop_Package, item)
  WIDGET(Image, img_Character)
  WIDGET(FigureImage, Figure)
  WIDGET(Object, go_Tier)
  WIDGET(Label, txt_Tier)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Object, GoToShop)  // hidden if the shop is open already
  CLICKS(OnClick_GoToShop)
  int remainingCount_ = 0;  // purchases that were still possible at the last check
};
