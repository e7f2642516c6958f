/*
 * Turns lists of rewards into things the player owns, then shows them. Heroes and relics go
 * straight into their own data, while currencies are stored in UserResourceData as delayed
 * amounts, under ids that the icons carry. Grant sorts the rewards by type, OnReward adds the
 * crystal log and the save, and OnRewardEffect hands the returned ids to the icons. With a popup,
 * the ids wait in the confirmation callback, so the icons start after the player has closed it.
 */
#include "playerdata/owned/resource_manager.h"

#include <algorithm>
#include <numeric>

#include "engine/base/log.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/session.h"
#include "foundation/values/item_counts.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/shop.h"

COMPONENT(UserResourceManager)

namespace {
using enum CurrencyType;

// std::accumulate adds up in the type of its start value, so the start value has to be a
// BigInteger. A plain 0 would keep the running total in an int.
BigInteger Sum(const std::vector<BigInteger>& amounts) {
  return std::accumulate(amounts.begin(), amounts.end(), BigInteger());
}

// Grants an amount as several flying rewards, and adds them to `flyingRewards`. Each flying reward is shown as an icon
// that flies to the currency display.
void GrantAsFlyingRewards(FlyingRewards& flyingRewards, CurrencyType type, const BigInteger& amount) {
  // For zero or a negative amount, nothing is added to `flyingRewards`, so a reward list with
  // entries can still lead to an empty result.
  if (amount <= 0) return;
  // Each flying reward gets a new id. An id isn't used again in the same session, even after the reward's icon has
  // reached its display.
  static int lastFlyingRewardID = 0;
  UserResourceData& resources = UserDataManager::UserResourceData;
  // The count has to be at least 1 here, because the next line divides by it.
  const int iconCount = Function::GetResourceEffectCount(type, amount);
  const BigInteger amountPerIcon = amount / iconCount;
  BigInteger remainingAmount = amount;
  for (int icon = 1; icon <= iconCount; ++icon) {
    // std::as_const selects the const operator[], so the search for a free id doesn't add an entry
    // for the type to the saved dictionary.
    do ++lastFlyingRewardID;  // skips ids of an earlier session that are still in the save
    while (std::as_const(resources.DelayedCurrencyDictionary2)[type].contains(lastFlyingRewardID));
    const bool isLastIcon = icon == iconCount;
    // The last icon takes what the division left over. For example, an amount of 10 with 3 icons
    // gives 3, 3 and 10 - 3 - 3 = 4, so the parts add up to exactly the amount.
    resources.AddDelayedCurrency(type, lastFlyingRewardID, isLastIcon ? remainingAmount : amountPerIcon);
    remainingAmount -= amountPerIcon;
    flyingRewards.push_back({type, lastFlyingRewardID});
  }
}
}  // namespace

void UserResourceManager::LoadComplete() {
  // Completes the rewards whose icons were still flying when the game was closed.
  UserDataManager::UserResourceData.SyncDelayedCurrency();
  SceneSingleton::LoadComplete();
}

// ---- listeners ----

Signal<>& UserResourceManager::OnRefreshResource(CurrencyType currencyType) {
  // The static map is created at the first call, so listeners can subscribe at any point of the
  // program's start. The signal of a currency is created when it is first asked for.
  static OrderedMap<CurrencyType, Signal<>> signals;
  return signals[currencyType];
}

void UserResourceManager::RefreshResource(CurrencyType currencyType) {
  // Listeners for all currencies run before those of the single currency. Pass a real currency,
  // because None would emit the general signal twice.
  OnRefreshResource(None).Emit();
  OnRefreshResource(currencyType).Emit();
}

// ---- granting ----

