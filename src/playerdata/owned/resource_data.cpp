/*
 * Adds, spends and moves the player's currencies, and updates what depends on them, such as
 * quests, statistics, logs and the energy timer. AddCurrency is the way into the main pool: it
 * changes the balance first and then runs the effects of the currency, which read the new balance.
 * Flying rewards take this way when they arrive, while battle rewards are taken out of their map
 * and handed to UserResourceManager. UseCurrency draws on the main pool first, then on flying
 * rewards, then on battle rewards. Rewards leave their old pool before they are granted, so that
 * they never count twice.
 */
#include "playerdata/owned/resource_data.h"

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/numbers.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/game_config_manager.h"
#include "tables/stage_number.h"

namespace {
using enum CurrencyType;

// Whether UserStatData counts how much of this currency the player gets and spends.
bool IsCountedInStats(CurrencyType type) {
  return type == Gold || type == Gem || type == Energy || type == Crystal || type == HeroTicket_Crystal;
}

int UtcNow() { return TimeManager::GetCurrentTime(inUtc); }

// Subtracts as much of `remainingAmountToDeduct` as possible from `balance`, and lowers `remainingAmountToDeduct` by
// this amount. Returns whether `balance` is now empty.
bool DeductAndCheckIfEmpty(ObscuredBigInteger& balance, BigInteger& remainingAmountToDeduct) {
  // With a balance of 30 and 50 to deduct, this takes 30, leaves 20 to deduct and returns true.
  // With a balance of 80 it leaves 30 in the balance, nothing to deduct, and returns false.
  const BigInteger deductedAmount = std::min<BigInteger>(balance, remainingAmountToDeduct);
  balance -= deductedAmount;
  remainingAmountToDeduct -= deductedAmount;
  return balance == 0;
}

BigInteger GetMissingEnergy() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  // Looks only at the main pool. The result is negative if the player has more energy than the
  // maximum, and callers treat that as full.
  return resources.GetCurrency(EnergyMax) - resources.GetCurrency(Energy);
}

// Must be called after each change of Energy or EnergyMax.
void StartEnergyRefillIfNeeded(const BigInteger& missingEnergyBefore) {
  const bool isEnergyFull = GetMissingEnergy() <= 0, wasEnergyFull = missingEnergyBefore <= 0;
  if (isEnergyFull) return;
  // The refill time is set only when the energy stops being full. At 30 of 30, spending 5 sets it
  // to now. Spending 5 more leaves it alone, because otherwise each payment would restart the
  // wait.
  if (wasEnergyFull) UserDataManager::SetEnergyRefillTime(UtcNow());
  // Also starts the timer if energy was already missing but no routine is running, and avoids a
  // second routine.
  if (!UserScheduleManager::IsActiveRoutine(SchedulerType::EnergyRefill))
    UserScheduleManager::ActiveEnergyRefillTimer();
}

// Updates what depends on this currency, for example timers. Must be called after `amount` was added.
void OnCurrencyAdded(UserResourceData& resources, CurrencyType type, const BigInteger& amount) {
  switch (type) {
    // The amount is already in the balance, so the earlier shortage is calculated backwards. If 3
    // are missing after adding 5, 8 were missing before. A higher maximum increases the shortage
    // instead, so the next case subtracts: going from 30 of 30 to 30 of 40 gives 10 now and 0
    // before, which starts the refill.
    case Energy: return StartEnergyRefillIfNeeded(GetMissingEnergy() + amount);
    case EnergyMax: return StartEnergyRefillIfNeeded(GetMissingEnergy() - amount);
    case Exp: {  // UserData stores the experience. So moves the amount there
      // Takes the whole balance, not just the added amount, so that leftovers move too. The entry
      // stays in the map with 0.
      const int newExp = resources.GetCurrency(Exp).ToInt();
      resources.CurrencyDictionary[Exp] = BigInteger();
      UserDataManager::SetExp(UserDataManager::Exp() + float(newExp));
      // AddCurrency has already refreshed the display, but that was before the experience moved.
      return UserResourceManager::RefreshResource(Exp);
    }
    case HeroPiece_Legend: return PlayerDataChanged(PlayerTopic::Packages).Emit();
    case RemoveAds: {
      constexpr bool isReady = true;
      return GameCallbacks::Get().ReadyRewardedAd(isReady);
    }
    case LevelUpPass01:
    case InfinityTowerPass01: UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::Pass); return;
    case CrystalJar: {
      UserShopData& shop = UserDataManager::UserShopData;
      const TableShopPriceData* jar = Table_Shop::Instance()->GetCrystalJarProduct(fullJarStep);
      const bool isFull = jar && resources.GetCurrency(CrystalJar) >= jar->Reward;
      // A reward may overshoot the size of the jar, so reaching or passing it counts as full. The
      // time limit starts only from the filling state.
      if (shop.ActiveCrystalJarState == UserShopData::jarIsFilling && isFull) shop.SetTimeLimitCrystalJar();
      return;
    }
    case DailyQuestPoint: return QuestManager::SendQuestRefresh(QuestType::DailyQuest);
    default:
      if (Function::IsFood(type) && Session::Current().IsInRestaurant()) PlayerDataChanged(PlayerTopic::Food).Emit();
  }
}

