// A button that buys something. Instead of a price, the button can show that the offer is free, that it costs an
// advert, when it is available again, or that it is sold out. The click of the button is "OnClick_Buy".
//
//   {"use": "layouts/kit/buy-button", "name": "buy"}
//   WIDGET(UIBuyButton, buy)  buy->ShowPrice(CurrencyType::Gem, 60);
#pragma once

#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/time_left.h"

class UIBuyButton : public UIPart {
 public:
  // Must be called before the functions below if the button can sell different things. `offer` is any text that
  // identifies what the button sells now. When it changes, the button ignores taps for a moment, because such a tap was
  // meant for the previous offer.
  void SetOffer(std::string_view offer);
  // Shows a price. If `type` is Free or `price` is 0, shows "free". If `regularPrice` is higher than `price`, also
  // shows the regular price, crossed out.
  void ShowPrice(CurrencyType type, const BigInteger& price, const BigInteger& regularPrice = 0);
  void ShowRealMoneyPrice(std::string_view price);  // such as "$4.99"; if `price` is empty, shows "free"
  void ShowAdvert();
  void ShowCountdownTo(int endTime);  // shows the time left until `endTime`, in seconds of the game clock
  void ShowSoldOut();
  void SetTitle(std::string_view title);  // shows a line above the price, or hides the line if `title` is empty

 private:
  void ShowOnly(const Object& content);  // shows `content`, which is go_Price, go_Free or go_Wait, and hides the others
  WIDGET(Object, go_Price)
  WIDGET(Object, go_Free)
  WIDGET(Object, go_Wait)
  WIDGETS(Label, txt_Titles)
  WIDGET(UICost, Price)
  WIDGET(Label, txt_RegularPrice)
  WIDGET(Label, txt_RealMoneyPrice)
  WIDGET(Object, img_Advert)
  WIDGET(Object, img_Clock)
  WIDGET(UITimeLeft, txt_Time)
  WIDGET(Object, txt_SoldOut)
  std::string offer_;
};