FlyingRewards UserResourceManager::Grant(const RewardLists& rewards) {
  FlyingRewards flyingRewards;
  // The type decides how the numbers are read: as ids, as levels, or as amounts that can be added
  // up. Summing ids or levels would produce a different item, so a new type needs the right case
  // here.
  for (const auto& [type, amountsOrIDs] : rewards) switch (type) {
      case Hero:
      case Hero_Card_Normal:
      case Hero_Card_Rare:
      case Hero_Card_Epic:
      case Hero_Card_Legend:
        // Equal ids are grouped into one call. For example, the list 5, 5, 8 adds two cards of
        // hero 5 and one card of hero 8. Cards and relics produce no flying reward.
        for (const auto& [hero, count] : CountEqualValues(amountsOrIDs))
          UserDataManager::UserHeroData.AddHeroCard(CharacterType(hero), count);
        break;
      case Relic:
      case Relic_Card_Normal:
      case Relic_Card_Rare:
      case Relic_Card_Epic:
      case Relic_Card_Legend:
        for (const auto& [relic, count] : CountEqualValues(amountsOrIDs))
          UserDataManager::UserRelicData.AddRelicCount(relic, count);
        break;
      case HeroStone:
        // HeroStone stands for no particular kind of stone, so the amount is booked under the
        // current stone type. The flying rewards carry this type too, so that their ids are found
        // again.
        GrantAsFlyingRewards(flyingRewards, UserDataManager::UserResourceData.CurrentStoneType, Sum(amountsOrIDs));
        break;
      case ProfileFrame:
      case ProfileNameEffect:
        // The entries are ids, so they are counted, not summed. Two entries with the ids 3 and 7
        // grant two rewards of amount 1, not one of amount 10.
        for (size_t i = 0; i < amountsOrIDs.size(); ++i) GrantAsFlyingRewards(flyingRewards, type, 1);
        break;
      case RiftStone:
        // The levels aren't added up: 4 and 6 are two stones of these levels, not one stone of
        // level 10.
        for (const BigInteger& level : amountsOrIDs) GrantAsFlyingRewards(flyingRewards, type, level);
        break;
      // This entry only tells GetPackageRewards how many cards a package holds. The empty case
      // keeps it away from the default branch.
      case Hero_Card_Count: break;
      case RiftPoint: GrantAsFlyingRewards(flyingRewards, type, Sum(amountsOrIDs)); break;
      default:
        // An unsupported type is logged and skipped, and the loop still grants the remaining
        // rewards.
        if (Function::IsGrantableCurrency(type))
          GrantAsFlyingRewards(flyingRewards, type, Sum(amountsOrIDs));
        else
          LogError("Rewards of the type {} can't be granted", Name(type));
    }
  return flyingRewards;
}

FlyingRewards UserResourceManager::OnReward(const RewardLists& rewards, const std::string& eventName) {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  // The log compares the balance before and after the grant. Grant books crystals as delayed
  // amounts, so this depends on GetRealCurrency counting those as well.
  const BigInteger crystalsBefore = resources.GetRealCurrency(Crystal);
  FlyingRewards flyingRewards = Grant(rewards);
  const BigInteger crystalsAfter = resources.GetRealCurrency(Crystal);
  if (crystalsAfter != crystalsBefore) GameCallbacks::Get().SendCrystalLog(eventName, crystalsBefore, crystalsAfter);
  // A caller that marks a reward as claimed has to do so before calling OnReward, so that one save
  // contains both the mark and the reward.
  UserDataManager::UserResourceData.Save(atOnce);  // also saves that the reward is claimed
  return flyingRewards;
}

FlyingRewards UserResourceManager::DoubleGrantedIngredientsAndStones(const RewardLists& rewards,
                                                                     const std::string& eventName) {
  // The first grant must already have happened, since this adds the same amounts once more: 50
  // granted stones become 100. If nothing matches, OnReward runs with an empty list and just
  // saves.
  RewardLists ingredientsAndStones;
  for (const auto& [type, amountsOrIDs] : rewards)
    if (Function::IsIngredient(type) || Function::IsStone(type)) ingredientsAndStones[type] = amountsOrIDs;
  return OnReward(ingredientsAndStones, eventName);
}

