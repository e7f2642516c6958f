// Connects amounts with the screens: who shows a currency hears of its changes, and gains are shown and fly to their
// counters. What is gained is the player's from the moment it is granted; a notice only shows it.
#pragma once

#include "engine/base/signal.h"
#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"
#include "playerdata/saving/hooks.h"
#include "tables/table.h"

struct TableShopPackageData;

// A part of a gain that has not reached its counter yet: see UserResourceData.
struct DelayedReward {
  CurrencyType type;
  int id;
};
using DelayedRewards = std::vector<DelayedReward>;

// While it lives, notices gather: what many claims bring is shown and confirmed once. If they bring nothing, nobody is
// told.
class RewardPopupBatch {
 public:
  explicit RewardPopupBatch(std::function<void()> confirmed = {}) : onConfirmed_(std::move(confirmed)) { open_ = this; }
  ~RewardPopupBatch();
  RewardPopupBatch(const RewardPopupBatch&) = delete;

 private:
  friend class UserResourceManager;
  void Add(const RewardLists& rewards, const std::string& eventName, std::function<void()> confirmed);
  static inline RewardPopupBatch* open_ = nullptr;
  RewardLists rewards_;
  std::string eventName_;  // of the first one
  std::function<void()> onConfirmed_;
  std::vector<std::function<void()>> confirmed_;  // by whoever gave something
};

class UserResourceManager : public SceneSingleton<UserResourceManager> {
 public:
  void LoadComplete() override;

  // Told after every change of a currency; None is told of all.
  static Signal<>& OnRefreshResource(CurrencyType currencyType);
  static void RefreshResource(CurrencyType currencyType);

  // Grants rewards and shows them in a notice; when the player confirms it, `endCallback` comes, and the amounts fly to
  // their counters. `eventName` says in the logs where they came from. With `onReward` false they have been granted
  // already, and are only shown. In battle there is no notice, and `endCallback` does not come.
  static void SetRewardReceivedPopup(const RewardLists& rewards, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  static void SetRewardReceivedPopup(const Rewards& rewards, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  static void SetRewardReceivedPopup(CurrencyType type, const BigInteger& value, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  static void InGameDirectAddCurrency(const RewardLists& rewards, const std::string& eventName);  // nothing uses it yet

  // What a screen of its own needs to grant and show rewards. The shares wait until they are let go; then they fly from
  // a place on the canvas, counted from its middle, or arrive at once where nobody draws them.
  static DelayedRewards OnReward(const RewardLists& rewards, const std::string& eventName);
  static DelayedRewards OnIngredientDoubleReward(const RewardLists& rewards,
                                                 const std::string& eventName);  // once more
  static void OnRewardEffect(const DelayedRewards& shares, Vec2 startPosition);
  static void OnReward(const RewardLists& rewards, const std::string& eventName, Vec2 startPosition);  // both in one
  static void GenerateCurrency_SpreadFly(CurrencyType currencyType, const BigInteger& addResourceCount,
                                         Vec2 startPosition);

  // The one place that knows what each kind of reward becomes. An entry is an amount, but for heroes, relics, profile
  // decorations and rift stones, where each is one thing: its id or its level. Writes no log: see OnReward.
  static DelayedRewards Grant(const RewardLists& rewards);
  // Whether a reward of this kind becomes the player's. Whoever sells asks before he takes the price.
  static bool CanGrant(CurrencyType type);

  static CurrencyType GetDungeonCurrencyType(StageType dungeonType);  // the ticket; None for other stages
};

// What is in it, one entry for each cell of a notice. The cards and stones of a hero's package are his own.
RewardLists GetPackageRewards(const TableShopPackageData& package);
