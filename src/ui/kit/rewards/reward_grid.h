// Shows rewards: a cell for each thing. The cells pop up one after another. The grid has its own layout,
// layouts/cells/reward-grid, which popups use as a widget. If not everything fits, it scrolls.
//
//   rewardGrid->Initialize("R_Level_7", true, true);
//   rewardGrid->AddDictionary(rewards);
//   const float seconds = rewardGrid->Show();
//
// The meaning of an entry depends on its currency (resource_manager.h): an amount, a hero, a relic or a level. Most
// rewards were given to the player before the grid shows them. If a popup has to give them itself, it calls OnReward,
// and OnRewardEffect when the player confirms. Then the gains fly to their counters.
#pragma once

#include "playerdata/owned/resource_manager.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/cards/slots.h"

class UIItem_Currency_RewardReceive;

// "Double it!" gives ingredients and hero stones once more, and shows which of both there are. False: neither.
bool ShowDoubled(const Object& button, const std::vector<CurrencyType>& gains);

class UIItem_RewardGrid : public UIPart {
 public:
  // Clears the grid for new rewards. `eventName` is the source of the rewards, for the logs. With heroActiveCount or
  // relicActiveCount, equal heroes or relics share one cell: "x3".
  void Initialize(std::string eventName, bool heroActiveCount, bool relicActiveCount);
  void AddCurrency(CurrencyType type, BigInteger value) { rewards_[type].push_back(std::move(value)); }
  void AddCurrency(CurrencyType type, const std::vector<BigInteger>& values);
  void AddDictionary(const RewardLists& rewards);
  static bool HasCell(CurrencyType type);  // rewards without a cell aren't shown
  float Show();                            // makes the cells; returns the seconds until the last one has appeared

  void OnReward();
  void OnRewardEffect();
  void SetIngredientDoubleReward();  // gives ingredients and hero stones a second time; only works once

  // settings
  float startDelay = 0.3f, tweenDelay = 0.1f;  // seconds before the first cell, and between cells
  int columns = 4;
  Vec2 spacing{20, 20};
  std::vector<float> sizes;  // scale of the cells if there is one, if there are two, ...; the last value also for more
  float maxHeight = 900;     // in units; a higher grid scrolls
  std::string go_TweenScale = "layouts/cells/reward-pop", template_Hero = "layouts/cells/hero-slot",
              template_Relic = "layouts/cells/relic-slot", template_Currency = "layouts/cells/reward-currency";
  FIELDS(startDelay, tweenDelay, columns, spacing, sizes, maxHeight, go_TweenScale, template_Hero, template_Relic,
         template_Currency)

 private:
  bool IsCounted(CurrencyType type) const;  // rift stones and decorations of profiles count as relics
  template <class Slot, class Fill>
  void SetItems(const std::vector<BigInteger>& entries, bool isCounted, const std::string& layout, Fill fill);
  void SetCurrency(CurrencyType shown, const std::vector<BigInteger>& entries);
  void MakeRows(int count);
  float Width() const;  // the width that its rows need
  Object& NewCell(const std::string& layout);
  void OnClick_Slot(UIItem_Slot& slot);
  WIDGET(Box, content)

  std::string eventName_;
  bool heroActiveCount_ = false, relicActiveCount_ = false, doubleReward_ = false;
  RewardLists rewards_;
  DelayedRewards shares_;  // the shares that OnRewardEffect sends to their counters
  OrderedMap<CurrencyType, std::vector<Handle<UIItem_Currency_RewardReceive>>> cells_;
  std::vector<Object*> places_;  // the row of each cell
  int cellCount_ = 0;
  float size_ = 1;    // scale of the cells
  float width_ = -1;  // the width in the layout
};

// For an impatient player: all tweens below that still wait begin now. False if nothing below is moving any more.
bool SkipDelays(Object& object);

// The cell of an amount, with a mark if it was doubled.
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