// Must be called after the pools have changed. Both balances are sums of all three pools, so their
// difference is the price even if flying or battle rewards paid part of it.
void OnCurrencySpent(CurrencyType type, const BigInteger& amount, const std::string& eventName,
                     const BigInteger& balanceBefore, const BigInteger& balanceAfter) {
  const GameCallbacks& callbacks = GameCallbacks::Get();
  switch (type) {
    case Gold: QuestManager::SendUserEventAction(UserEventType::UseGold, amount); break;
    case Gem: QuestManager::SendUserEventAction(UserEventType::UseGem, amount); break;
    case Crystal: QuestManager::SendUserEventAction(UserEventType::UseCrystal, amount); break;
    case DailyQuestPoint: QuestManager::SendQuestRefresh(QuestType::DailyQuest); break;
    default: break;
  }
  if (IsCountedInStats(type)) UserDataManager::UserStatData.AddUseCurrency(type, amount);
  if (type == Crystal) callbacks.SendCrystalLog(eventName, balanceBefore, balanceAfter);
  if (type == Gem || type == HeroTicket_Gold || type == HeroTicket_Crystal || type == RelicTicket_Gold)
    callbacks.SendResLog(type, eventName, balanceBefore, balanceAfter);
}

// Returns the name of the popup that sells this currency.
const char* GetPopupNameForMissingCurrency(CurrencyType missingCurrency) {
  switch (missingCurrency) {
    case Gem: return "UIPopup_PurchaseSmallShop_Gem";
    case Energy: return "UIPopup_PurchaseSmallShop_Energy";
    case Crystal: return "UIPopup_PurchaseSmallShop_Crystal";
    case HeroTicket_Silver:
    case HeroTicket_Gold:
    case HeroTicket_Crystal: return "UIPopup_PurchaseSmallShop_Bell";
    case InGameItem_Revive:
    case InGameItem_Heal:
    case InGameItem_Berserk: return "UIPopup_PurchaseSmallShop_Item";
    default: return "UIPopup_PurchaseFail";
  }
}

// Removes all in-game rewards, and returns them.
RewardLists TakeInGameRewards(UserResourceData& resources) {
  RewardLists rewards;
  // Skips lists that payments have emptied. So an empty result means that there is nothing to
  // grant, which OnRewardInGameCurrency relies on.
  for (const auto& [type, amounts] : resources.InGameRewardListDictionary2)
    if (!amounts.empty()) rewards[type].assign(amounts.begin(), amounts.end());
  resources.InGameRewardListDictionary2.clear();
  resources.Save(soon);
  return rewards;
}

