/*
 * Switches a buy button between three views, of which one is visible at a time: a price, a free
 * offer and a wait. Each view serves two states, such as free and advert, or countdown and sold
 * out, so the Show functions pick the view through ShowOnly and also set the parts that the other
 * state may have left on or off.
 */
#include "ui/kit/amounts/buy_button.h"

#include "foundation/values/money.h"

COMPONENT(UIBuyButton)

void UIBuyButton::SetOffer(std::string_view offer) {
  // An unchanged offer returns early, so repeated refreshes don't keep blocking taps.
  if (offer_ == offer) return;
  offer_ = offer;
  for (Button* button : Owner().GetAllInTree<Button>()) button->RestartTapDelay();
}

void UIBuyButton::ShowOnly(const Object& content) {
  for (Object* each : {&*go_Price, &*go_Free, &*go_Wait}) each->SetActive(each == &content);
}

void UIBuyButton::ShowPrice(CurrencyType type, const BigInteger& price, const BigInteger& regularPrice) {
  img_Advert->SetActive(false);
  if (type == CurrencyType::Free || price <= 0) return ShowOnly(*go_Free);
  ShowOnly(*go_Price);
  txt_RealMoneyPrice->Owner().SetActive(false);
  Price->Show(type, price);
  // With a price of 60, a regular price of 100 is shown; 60 or the default 0 hides it.
  txt_RegularPrice->Owner().SetActive(regularPrice > price);
  txt_RegularPrice->SetText(Function::MoneyFormatter::GetMoneyString(regularPrice, type));
}

void UIBuyButton::ShowRealMoneyPrice(std::string_view price) {
  if (price.empty()) return ShowPrice(CurrencyType::Free, 0);
  ShowOnly(*go_Price);
  Price->Hide();
  txt_RegularPrice->Owner().SetActive(false);
  txt_RealMoneyPrice->Owner().SetActive(true);
  txt_RealMoneyPrice->SetText(price);
}

void UIBuyButton::ShowAdvert() {
  ShowOnly(*go_Free);
  img_Advert->SetActive(true);
}

void UIBuyButton::ShowCountdownTo(int endTime) {
  ShowOnly(*go_Wait);
  img_Clock->SetActive(true);
  txt_Time->Owner().SetActive(true);
  txt_SoldOut->SetActive(false);
  txt_Time->CountDownTo(endTime);
}

void UIBuyButton::ShowSoldOut() {
  ShowOnly(*go_Wait);
  img_Clock->SetActive(false);
  txt_Time->Owner().SetActive(false);
  txt_SoldOut->SetActive(true);
}

void UIBuyButton::SetTitle(std::string_view title) {
  for (Label* label : txt_Titles) {
    label->Owner().SetActive(!title.empty());
    label->SetText(title);
  }
}
