// A button that buys something. It shows the price, or that the offer is free, costs an advert, is available again
// later, or is sold out. The click of the button is "OnClick_Buy".
//
//   {"use": "layouts/kit/buy-button", "name": "buy"}
//   WIDGET(UIBuyButton, buy)  buy->ShowPrice(CurrencyType::Gem, 60);
#pragma once

#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/time_left.h"

class UIBuyButton : public UIPart {
 public:
  // Shows a price, or "free" for the currency Free or a price of 0. `regularPrice` is shown crossed out beside the
  // price.
  void ShowPrice(CurrencyType type, const BigInteger& price, const BigInteger& regularPrice = 0);
  void ShowStorePrice(std::string_view price);  // the app store's text, such as "$4.99"; an empty text is free
  void ShowAdvert();
  void ShowWaitUntil(int until);  // shows the time left until `until`, a time of the game clock
  void ShowSoldOut();
  void SetTitle(std::string_view title);  // a line above the price; an empty title is hidden

 private:
  void ShowOnly(const Object& content);  // one of go_Price, go_Free and go_Wait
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