// Switches to the next featured stone, `changeCount` times.
void AdvanceFeaturedStone(UserResourceData& resources, int changeCount) {
  constexpr int stoneTypeCount = 5;
  // Whole rounds lead back to the same stone, so only the remainder counts: 12 changes are 2
  // steps. The step relies on the stones having consecutive values that start with
  // HeroStone_Normal.
  for (int i = 0; i < changeCount % stoneTypeCount; ++i) {
    resources.CurrentStoneType = CurrencyType(int(resources.CurrentStoneType) + 1);
    if (!Function::IsStone(resources.CurrentStoneType)) resources.CurrentStoneType = HeroStone_Normal;
  }
  resources.Save(soon);
}
}  // namespace

void UserResourceData::Initialize() {
  const GameConfigManager& config = *GameConfigManager::Instance();
  // Currencies that aren't listed have no entry at all, so IsObtainCurrency returns false for them
  // until the first one is added.
  CurrencyDictionary = {{Gold, BigInteger(config.Initial_Gold)},
                        {Gem, BigInteger(config.Initial_Gem)},
                        {Energy, BigInteger(config.Initial_Energy)},
                        {EnergyMax, BigInteger(config.Initial_Energy_Max)}};
}

// ---- balances ----

BigInteger UserResourceData::GetCurrency(CurrencyType currencyType) const { return CurrencyDictionary[currencyType]; }
BigInteger UserResourceData::GetRealCurrency(CurrencyType currencyType) const {
  return GetCurrency(currencyType) + GetDelayedCurrency(currencyType) + GetInGameRewardCurrency(currencyType);
}
bool UserResourceData::CheckCurrencyBalance(CurrencyType currencyType, const BigInteger& price) const {
  // A price of 0 or less can always be paid, just as in UseCurrency.
  return price <= 0 || GetRealCurrency(currencyType) >= price;
}
bool UserResourceData::IsObtainCurrency(CurrencyType currencyType) const {
  // Tests for an entry, not for an amount. Battle rewards don't count until they are moved to the
  // main pool.
  return CurrencyDictionary.contains(currencyType) || DelayedCurrencyDictionary2.contains(currencyType);
}
std::vector<CurrencyType> UserResourceData::GetCurrencyTypeList() const { return CurrencyDictionary.Keys(); }
BigInteger UserResourceData::GetDelayedCurrency(CurrencyType currencyType) const {
  BigInteger sum;
  for (const auto& [id, amount] : DelayedCurrencyDictionary2[currencyType]) sum += amount;
  return sum;
}
BigInteger UserResourceData::GetInGameRewardCurrency(CurrencyType type) const {
  BigInteger sum;
  for (const ObscuredBigInteger& amount : InGameRewardListDictionary2[type]) sum += amount;
  return sum;
}

// ---- adding and spending ----

void UserResourceData::AddCurrency(CurrencyType currencyType, const BigInteger& amount) {
  // Returns before an entry is created, so adding 0 doesn't make a currency count as obtained.
  if (amount == 0) return;
  switch (currencyType) {
    // UserProfileData already contains this item. Only the badges need an update.
    case ProfileFrame:
    case ProfileNameEffect: return PlayerDataChanged(PlayerTopic::ProfileBadges).Emit();
    case RiftPoint: return;  // UserRiftData stores the rift points
    case RiftStone: {
      const int stoneLevel = amount.ToInt();
      UserDataManager::UserRiftData.AddRiftStone(stoneLevel);
      UserResourceManager::RefreshResource(RiftStone);
      const bool canStartTutorial =
          !UserDataManager::IsClearTutorial(TutorialType::Tutorial_Rift) && Session::Current().IsInRestaurant();
      constexpr bool checksAllOffers = false;
      if (canStartTutorial) GameCallbacks::Get().CheckOnEnterOutGamePage(checksAllOffers);
      return;
    }
    default: break;
  }
  // The balance must change before OnCurrencyAdded, which compares the new energy, experience or
  // jar balance with the amount.
  CurrencyDictionary[currencyType] += amount;
  Save(soon);
  UserResourceManager::RefreshResource(currencyType);
  OnCurrencyAdded(*this, currencyType, amount);
  // Flying rewards are counted here when they arrive, not in AddDelayedCurrency, so they enter the
  // statistics only once.
  if (IsCountedInStats(currencyType)) UserDataManager::UserStatData.AddGetCurrency(currencyType, amount);
}