void UserResourceManager::OnRewardEffect(const FlyingRewards& flyingRewards, Vec2 startPosition) {
  for (const auto& [type, id] : flyingRewards) {
    const bool isFlying = GameCallbacks::Get().FlyIconToCurrencyDisplay(type, id, startPosition);
    // If no icon can fly, for example because the display is missing, no arrival would complete
    // the amount, so it is completed here.
    if (!isFlying) UserDataManager::UserResourceData.RemoveDelayedCurrency(type, id);  // adds the amount at once
  }
}

void UserResourceManager::OnReward(const RewardLists& rewards, const std::string& eventName, Vec2 startPosition) {
  OnRewardEffect(OnReward(rewards, eventName), startPosition);
}

void UserResourceManager::GenerateCurrency_SpreadFly(CurrencyType currencyType, const BigInteger& amount,
                                                     Vec2 startPosition) {
  FlyingRewards flyingRewards;
  // Unlike OnReward, this function doesn't call Save itself. CollectTableGold, for example,
  // requests the save for its own change.
  GrantAsFlyingRewards(flyingRewards, currencyType, amount);
  OnRewardEffect(flyingRewards, startPosition);
}

// ---- reward popups ----

void RewardPopupCombiner::Add(const RewardLists& rewards, const std::string& eventName,
                              std::function<void()> onConfirmed) {
  // The empty callback list marks the first call, so this check has to come before the push_back.
  if (confirmedCallbacks_.empty()) eventName_ = eventName;
  confirmedCallbacks_.push_back(std::move(onConfirmed));
  for (const auto& [type, amountsOrIDs] : rewards) {
    std::vector<BigInteger>& combinedAmountsOrIDs = rewards_[type];
    // Amounts are merged into the first entry: 100 plus the list 20, 30 gives 150. Ids and levels
    // are appended, so that 5 plus the list 5, 8 gives 5, 5, 8. The first list of a type is copied
    // unchanged.
    const bool canAddAmounts = Function::IsCountedCurrency(type) && !combinedAmountsOrIDs.empty();
    if (canAddAmounts)
      combinedAmountsOrIDs.front() += Sum(amountsOrIDs);
    else
      combinedAmountsOrIDs.insert(combinedAmountsOrIDs.end(), amountsOrIDs.begin(), amountsOrIDs.end());
  }
}

RewardPopupCombiner::~RewardPopupCombiner() {
  // Cleared first, so that a callback below which shows more rewards opens a popup of its own and
  // doesn't add to this object while it is being destroyed.
  activePopup_ = nullptr;
  // Without a call of Add, no popup opens and `onConfirmed_` isn't called. This is also the case
  // during a battle, where SetRewardReceivedPopup returns before it reaches Add.
  if (confirmedCallbacks_.empty()) return;
  // The callbacks are moved into the lambda because the player may close the popup long after this
  // object is gone.
  const auto onConfirmed = [onPopupConfirmed = std::move(onConfirmed_), callbacks = std::move(confirmedCallbacks_)] {
    if (onPopupConfirmed) onPopupConfirmed();
    // These need no check for an empty function, because SetRewardReceivedPopup passes a lambda to
    // Add.
    for (const std::function<void()>& callback : callbacks) callback();
  };
  // If the popup can't be shown, the callbacks run at once. Otherwise the icons of rewards that
  // are already granted would not start.
  if (!GameCallbacks::Get().TryShowRewardPopup(rewards_, eventName_, onConfirmed)) onConfirmed();
}

void UserResourceManager::InGameDirectAddCurrency(const RewardLists& rewards, const std::string& eventName) {
  // The third argument selects the overload that also starts the icons. An empty Vec2 is the
  // center of the canvas.
  OnReward(rewards, eventName, {});
}

