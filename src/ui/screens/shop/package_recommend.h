// An offer that comes by itself: a package of the shop, at the moment when it helps. It ends with the offer, or once
// one is bought: if there are more, the shop has them.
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
  void CheckOffer();
  void ShowPicture();
  void OnClick_GoToShop();
  WIDGET(UIItem_Shop_Package, item)
  WIDGET(Image, img_Character)
  WIDGET(FigureImage, Figure)
  WIDGET(Object, go_Tier)
  WIDGET(Label, txt_Tier)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Object, GoToShop)  // unless he is there
  CLICKS(OnClick_GoToShop)
  int left_ = 0;  // of the package, when it was last looked at
};
