// Grants rewards, and connects currencies with the screens that show them. Rewards belong to the player as soon as they
// are granted. The reward popup and the icons that fly to the counters only show them.
#pragma once

#include "engine/base/signal.h"
#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"
#include "playerdata/saving/hooks.h"
#include "tables/table.h"

struct TableShopPackageData;

// A part of a reward whose icon hasn't reached its counter yet: see UserResourceData.
struct DelayedReward {
  CurrencyType type;
  int id;
};
using DelayedRewards = std::vector<DelayedReward>;

// While this object exists, rewards are collected instead of shown. Its destructor shows all of them in one popup, and
// `onConfirmed` is called when the player closes the popup. Without rewards, neither happens.
class RewardPopupBatch {
 public:
  explicit RewardPopupBatch(std::function<void()> onConfirmed = {}) : onConfirmed_(std::move(onConfirmed)) {
    open_ = this;
  }
  ~RewardPopupBatch();
  RewardPopupBatch(const RewardPopupBatch&) = delete;

 private:
  friend class UserResourceManager;
  void Add(const RewardLists& rewards, const std::string& eventName, std::function<void()> onConfirmed);
  static inline RewardPopupBatch* open_ = nullptr;
  RewardLists rewards_;
  std::string eventName_;  // of the first reward
  std::function<void()> onConfirmed_;
  std::vector<std::function<void()>> callbacks_;  // one for each call of Add
};

class UserResourceManager : public SceneSingleton<UserResourceManager> {
 public:
  void LoadComplete() override;

  // Emitted after each change of the currency. The signal of None is emitted for all currencies.
  static Signal<>& OnRefreshResource(CurrencyType currencyType);
  static void RefreshResource(CurrencyType currencyType);

  // Grants rewards and shows them in a popup. When the player closes it, `endCallback` is called, and the icons fly to
  // their counters. `eventName` tells the logs where the rewards come from. If `onReward` is false, the rewards were
  // granted before and are only shown. During a battle, no popup opens, and `endCallback` isn't called.
  static void SetRewardReceivedPopup(const RewardLists& rewards, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  static void SetRewardReceivedPopup(const Rewards& rewards, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  static void SetRewardReceivedPopup(CurrencyType type, const BigInteger& value, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  // Grants rewards during a battle, without a popup.
  static void InGameDirectAddCurrency(const RewardLists& rewards, const std::string& eventName);

  // For screens that show rewards themselves. OnReward grants the rewards, and OnRewardEffect later lets their icons
  // fly from `startPosition`, which is relative to the center of the canvas. If no counter is visible, the rewards
  // arrive at once.
  static DelayedRewards OnReward(const RewardLists& rewards, const std::string& eventName);
  // Grants the ingredients and stones a second time.
  static DelayedRewards OnIngredientDoubleReward(const RewardLists& rewards, const std::string& eventName);
  static void OnRewardEffect(const DelayedRewards& delayedRewards, Vec2 startPosition);
  // Calls OnReward and OnRewardEffect.
  static void OnReward(const RewardLists& rewards, const std::string& eventName, Vec2 startPosition);
  static void GenerateCurrency_SpreadFly(CurrencyType currencyType, const BigInteger& addResourceCount,
                                         Vec2 startPosition);

  // Grants rewards without a log entry: see OnReward. All rewards go through this function. Entries are amounts, except
  // for heroes, relics, profile decorations and rift stones, where each entry is the id or the level of one item.
  static DelayedRewards Grant(const RewardLists& rewards);
  // Whether rewards of this type can be granted. Shops must check this before they take the price.
  static bool CanGrant(CurrencyType type);

  static CurrencyType GetDungeonCurrencyType(StageType dungeonType);  // the dungeon's ticket; None for other stages
};

// The rewards of a package, one entry for each cell of the reward popup. Cards and stones in a hero's package belong to
// that hero.
RewardLists GetPackageRewards(const TableShopPackageData& package);
