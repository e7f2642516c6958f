// Shows received rewards, one cell for each. The cells appear one after another. The grid has its own layout,
// layouts/cells/reward-grid, which popups use as a widget. If not all cells fit, the grid scrolls.
//
//   rewardGrid->Initialize("R_Level_7", true, true);
//   rewardGrid->AddDictionary(rewards);
//   const float seconds = rewardGrid->Show();
//
// An entry is an amount, a hero, a relic or a level, depending on its currency (resource_manager.h). Usually the player
// has received the rewards before the grid shows them. If a popup has to give them to the player itself, it calls
// OnReward, and OnRewardEffect when the player confirms. Then the icons of the currencies fly to their counters.
#pragma once

#include "playerdata/owned/resource_manager.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/cards/slots.h"

class UIItem_Currency_RewardReceive;

// Shows on the button "Double it!" which rewards it doubles: icons for ingredients and hero stones, if `types` has
// them. Returns false if `types` has neither.
bool ShowDoubleRewardIcons(const Object& button, const std::vector<CurrencyType>& types);

class UIItem_RewardGrid : public UIPart {
 public:
  // Clears the grid for new rewards. `eventName` is the source of the rewards, for the logs. With `heroActiveCount` or
  // `relicActiveCount`, equal heroes or relics share one cell with a count: "x3".
  void Initialize(std::string eventName, bool heroActiveCount, bool relicActiveCount);
  void AddCurrency(CurrencyType type, BigInteger value) { rewards_[type].push_back(std::move(value)); }
  void AddCurrency(CurrencyType type, const std::vector<BigInteger>& values);
  void AddDictionary(const RewardLists& rewards);
  static bool HasCell(CurrencyType type);  // rewards without a cell aren't shown
  float Show();                            // makes the cells, and returns the seconds until the last one has appeared

  void OnReward();                   // gives the rewards to the player; the counters don't show them yet
  void OnRewardEffect();             // lets the rewards of OnReward fly to their counters
  void SetIngredientDoubleReward();  // gives ingredients and hero stones a second time; further calls do nothing

  // settings
  float startDelay = 0.3f, tweenDelay = 0.1f;  // seconds before the first cell appears, and between two cells
  int columns = 4;
  Vec2 spacing{20, 20};
  // Scale of the cells for one cell, for two cells and so on. The last value is used for all larger numbers.
  std::vector<float> sizes;
  float maxHeight = 900;  // in units; a higher grid scrolls
  std::string go_TweenScale = "layouts/cells/reward-pop", template_Hero = "layouts/cells/hero-slot",
              template_Relic = "layouts/cells/relic-slot", template_Currency = "layouts/cells/reward-currency";
  FIELDS(startDelay, tweenDelay, columns, spacing, sizes, maxHeight, go_TweenScale, template_Hero, template_Relic,
         template_Currency)

 private:
  // Whether equal entries of this currency share a cell. Rift stones, profile frames and name effects follow the
  // setting for relics.
  bool AreMerged(CurrencyType type) const;
  template <class Slot, class InitializeSlot>
  void AddItemCells(const std::vector<BigInteger>& entries, bool areMerged, const std::string& layout,
                    InitializeSlot initializeSlot);
  void SetCurrency(CurrencyType type, const std::vector<BigInteger>& entries);
  void MakeRows(int count);
  float GetNeededWidth() const;  // the width that the rows need
  Object& AddCell(const std::string& layout);
  void OnClick_Slot(UIItem_Slot& slot);
  WIDGET(Box, content)

  std::string eventName_;
  bool heroActiveCount_ = false, relicActiveCount_ = false, doubleReward_ = false;
  RewardLists rewards_;
  DelayedRewards delayedRewards_;  // rewards that the counters don't show before OnRewardEffect
  OrderedMap<CurrencyType, std::vector<Handle<UIItem_Currency_RewardReceive>>> cells_;
  std::vector<Object*> rowOfCell_;
  int cellCount_ = 0;
  float cellScale_ = 1;
  float layoutWidth_ = -1;  // the width that the layout sets, or 0 if the grid is as wide as its rows; -1: not read yet
};

// Ends the start delays of all tweens below `object`, so that everything appears at once. Returns false if no tween was
// moving or waiting.
bool SkipDelays(Object& object);

// A cell for a currency. It can count up to its amount, and show that the amount was doubled.
class UIItem_Currency_RewardReceive : public UICurrency {
 public:
  void SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText) override;
  void CountUp();  // counts from 0 to its amount
  void SetDoubleReward(bool doubleReward) {
    if (go_DoubleReward) go_DoubleReward->SetActive(doubleReward);
  }

 private:
  WIDGET(UITextLerp, txt_Currency)
  OPTIONAL_WIDGET(Object, go_DoubleReward)
  BigInteger value_;
};