bool UserResourceData::UseCurrency(CurrencyType currencyType, const BigInteger& price, const std::string& eventName,
                                   const std::function<void(bool isPaid)>& purchase) {
  const auto reportResult = [&](bool isPaid) {
    if (purchase) purchase(isPaid);
    return isPaid;
  };
  // Free purchases succeed without a save, a log entry or a quest event.
  if (currencyType == Free || price <= 0) return reportResult(true);
  const BigInteger balanceBefore = GetRealCurrency(currencyType);
  // The check comes before any deduction, so a failed payment leaves all pools as they were.
  if (balanceBefore < price) {
    OpenPopup(GetPopupNameForMissingCurrency(currencyType));
    return reportResult(false);
  }

  // Must be read before the deduction, because StartEnergyRefillIfNeeded compares the shortage
  // before and after.
  const BigInteger missingEnergyBefore = GetMissingEnergy();
  // Example: the price is 100, the main pool has 60, and rewards of 30 and 25 are flying. The main
  // pool drops to 0, the first reward is erased, and the second keeps 15. Battle rewards aren't
  // touched.
  BigInteger unpaidAmount = price;
  if (ObscuredBigInteger* balance = CurrencyDictionary.Find(currencyType))
    DeductAndCheckIfEmpty(*balance, unpaidAmount);
  // A reward that is used up is erased. When its icon arrives later, RemoveDelayedCurrency finds
  // no entry and adds nothing. A partly used reward brings only its rest.
  if (auto* flyingRewards = DelayedCurrencyDictionary2.Find(currencyType))
    for (auto flyingReward = flyingRewards->begin(); flyingReward != flyingRewards->end() && unpaidAmount > 0;)
      flyingReward = DeductAndCheckIfEmpty(flyingReward->second, unpaidAmount) ? flyingRewards->erase(flyingReward)
                                                                               : std::next(flyingReward);
  // Takes the latest rewards first, since removing from the end of a vector doesn't move the
  // others. The loop stops at a reward that isn't used up, because then the price is paid.
  if (auto* battleRewards = InGameRewardListDictionary2.Find(currencyType))
    while (unpaidAmount > 0 && !battleRewards->empty() && DeductAndCheckIfEmpty(battleRewards->back(), unpaidAmount))
      battleRewards->pop_back();

  UserResourceManager::RefreshResource(currencyType);
  if (currencyType == Energy) StartEnergyRefillIfNeeded(missingEnergyBefore);
  OnCurrencySpent(currencyType, price, eventName, balanceBefore, GetRealCurrency(currencyType));
  // The other methods here save with `soon`. This save comes before the callback, so whatever
  // `purchase` changes happens after it.
  Save(atOnce);
  return reportResult(true);
}

void UserResourceData::RemoveCurrency(CurrencyType currencyType, const BigInteger& amount) {
  const BigInteger missingEnergyBefore = GetMissingEnergy();
  // A negative amount counts as 0, so this method can't add currency.
  BigInteger remainingAmountToRemove = std::max(amount, BigInteger());
  if (ObscuredBigInteger* balance = CurrencyDictionary.Find(currencyType))
    DeductAndCheckIfEmpty(*balance, remainingAmountToRemove);
  // Battle rewards stay untouched. Flying rewards that are used up keep their entry with 0, which
  // AddCurrency ignores when the icon arrives. Unlike UseCurrency, this method sends no quest
  // events, statistics or logs.
  if (auto* flyingRewards = DelayedCurrencyDictionary2.Find(currencyType))
    for (auto& [id, delayedAmount] : *flyingRewards) DeductAndCheckIfEmpty(delayedAmount, remainingAmountToRemove);
  if (currencyType == Energy) StartEnergyRefillIfNeeded(missingEnergyBefore);
  UserResourceManager::RefreshResource(currencyType);
  Save(soon);
}

