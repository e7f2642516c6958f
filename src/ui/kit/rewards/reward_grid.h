// Shows what one gets: a cell for each thing, popping up one after another. It is a layout of its own, layouts/cells/
// reward-grid, which popups use as a widget; if there is more than fits, it scrolls.
//
//   rewardGrid->Initialize("R_Level_7", true, true);
//   rewardGrid->AddDictionary(rewards);
//   const float seconds = rewardGrid->Show();
//
// What an entry means depends on its currency, as everywhere (resource_manager.h): an amount, a hero, a relic, a level.
// Most of it was granted when the grid is asked to show it. Where a popup grants by itself, it calls OnReward, and
// OnRewardEffect when the player confirms: then the gains fly to their counters.
#pragma once

#include "playerdata/owned/resource_manager.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/kit/cards/slots.h"

class UIItem_Currency_RewardReceive;

class UIItem_RewardGrid : public UIPart {
 public:
  // Begins anew, also where it showed something already. `eventName` tells in the logs where it came from. With a
  // count, equal heroes or relics share one cell: "x3".
  void Initialize(std::string eventName, bool heroActiveCount, bool relicActiveCount);
  void AddCurrency(CurrencyType type, BigInteger value) { rewards_[type].push_back(std::move(value)); }
  void AddCurrency(CurrencyType type, const std::vector<BigInteger>& values);
  void AddDictionary(const RewardLists& rewards);
  static bool HasCell(CurrencyType type);  // the rest is granted without being seen
  float Show();                            // makes the cells; answers when the last one has come, in seconds from now

  void OnReward();
  void OnRewardEffect();
  void SetIngredientDoubleReward();  // grants ingredients and hero stones once more, but only once

  // settings: the layouts of the cells and of what makes them pop up
  float startDelay = 0.3f, tweenDelay = 0.1f;  // seconds before the first cell, and from one to the next
  int columns = 4;
  Vec2 spacing{20, 20};
  std::vector<float> sizes;  // how large the cells are: a single one, each of two ...; the last one holds for more
  float maxHeight = 900;     // units; what needs more scrolls
  std::string go_TweenScale = "layouts/cells/reward-pop", template_Hero = "layouts/cells/hero-slot",
              template_Relic = "layouts/cells/relic-slot", template_Currency = "layouts/cells/reward-currency";
  FIELDS(startDelay, tweenDelay, columns, spacing, sizes, maxHeight, go_TweenScale, template_Hero, template_Relic,
         template_Currency)

 private:
  bool IsCounted(CurrencyType type) const;  // rift stones and what decorates a profile go with the relics
  template <class Slot, class Fill>
  void SetThings(const std::vector<BigInteger>& entries, bool isCounted, const std::string& layout, Fill fill);
  void SetCurrency(CurrencyType shown, const std::vector<BigInteger>& entries);
  void MakeRows(int count);
  float Width() const;  // that its rows need
  Object& NewCell(const std::string& layout);
  void OnClick_Slot(UIItem_Slot& slot);
  WIDGET(Box, content)

  std::string eventName_;
  bool heroActiveCount_ = false, relicActiveCount_ = false, doubleReward_ = false;
  RewardLists rewards_;
  RewardShares shares_;  // wait for OnRewardEffect
  OrderedMap<CurrencyType, std::vector<Handle<UIItem_Currency_RewardReceive>>> cells_;
  std::vector<Object*> places_;  // the row of each cell
  int cellCount_ = 0;
  float size_ = 1;    // of each cell
  float width_ = -1;  // as the layout has it
};

// For a player who can't wait: tweens below that wait for their turn begin now. False: everything has come to rest.
bool Hurry(Object& object);

// The cell of an amount. It has a mark for what was doubled.
class UIItem_Currency_RewardReceive : public UICurrency {
 public:
  void SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText) override;
  void CountUp();  // from 0 to its amount
  void SetDoubleReward(bool doubleReward) {
    if (go_DoubleReward) go_DoubleReward->SetActive(doubleReward);
  }

 private:
  WIDGET(UITextLerp, txt_Currency)
  OPTIONAL_WIDGET(Object, go_DoubleReward)
  BigInteger value_;
};
