// Connects amounts with the screens: who shows a currency hears of its changes, and gains are shown and fly to their
// counters. What is gained is granted here; a notice only shows it.
#pragma once

#include "engine/signal.h"
#include "foundation/singleton.h"
#include "foundation/types.h"
#include "playerdata/hooks.h"
#include "tables/table.h"

class UserResourceManager : public SceneSingleton<UserResourceManager> {
 public:
  void LoadComplete(std::function<void()> complete) override;

  // Told after every change of a currency; None is told of all.
  static Signal<>& OnRefreshResource(CurrencyType currencyType);
  static void RefreshResource(CurrencyType currencyType);

  // Grants rewards, of whatever kind. `eventName` says in the logs where they came from. With `onReward` false they
  // have been granted already, and are only shown. In battle they are granted without a notice and without
  // `endCallback`.
  static void SetRewardReceivedPopup(const RewardLists& rewards, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  static void SetRewardReceivedPopup(const Rewards& rewards, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  static void SetRewardReceivedPopup(CurrencyType type, const BigInteger& value, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  static void InGameDirectAddCurrency(const RewardLists& rewards, const std::string& eventName);
  // The one place that knows what each kind of reward becomes: cards, relics, stones, amounts.
  static void OnReward(const RewardLists& rewards, const std::string& eventName, Vec2 startPosition);

  static void GenerateCurrency_SpreadFly(CurrencyType currencyType, const BigInteger& addResourceCount,
                                         Vec2 startPosition);
  static CurrencyType GetDungeonCurrencyType(StageType dungeonType);  // the ticket; None for other stages
};
