// What is known of a battle when it rests: which one it is, what it has earned, and who has fought for it. The pause
// shows it, and the result.
#pragma once

#include <vector>

#include "foundation/ids/character_type.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/gauges.h"

std::string BattleNumber();  // "1-4", "Level 3", "Floor 12"

// So far, in the order of the ids. Each rift stone stands alone, with its level.
std::vector<UICurrencyItemData> GetBattleRewards();

class UIPopup_GameResult_Item : public UICurrency {
 public:
  void SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText) override;
  using UICurrency::SetCurrency;
  void SetDouble();  // ingredients and hero stones were earned twice

 private:
  WIDGET(Image, img_Currency)
  WIDGET(Label, txt_Currency)
  WIDGET(Object, go_2X)
  CurrencyType type_{};
};

class UIPopup_Item_DamageMeter_Item : public UIPart {
 public:
  // The share of all damage. Its gauge fills after so many seconds, or stands there at once.
  void Set(CharacterType characterType, float allDamage, float delay, bool direct);
  void SetBest(bool isBest);

 protected:
  void Frame(float seconds) override;

 private:
  void SetText(float share);
  WIDGET(Image, img_Character)
  WIDGET(Label, txt_CharacterName)
  WIDGET(Label, txt_DamageMeter)
  WIDGET(GaugeFillAnimation, slider)
  float delay_ = 0, share_ = 0;
  bool active_ = true;
};

class UIPopup_Item_DamageMeter : public UIPart {
 public:
  void Set(bool direct);

  float wait = 0.8f, delay = 0.06f;  // seconds before the first gauge, and from one to the next
  FIELDS(wait, delay)

 private:
  WIDGETS(UIPopup_Item_DamageMeter_Item, items)
};
