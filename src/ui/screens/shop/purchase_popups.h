// Two popups about payments. UIPopup_PurchaseCheck asks the player to confirm a high price. UIPopup_PurchaseFail tells
// him that he can't pay.
#pragma once

#include <functional>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "ui/frame/popup.h"

// If the player confirms the purchase, calls `onPurchase`, which must deduct the price.
class UIPopup_PurchaseCheck : public UIPopup<UIPopup_PurchaseCheck> {
 public:
  void OnEnter(CurrencyType currency, BigInteger amount, std::function<void()> onPurchase = {});

 private:
  void OnClick_Purchase();
  WIDGET(Image, img_Currency)
  WIDGET(Label, txt_Currency)
  CLICKS(OnClick_Purchase)
  std::function<void()> onPurchase_;
};

class UIPopup_PurchaseFail : public UIPopup<UIPopup_PurchaseFail> {};
