// What stands between a price and the player's money: the question before a larger expense, and the news that there is
// not enough.
#pragma once

#include <functional>

#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "ui/frame/popup.h"

// It never pays by itself: `onPurchase` does, if the player agrees.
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
