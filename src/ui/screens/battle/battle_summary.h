// Parts of the pause popup and of the result popup. Both show the name of the battle, the rewards, and the damage of
// each hero.
#pragma once

#include <vector>

#include "foundation/ids/character_type.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/gauges.h"

std::string GetBattleName();  // such as "1-4", "Level 3" or "Floor 12"

// Returns the rewards that the player has collected in the present battle. Amounts of the same currency are added up.
// Each rift stone has its own entry, because rift stones have different levels.
std::vector<UICurrencyItemData> GetBattleRewards();

class UIPopup_GameResult_Item : public UICurrency {
 public:
  void SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText) override;
  using UICurrency::SetCurrency;
  void SetDouble();  // shows "x2" if the reward can be doubled, that is, if it is an ingredient or hero stone

 private:
  WIDGET(Image, img_Currency)
  WIDGET(Label, txt_Currency)
  WIDGET(Object, go_2X)
  CurrencyType type_{};
};

class UIPopup_Item_DamageMeter_Item : public UIPart {
 public:
  // Shows the hero's share of `totalDamage` in a progress bar. The progress bar starts to rise after `startDelay`
  // seconds. If `isImmediate` is true, there is no animation.
  void Set(CharacterType characterType, float totalDamage, float startDelay, bool isImmediate);
  void SetIsBest(bool isBest);

 protected:
  void OnUpdate(float seconds) override;

 private:
  void SetText(float ratio);
  WIDGET(Image, img_Character)
  WIDGET(Label, txt_CharacterName)
  WIDGET(Label, txt_DamageMeter)
  WIDGET(GaugeFillAnimation, slider)
  float secondsUntilGaugeStart_ = 0;
  float damageRatio_ = 0;  // the hero's share of the total damage, from 0 to 1
  bool hasGaugeStarted_ = true;
};

class UIPopup_Item_DamageMeter : public UIPart {
 public:
  void Set(bool isImmediate);  // withoutAnimation or withAnimation

  float firstRowDelay = 0.8f, delayPerRow = 0.06f;  // seconds before the first progress bar rises, and between two bars
  FIELDS(firstRowDelay, delayPerRow)

 private:
  WIDGETS(UIPopup_Item_DamageMeter_Item, items)
};
