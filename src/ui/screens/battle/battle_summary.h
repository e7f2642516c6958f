// Parts that both the pause popup and the result of a battle show: the battle's name, the rewards, and the damage of
// each hero.
#pragma once

#include <vector>

#include "foundation/ids/character_type.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/gauges.h"

std::string GetBattleName();  // such as "1-4", "Level 3" or "Floor 12"

// The rewards of the present battle so far, in the order of the currency ids. Rift stones aren't added up, because each
// has its own level.
std::vector<UICurrencyItemData> GetBattleRewards();

class UIPopup_GameResult_Item : public UICurrency {
 public:
  void SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText) override;
  using UICurrency::SetCurrency;
  void SetDouble();  // shows "x2" if the reward is an ingredient or hero stone, because these were doubled

 private:
  WIDGET(Image, img_Currency)
  WIDGET(Label, txt_Currency)
  WIDGET(Object, go_2X)
  CurrencyType type_{};
};

class UIPopup_Item_DamageMeter_Item : public UIPart {
 public:
  // Shows which part of `allDamage` the hero has done. The gauge fills after `delay` seconds. With `direct`, it is full
  // at once.
  void Set(CharacterType characterType, float allDamage, float delay, bool direct);
  void SetIsBest(bool isBest);

 protected:
  void Frame(float seconds) override;

 private:
  void SetText(float ratio);
  WIDGET(Image, img_Character)
  WIDGET(Label, txt_CharacterName)
  WIDGET(Label, txt_DamageMeter)
  WIDGET(GaugeFillAnimation, slider)
  float delay_ = 0, ratio_ = 0;
  bool hasStarted_ = true;
};

class UIPopup_Item_DamageMeter : public UIPart {
 public:
  void Set(bool direct);  // `direct`: without animations

  float wait = 0.8f, delay = 0.06f;  // seconds before the first gauge fills, and between two gauges
  FIELDS(wait, delay)

 private:
  WIDGETS(UIPopup_Item_DamageMeter_Item, items)
};
