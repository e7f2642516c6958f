// A grid that shows received rewards. The cells appear one after another. If there isn't enough space for all cells,
// the player can scroll the grid. Popups use the layout layouts/cells/reward-grid.
//
//   rewardGrid->Initialize("R_Level_7", true, true);
//   rewardGrid->AddDictionary(rewards);
//   const float seconds = rewardGrid->Show();
//
// A reward is a currency with a value. The value is an amount, or the id of a hero or relic, or the level of a rift
// stone (see resource_manager.h).
//
// Usually the player has already received the rewards. If not, the popup must call OnReward to give them to the player.
// When the player confirms the popup, it must call OnRewardEffect. Then the icons of the rewards fly to the top of the
// screen, where the player's currencies are shown.
#pragma once

#include "playerdata/owned/resource_manager.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/cards/slots.h"

class UIItem_Currency_RewardReceive;

// On `button`, shows the icons of those `rewardTypes` that can be doubled. Returns false if no reward can be doubled.
bool TryShowIconsOfDoublableRewards(const Object& button, const std::vector<CurrencyType>& rewardTypes);

class UIItem_RewardGrid : public UIPart {
 public:
  // Removes all rewards from the grid. When the player gets the next rewards, `logEventName` is written to the logs as
  // the reason. `stacksSameHeroes` and `stacksSameRelics` let copies of the same hero or relic share one cell, which
  // shows their number, such as "x3".
  void Initialize(std::string logEventName, bool stacksSameHeroes, bool stacksSameRelics);
  void AddCurrency(CurrencyType type, BigInteger value) { rewards_[type].push_back(std::move(value)); }
  void AddCurrency(CurrencyType type, const std::vector<BigInteger>& amountsOrLevels);
  void AddDictionary(const RewardLists& rewards);
  static bool CanShow(CurrencyType type);
  float Show();  // makes the cells, and returns the seconds until the last cell appears

  void OnReward();                   // gives the rewards to the player, but the shown currencies don't rise yet
  void OnRewardEffect();             // lets the icons of the rewards fly to the shown currencies, which then rise
  void SetIngredientDoubleReward();  // doubles ingredients and hero stones; does nothing when called again

  // settings
  float startDelay = 0.3f, tweenDelay = 0.1f;  // seconds before the first cell appears, and between two cells
  int maxColumns = 4;
  Vec2 spacing{20, 20};
  // The scale of the cells. The first value is used if the grid has one cell, the second if it has two cells, and so
  // on. Larger grids use the last value.
  std::vector<float> scaleByCellCount;
  float maxHeight = 900;  // if the rows need more space, the player can scroll
  std::string go_TweenScale = "layouts/cells/reward-pop", template_Hero = "layouts/cells/hero-slot",
              template_Relic = "layouts/cells/relic-slot", template_Currency = "layouts/cells/reward-currency";
  FIELDS(startDelay, tweenDelay, maxColumns, spacing, scaleByCellCount, maxHeight, go_TweenScale, template_Hero,
         template_Relic, template_Currency)

 private:
  // Returns whether copies of the same reward share one cell.
  bool AreSameItemsStacked(CurrencyType type) const;
  template <class Slot, class InitializeSlot>
  void AddItemCells(const std::vector<BigInteger>& itemIds, bool stacksSameItems, const std::string& layout,
                    InitializeSlot initializeSlot);
  void SetCurrency(CurrencyType type, const std::vector<BigInteger>& amountsOrLevels);
  void MakeRows(int neededCells);
  float GetNeededWidth() const;
  Object& AddCell(const std::string& layout);
  void OnClick_Slot(UIItem_Slot& slot);
  WIDGET(Box, content)

  std::string logEventName_;
  bool stacksSameHeroes_ = false, stacksSameRelics_ = false, areIngredientsDoubled_ = false;
  RewardLists rewards_;
  FlyingRewards rewardsToFlyToCounters_;  // rewards that the shown currencies include only after OnRewardEffect
  OrderedMap<CurrencyType, std::vector<Handle<UIItem_Currency_RewardReceive>>> currencyCells_;
  std::vector<Object*> rowsByCellIndex_;
  int cellCount_ = 0;
  float cellScale_ = 1;
  float layoutWidth_ = -1;  // the width in the layout; 0: the grid is as wide as its rows; -1: not read yet
};

// Starts all delayed tweens of `object` and its children now. Returns false if all tweens had already ended.
bool TrySkipTweenDelays(Object& object);

// A cell for a currency. It can count up to the amount, and show that the amount was doubled.
class UIItem_Currency_RewardReceive : public UICurrency {
 public:
  void SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText) override;
  void CountUp();  // lets the shown number rise from 0 to the amount
  void SetDoubleReward(bool isDoubled) {
    if (go_DoubleReward) go_DoubleReward->SetActive(isDoubled);
  }

 private:
  WIDGET(UITextLerp, txt_Currency)
  OPTIONAL_WIDGET(Object, go_DoubleReward)
  BigInteger value_;
};
