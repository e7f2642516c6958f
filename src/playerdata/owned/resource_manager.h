// Grants rewards, and shows them in popups and as flying icons. The player owns a reward as soon as it is granted.
#pragma once

#include "engine/base/signal.h"
#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/table.h"

struct TableShopPackageData;

constexpr bool alsoGrant = true;  // for the last parameter of UserResourceManager::SetRewardReceivedPopup

// A granted reward whose icon is still flying to the currency display.
struct FlyingReward {
  CurrencyType type;
  int id;
};
using FlyingRewards = std::vector<FlyingReward>;

// Shows the rewards of several calls of SetRewardReceivedPopup in one popup. The destructor opens the popup.
// `onConfirmed` is called when the player closes the popup.
class RewardPopupCombiner {
 public:
  explicit RewardPopupCombiner(std::function<void()> onConfirmed = {}) : onConfirmed_(std::move(onConfirmed)) {
    activePopup_ = this;
  }
  ~RewardPopupCombiner();
  RewardPopupCombiner(const RewardPopupCombiner&) = delete;

 private:
  friend class UserResourceManager;
  void Add(const RewardLists& rewards, const std::string& eventName, std::function<void()> onConfirmed);
  static inline RewardPopupCombiner* activePopup_ = nullptr;
  RewardLists rewards_;
  std::string eventName_;  // the parameter of the first call of Add
  std::function<void()> onConfirmed_;
  std::vector<std::function<void()>> confirmedCallbacks_;  // one for each call of Add
};

class UserResourceManager : public SceneSingleton<UserResourceManager> {
 public:
  void LoadComplete() override;

  // Emitted after each change of this currency. The signal for CurrencyType::None is emitted after a change of any
  // currency.
  static Signal<>& OnRefreshResource(CurrencyType currencyType);
  static void RefreshResource(CurrencyType currencyType);

  // Shows rewards in a popup. If `onReward` is true, also grants them. `endCallback` is called when the player closes
  // the popup. During a battle, no popup opens.
  static void SetRewardReceivedPopup(const RewardLists& rewards, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  static void SetRewardReceivedPopup(const Rewards& rewards, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  static void SetRewardReceivedPopup(CurrencyType type, const BigInteger& value, const std::string& eventName,
                                     std::function<void()> endCallback, bool onReward);
  // Grants rewards during a battle, without a popup.
  static void InGameDirectAddCurrency(const RewardLists& rewards, const std::string& eventName);

  // ---- for screens that show rewards without the reward popup ----

  // Grants rewards. If they contain crystals, writes a log entry with `eventName`.
  static FlyingRewards OnReward(const RewardLists& rewards, const std::string& eventName);
  // Grants the ingredients and stones among `rewards` again, to double them.
  static FlyingRewards DoubleGrantedIngredientsAndStones(const RewardLists& rewards, const std::string& eventName);
  // Lets the icons of granted rewards fly to the currency displays. `startPosition` is relative to the center of the
  // canvas.
  static void OnRewardEffect(const FlyingRewards& flyingRewards, Vec2 startPosition);
  // Grants rewards, and immediately lets their icons fly to the currency displays.
  static void OnReward(const RewardLists& rewards, const std::string& eventName, Vec2 startPosition);
  // Grants an amount without a log entry, and immediately lets its icons fly to the currency display.
  static void GenerateCurrency_SpreadFly(CurrencyType currencyType, const BigInteger& amount, Vec2 startPosition);

  // Grants rewards without a log entry. For heroes, relics, frames and name effects, the numbers in `rewards` are ids.
  // For rift stones, the numbers are levels.
  static FlyingRewards Grant(const RewardLists& rewards);

  // Returns the type of the dungeon's tickets, or None for other stages.
  static CurrencyType GetDungeonCurrencyType(StageType dungeonType);
};

// Returns the rewards of a package. If the package contains a hero, the cards and stones are for this hero.
RewardLists GetPackageRewards(const TableShopPackageData& package);
