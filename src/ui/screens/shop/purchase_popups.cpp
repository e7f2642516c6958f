/*
 * Shows the currency and the formatted amount, and keeps the callback until the player confirms.
 * Confirming closes the popup before the callback runs, so a popup that the callback opens isn't
 * closed again. An empty callback is skipped.
 */
#include "ui/screens/shop/purchase_popups.h"

#include "foundation/values/money.h"
#include "media/sprite_manager.h"

POPUP(UIPopup_PurchaseCheck)
POPUP(UIPopup_PurchaseFail)

void UIPopup_PurchaseCheck::OnEnter(CurrencyType currency, BigInteger amount, std::function<void()> onPurchase) {
  img_Currency->SetPicture(SpriteManager::GetSprite(currency));
  txt_Currency->SetText(Function::MoneyFormatter::GetMoneyString(amount, currency));
  onPurchase_ = std::move(onPurchase);
}

void UIPopup_PurchaseCheck::OnClick_Purchase() {
  // Clears `onPurchase_` first, because the callback may open this popup again.
  const std::function<void()> onPurchase = std::move(onPurchase_);
  Close();
  if (onPurchase) onPurchase();
}