void UserResourceData::ResetCurrency(CurrencyType currencyType) {
  CurrencyDictionary.erase(currencyType);
  // Without this, a flying reward would bring the currency back on arrival. Battle rewards need
  // ResetInGameCurrency.
  DelayedCurrencyDictionary2.erase(currencyType);
  Save(soon);
}

// ---- flying rewards ----

void UserResourceData::AddDelayedCurrency(CurrencyType currencyType, int id, const BigInteger& amount) {
  // Amounts with the same id are merged: 10 and then 5 arrive together as 15.
  DelayedCurrencyDictionary2[currencyType][id] += amount;
  Save(soon);
}

void UserResourceData::RemoveDelayedCurrency(CurrencyType currencyType, int id) {
  auto* flyingRewards = DelayedCurrencyDictionary2.Find(currencyType);
  const ObscuredBigInteger* delayedAmount = flyingRewards ? flyingRewards->Find(id) : nullptr;
  // The reward may already have arrived, been spent by UseCurrency or been dropped by
  // ResetCurrency.
  if (!delayedAmount) return;
  // Copies the amount, because the pointer is invalid after the erase. The erase comes before
  // AddCurrency so that listeners don't find the reward in two pools.
  const BigInteger amount = *delayedAmount;
  flyingRewards->erase(id);
  Save(soon);
  AddCurrency(currencyType, amount);
}

void UserResourceData::SyncDelayedCurrency() {
  UserResourceManager::Grant(TakeInGameRewards(*this));
  // Loops over lists of keys instead of the maps, because RemoveDelayedCurrency erases entries
  // during the loop.
  for (const CurrencyType type : DelayedCurrencyDictionary2.Keys())
    for (const int id : std::as_const(DelayedCurrencyDictionary2)[type].Keys()) RemoveDelayedCurrency(type, id);
}

// ---- in-game rewards ----

void UserResourceData::AddInGameRewardCurrency(CurrencyType type, const BigInteger& amount) {
  if (type == None) return LogManager::DebugLogError("Type is null");
  // Each reward stays a separate entry, unlike flying rewards with the same id.
  InGameRewardListDictionary2[type].emplace_back(amount);
  Save(soon);
  PlayerDataChanged(PlayerTopic::BattleRewards).Emit();
}

void UserResourceData::OnRewardInGameCurrency() {
  const RewardLists rewards = TakeInGameRewards(*this);
  const Session& session = Session::Current();
  // The level of the last stage becomes part of the event name: level 12 gives "R_Ig_12".
  const int stageLevel = Function::GetStageLevel(session.LastChapterNo, session.LastStageNo);
  constexpr Vec2 startPosition{};
  if (!rewards.empty()) UserResourceManager::OnReward(rewards, "R_Ig_" + std::to_string(stageLevel), startPosition);
}

void UserResourceData::ResetInGameCurrency(CurrencyType currencyType) {
  if (InGameRewardListDictionary2.erase(currencyType)) Save(soon);
}

// ---- the featured hero stone ----

void UserResourceData::ChangeStoneType() {
  // At least 1, because the time is used as a divisor below.
  const int secondsPerStone = std::max(1, GameConfigManager::Instance()->StoneChangeTime);
  const int scheduledChangeTime = UserDataManager::HeroStoneChangeTime();
  // Adds 1 for the change that was due at the scheduled time itself. With 100 seconds per stone, a
  // change due at 1000 and the time 1250, this gives 250 / 100 + 1 = 3 changes, and the next one
  // is due at 1300. Counting from the schedule instead of from now keeps the rhythm after an
  // absence.
  const int changeCount = (UtcNow() - scheduledChangeTime) / secondsPerStone + 1;
  AdvanceFeaturedStone(*this, changeCount);
  UserDataManager::SetHeroStoneChangeTime(scheduledChangeTime + changeCount * secondsPerStone);
}

void UserResourceData::ChangeResetStoneType() {
  constexpr int changeCount = 1;
  AdvanceFeaturedStone(*this, changeCount);
  // The paid stone gets a full period from now, so the old schedule is dropped.
  UserDataManager::SetHeroStoneChangeTime(UtcNow() + GameConfigManager::Instance()->StoneChangeTime);
}
