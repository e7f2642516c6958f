// A price: the icon of the currency and "owned/needed", in a colour that shows whether the player can pay. It is
// updated when the player's amount changes, and a tap on it explains the currency. If the price is on a button and the
// player can't pay, the button becomes cream-coloured. The button still works, because its click shows how to get more
// of the currency.
//
//   {"use": "layouts/kit/cost", "name": "Stones"}             on a cream background
//   {"use": "layouts/kit/price-button", "name": "Start",      a button with a price; the whole button is tapped
//     "Label": {"key": "Button_Start"}, "Button": {"click": "OnClick_Start"}}
//
//   WIDGET(UICost, Stones)  Stones->Show(CurrencyType::HeroStone_Fire, 12);
#pragma once

#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/big_integer.h"
#include "media/sprite_manager.h"
#include "ui/frame/ui_part.h"

// Makes a button cream-coloured while the player can't pay. UICost does this for the button that it is on; call it for
// a button whose price is shown somewhere else.
void SetAffordable(Object& button, bool canPay);

class UICost : public UIPart {
 public:
  void Show(CurrencyType type, const BigInteger& needed);  // hidden if `needed` is 0, except for Free
  void ShowCards(int owned, int needed);                   // shows a number of hero cards
  // Shows how often the player can still enter this dungeon today: the number of tickets or, if there are none, of
  // adverts.
  void ShowEntries(StageType dungeon);
  void ShowFree();
  void Hide();
  bool IsEnough() const { return isEnough_; }
  void ShakeIfTooExpensive();  // shakes if the player can't pay

  std::string pattern = "{0}/{1}";  // {0} is the owned amount, {1} the needed one; "{1}" shows only the price
  int maxShown = 0;                 // larger amounts are shown as "99+"; 0: no limit
  Color enough = SpriteManager::GetCurrencyColor(true), missing = SpriteManager::GetCurrencyColor(false);
  FIELDS(pattern, maxShown, enough, missing)

 private:
  // Calls `showCost` now and whenever the player's amount of this currency changes.
  void KeepUpToDate(CurrencyType type, std::function<void()> showCost);
  void SetContent(CurrencyType picture, std::string_view text, bool isEnough);
  void UpdateButton();
  void OnClick_Currency();
  WIDGET(Image, img_Currency)
  WIDGET(Label, txt_Currency)
  CLICKS(OnClick_Currency)
  CurrencyType type_ = CurrencyType::None;
  bool isEnough_ = true;
  Subscription amountSubscription_;
};