void UserResourceManager::SetRewardReceivedPopup(const RewardLists& rewards, const std::string& eventName,
                                                 std::function<void()> endCallback, bool onReward) {
  // Granting comes before showing. If the game is closed while the popup is open, the rewards are
  // already saved, and LoadComplete completes their delayed amounts at the next start. Without
  // `onReward`, the list stays empty and no icons fly.
  const FlyingRewards flyingRewards = onReward ? OnReward(rewards, eventName) : FlyingRewards();
  const bool canShowPopup = Session::Current().GameStep == GameStep::OutGame;
  static constexpr Vec2 canvasCenter{};
  // On this path `endCallback` isn't called, so a caller must not put steps into it that are also
  // needed during a battle.
  if (!canShowPopup) return OnRewardEffect(flyingRewards, canvasCenter);
  const auto onConfirmed = [flyingRewards, endCallback = std::move(endCallback)] {
    if (endCallback) endCallback();
    OnRewardEffect(flyingRewards, canvasCenter);
  };
  // The rewards join the combined popup, which opens when the combiner goes out of scope. The
  // grant above has already happened, so the combiner only has to show them.
  if (RewardPopupCombiner::activePopup_) return RewardPopupCombiner::activePopup_->Add(rewards, eventName, onConfirmed);
  if (!GameCallbacks::Get().TryShowRewardPopup(rewards, eventName, onConfirmed)) onConfirmed();
}

void UserResourceManager::SetRewardReceivedPopup(const Rewards& rewards, const std::string& eventName,
                                                 std::function<void()> endCallback, bool onReward) {
  RewardLists rewardLists;
  for (const auto& [type, amount] : rewards) rewardLists[type].push_back(amount);
  SetRewardReceivedPopup(rewardLists, eventName, std::move(endCallback), onReward);
}

void UserResourceManager::SetRewardReceivedPopup(CurrencyType type, const BigInteger& value,
                                                 const std::string& eventName, std::function<void()> endCallback,
                                                 bool onReward) {
  SetRewardReceivedPopup(RewardLists{{type, {value}}}, eventName, std::move(endCallback), onReward);
}

CurrencyType UserResourceManager::GetDungeonCurrencyType(StageType dungeonType) {
  // The switch has no default and names the stages without tickets, so that the compiler can warn
  // about a stage type that is added later and not handled here.
  switch (dungeonType) {
    case StageType::Dungeon_Stone: return DungeonTicket_Stone;
    case StageType::Dungeon_Gold: return DungeonTicket_Gold;
    case StageType::Dungeon_Ingredient: return DungeonTicket_Ingredient;
    case StageType::Dungeon_Rift: return DungeonTicket_Rift;
    case StageType::Dungeon_InfinityTower: return DungeonTicket_InfinityTower;
    case StageType::All:
    case StageType::Normal: break;
  }
  return None;
}

RewardLists GetPackageRewards(const TableShopPackageData& package) {
  // The hero is looked up before the loop, because the stones need the hero's type no matter in
  // which order the dictionary lists its entries.
  const BigInteger* heroID = package.RewardDictionary.Find(Hero);
  const BigInteger* cardCount = package.RewardDictionary.Find(Hero_Card_Count);
  const CharacterData* heroRow =
      heroID ? Table_Character::Instance()->GetCharacterData(CharacterType(heroID->ToInt())) : nullptr;
  RewardLists rewards;
  // For example, a package with hero 12, a card count of 30 and 500 HeroStone becomes a Hero list
  // with 30 entries of 12, and 500 stones of the type that fits hero 12. A missing or zero card
  // count gives one card. Without a known hero, HeroStone stays as it is, and Grant later picks
  // the current stone type.
  for (const auto& [type, amount] : package.RewardDictionary)
    if (type == HeroStone && heroRow)
      rewards[Function::GetStoneType(heroRow->Type)].push_back(amount);
    else if (type == Hero)
      rewards[Hero].assign(size_t(cardCount ? std::max(1, cardCount->ToInt()) : 1), *heroID);
    else if (type != Hero_Card_Count)
      rewards[type].push_back(amount);
  return rewards;
}
