// A button that buys something. It shows the price, or that the offer is free, costs an advert, has to be waited for,
// or is sold out. The click is "OnClick_Buy".
//
//   {"use": "layouts/kit/buy-button", "name": "buy"}
//   WIDGET(UIBuyButton, buy)  buy->ShowPrice(CurrencyType::Gem, 60);
#pragma once

#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/time_left.h"

class UIBuyButton : public UIPart {
 public:
  // Shows "free" for the currency Free or a price of 0. `otherwise` is the usual price, which is crossed out beside it.
  void ShowPrice(CurrencyType type, const BigInteger& price, const BigInteger& otherwise = 0);
  void ShowStorePrice(std::string_view price);  // if empty, it is free
  void ShowAdvert();
  void ShowWait(int until);  // a time of the game clock
  void ShowSoldOut();
  void SetTitle(std::string_view title);  // above the price

 private:
  void Show(const Object& face);
  WIDGET(Object, go_Price)
  WIDGET(Object, go_Free)
  WIDGET(Object, go_Wait)
  WIDGETS(Label, txt_Titles)
  WIDGET(UICost, Price)
  WIDGET(Label, txt_Origin)
  WIDGET(Label, txt_Store)
  WIDGET(Object, img_Advert)
  WIDGET(Object, img_Clock)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Object, txt_SoldOut)
};
