// What something costs: its picture and "owned/needed", in the colour of whether the player can pay. It follows what he
// has by itself, and a tap tells what the currency is. A button with a price that he can't pay is cream; it may still
// be tapped, since that tells him how to get what is missing.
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

void ShowCanPay(Object& button, bool canPay);  // for one whose price stands elsewhere

class UICost : public UIPart {
 public:
  void Show(CurrencyType type, const BigInteger& needed);  // hidden where nothing is needed, but for Free
  void ShowCards(int owned, int needed);                   // of a hero
  // What is left today for a dungeon: tickets or, when they are used up, adverts.
  void ShowEntries(StageType dungeon);
  void ShowFree();
  void Hide();
  bool IsEnough() const { return isEnough_; }
  void RefuseIfMissing();  // the answer to who tries to pay all the same: a shake

  std::string pattern = "{0}/{1}";  // owned, needed; "{1}" is the price alone
  int most = 0;                     // who owns more reads "99+"; 0: always the amount
  Color enough = SpriteManager::GetCurrencyColor(true), missing = SpriteManager::GetCurrencyColor(false);
  FIELDS(pattern, most, enough, missing)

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
