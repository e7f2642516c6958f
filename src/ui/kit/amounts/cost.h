// Shows a price: the icon of the currency, and the owned and the needed amount, such as "5/12". The colour of the text
// shows whether the player can pay. The price is updated when the player's amount changes. A tap on the price explains
// the currency.
//
// If the price is on a button and the player can't pay, the button becomes cream-coloured. The player can still tap the
// button, which then shows how to get more of the currency.
//
//   {"use": "layouts/kit/cost", "name": "Stones"}             on a cream background
//   {"use": "layouts/kit/price-button", "name": "Start",      a button with a price; the whole button is tapped
//     "Label": {"translationKey": "Button_Start"}, "Button": {"clickName": "OnClick_Start"}}
//
//   WIDGET(UICost, Stones)  Stones->Show(CurrencyType::HeroStone_Fire, 12);
#pragma once

#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/big_integer.h"
#include "media/sprite_manager.h"
#include "ui/frame/ui_part.h"

// Makes a button cream-coloured if the player can't pay, or restores its normal colour. Buttons with a UICost don't
// need this function.
void SetAffordableStyle(Object& button, bool canPay);

class UICost : public UIPart {
 public:
  void Show(CurrencyType type, const BigInteger& needed);  // hides the price if `needed` is 0; shows "free" for Free
  void ShowCards(int owned, int needed);                   // shows a number of hero cards
  // Shows how many tickets for the dungeon the player has. Without a ticket, he can watch an advert to enter. So if he
  // has no tickets, shows how many adverts he can still watch today.
  void ShowDungeonTicketsOrAdverts(StageType dungeon);
  void ShowFree();
  void Hide();
  bool IsAffordable() const { return isAffordable_; }
  void ShakeIfTooExpensive();

  std::string amountFormat = "{0}/{1}";  // {0} is the owned amount, {1} the needed one; "{1}" shows only the price
  int maxShown = 0;                      // for example 99: larger amounts are shown as "99+"; 0: no limit
  Color affordableColor = SpriteManager::GetCurrencyColor(true),
        unaffordableColor = SpriteManager::GetCurrencyColor(false);
  FIELDS(amountFormat, maxShown, affordableColor, unaffordableColor)

 private:
  // Calls `showCost` now, and again whenever the player's amount of the currency `type` changes.
  void RunNowAndOnAmountChange(CurrencyType type, std::function<void()> showCost);
  void ShowIconAndText(CurrencyType currency, std::string_view text, bool isAffordable);
  void UpdateButtonStyle();
  void OnClick_Currency();
  WIDGET(Image, img_Currency)
  WIDGET(Label, txt_Currency)
  CLICKS(OnClick_Currency)
  CurrencyType currencyExplainedOnTap_ = CurrencyType::None;
  bool isAffordable_ = true;
  Subscription amountSubscription_;
};
