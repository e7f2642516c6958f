// A price: the picture of the currency and "owned/needed", in a colour that shows whether the player can pay. It
// updates itself when the player's amount changes, and a tap explains the currency. A button whose price the player
// can't pay is cream-coloured. It can still be tapped, because that shows him how to get what is missing.
//
//   {"use": "layouts/kit/cost", "name": "Stones"}             on cream grounds
//   {"use": "layouts/kit/price-button", "name": "Start",      inside of a button, which gets the tap; the price alone
//     "Label": {"key": "Button_Start"}, "Button": {"click": "OnClick_Start"}}
//
//   WIDGET(UICost, Stones)  Stones->Show(CurrencyType::HeroStone_Fire, 12);
#pragma once

#include "foundation/ids/currency_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/big_integer.h"
#include "media/sprite_manager.h"
#include "ui/frame/ui_part.h"

void ShowCanPay(Object& button, bool canPay);  // for a button whose price is shown elsewhere

class UICost : public UIPart {
 public:
  void Show(CurrencyType type, const BigInteger& needed);  // hidden if `needed` is 0, except for Free
  void ShowCards(int owned, int needed);                   // cards of a hero
  // The entries that are left today for a dungeon: tickets or, when they are used up, adverts.
  void ShowEntries(StageType dungeon);
  void ShowFree();
  void Hide();
  bool IsEnough() const { return isEnough_; }
  void ShakeIfTooExpensive();  // shakes if the player can't pay

  std::string pattern = "{0}/{1}";  // owned, needed; "{1}" is the price alone
  int maxShown = 0;                 // larger amounts are shown as "99+"; 0: no limit
  Color enough = SpriteManager::GetCurrencyColor(true), missing = SpriteManager::GetCurrencyColor(false);
  FIELDS(pattern, maxShown, enough, missing)

 private:
  void Follow(CurrencyType type, std::function<void()> draw);
  void Draw(CurrencyType picture, std::string_view text, bool isEnough);
  void ShowOnButton();
  void OnClick_Currency();
  WIDGET(Image, img_Currency)
  WIDGET(Label, txt_Currency)
  CLICKS(OnClick_Currency)
  CurrencyType type_ = CurrencyType::None;
  bool isEnough_ = true;
  Subscription changed_;
};
