/*
 * Sells packages in two stages that meet in the pending counts of UserShopData. BuyPackage checks
 * what is left, takes the payment and adds a pending purchase; the delivery routine later takes it
 * out and grants it. The same routine hands single products to GrantProduct. A paid package enters
 * the purchase history only on delivery, so the functions that compute what is left also look at
 * the pending count. For permanent items, ownership decides instead of a counter.
 */
#include "shop/packages.h"

#include <algorithm>
#include <climits>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/numbers.h"
#include "net/network.h"
#include "platform/analytics.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/player_signals.h"
#include "shop/purchases.h"
#include "tables/character.h"

COMPONENT(InAppManager)

using enum CurrencyType;

namespace {
const Table_Shop& ShopTable() { return *Table_Shop::Instance(); }
UserShopData& ShopData() { return UserDataManager::UserShopData; }
UserResourceData& ResourceData() { return UserDataManager::UserResourceData; }

// Returns the permanent items of a package, such as passes.
std::vector<CurrencyType> GetItemsOwnedForever(const TableShopPackageData& package) {
  std::vector<CurrencyType> itemsOwnedForever = package.RewardDictionary.Keys();
  std::erase_if(itemsOwnedForever, [](CurrencyType type) { return !Function::IsOneTimeUnlock(type); });
  return itemsOwnedForever;
}

// Returns how many more times the player can ever buy the package, no matter how many are in stock now.
int GetLifetimePurchasesLeft(const TableShopPackageData& package) {
  // Ownership of the first permanent item replaces TotalBuyCount here: a pass can be bought once,
  // and again only if the player doesn't have the item.
  if (const auto itemsOwnedForever = GetItemsOwnedForever(package); !itemsOwnedForever.empty()) {
    const bool isOwned = ResourceData().IsObtainCurrency(itemsOwnedForever.front());
    return isOwned ? 0 : 1;
  }
  // A TotalBuyCount of 0 means no limit, and INT_MAX then lets the stock decide in
  // GetRemainingPurchases. With a limit of 5 and 2 purchases, 3 are left.
  const bool isLimited = package.TotalBuyCount > 0;
  return isLimited ? package.TotalBuyCount - ShopData().GetBuyPackageCount(package.ShopID) : INT_MAX;
}

// Grants the permanent items of a package again if they are missing in the save. Returns false if nothing was missing.
bool RestoreItemsOwnedForever(const TableShopPackageData& package) {
  const bool wasBoughtBefore = ShopData().GetBuyPackageCount(package.ShopID) > 0;
  if (!wasBoughtBefore) return false;
  bool wasItemMissing = false;
  for (const CurrencyType type : GetItemsOwnedForever(package)) {
    if (ResourceData().IsObtainCurrency(type)) continue;
    ResourceData().AddCurrency(type, 1);
    wasItemMissing = true;
  }
  return wasItemMissing;
}

// Grants the rewards of `count` packages of the same kind. Only one popup opens for all of them.
void GrantPackages(const TableShopPackageData& package, int count) {
  RewardLists rewards = GetPackageRewards(package);
  for (const CurrencyType type : GetItemsOwnedForever(package)) {
    const bool isOwned = ResourceData().IsObtainCurrency(type);
    if (isOwned) rewards.erase(type);
  }
  for (auto& [type, rewardValues] : rewards) {
    // The copy is needed because the list grows while it is being repeated. For 3 packages, an
    // amount {100} becomes {300}, while a value that isn't a quantity, such as an id {7}, becomes
    // {7, 7, 7}.
    const std::vector<BigInteger> valuesOfOnePackage = rewardValues;
    if (Function::IsCountedCurrency(type))
      for (BigInteger& amount : rewardValues) amount *= count;
    else
      for (int i = 1; i < count; ++i)
        rewardValues.insert(rewardValues.end(), valuesOfOnePackage.begin(), valuesOfOnePackage.end());
  }
  if (!rewards.empty()) UserResourceManager::SetRewardReceivedPopup(rewards, "S_Pkg_" + package.ShopID, {}, alsoGrant);
  // Each package is recorded singly, even if no reward was left to show. The check for a sold-out
  // offer comes afterwards because it needs the stock that remains after these purchases.
  for (int i = 0; i < count; ++i) ShopData().BuyPackage(package.ShopID);
  const bool isSoldOut = ShopData().GetRemainPackageCount(package.ShopID) < 1;
  const bool isTimedHeroOffer = package.Period > 0 && package.RewardDictionary.contains(Hero);
  if (isTimedHeroOffer && isSoldOut) UserDataManager::RemoveShopRefillTime(package.ShopID);
}

bool IsInAppProduct(const std::string& shopID) {
  if (const TableShopPackageData* package = ShopTable().GetTableShopPackageData(shopID))
    return package->PriceType == InApp;
  const TableShopPriceData* product = ShopTable().GetTableShopPriceData(shopID);
  return product && product->PriceType == InApp;
}

// Delivers pending purchases of a product: all at once for a package without permanent items, otherwise only one.
// Returns false if nothing was delivered.
bool TryDeliverPurchases(InAppProduct product) {
  const std::string& shopID = ShopTable().GetShopID(product);
  const int pendingCount = ShopData().GetInAppPurchaseCount(product);
  if (pendingCount < 1 || shopID.empty()) return false;
  const TableShopPackageData* package = ShopTable().GetTableShopPackageData(shopID);
  const TableShopPriceData* price = package ? nullptr : ShopTable().GetTableShopPriceData(shopID);
  if (!package && !price) {
    const std::string error = "Purchase Process OnReward Shop Error :" + shopID;
    LogError("{}", error);
    Analytics::LogErrorEvent(error);
    return false;
  }
  if (package && Session::Current().GameStep != GameStep::OutGame) return false;

  // With 3 pending packages without permanent items, `count` is 3 and one popup shows everything.
  // A pass or a single product gets 1, and DeliverPurchases calls again for the rest.
  const int count = package && GetItemsOwnedForever(*package).empty() ? pendingCount : 1;
  // Every path below returns true, and DeliverPurchases repeats until it gets false. The pending
  // count must therefore go down first, or the same purchase would be delivered endlessly.
  ShopData().UseInAppPurchaseCount(product, count);
  const bool isInApp = IsInAppProduct(shopID);
  // A package that was bought before but whose permanent item is gone only gets that item back: no
  // popup, no other rewards, and no new entry in the purchase history.
  if (package && RestoreItemsOwnedForever(*package)) return PlayerDataChanged(PlayerTopic::Packages).Emit(), true;
  const bool isCrystalJar = product == InAppProduct::Shop_CrystalJar_01 || product == InAppProduct::Shop_CrystalJar_02;
  if (package)
    GrantPackages(*package, count);
  else
    GrantProduct(*price);
  if (isInApp && !isCrystalJar) QuestManager::SendUserEventAction(UserEventType::Purchase_InApp, count);
  if (package || isInApp) Analytics::LogDesignEvent("Shop:" + shopID);
  UploadSaveAtOnce();
  return true;
}
}  // namespace

void InAppManager::Initialize() {
  Listen(PlayerDataChanged(PlayerTopic::Packages), [this] { mayHaveNewPurchases_ = true; });
}

// Delivers new purchases if the player is in the restaurant. Outside the restaurant, the purchases stay pending.
void InAppManager::OnUpdate(float) {
  // While a delivery runs, the flag stays set, so a change signalled meanwhile leads to another
  // check once the routine has ended.
  if (!mayHaveNewPurchases_ || deliveryRoutine_.IsRunning()) return;
  mayHaveNewPurchases_ = false;
  if (Session::Current().IsInRestaurant()) PurchaseEndProcess();
}

RoutineHandle InAppManager::PurchaseEndProcess() {
  if (!IsInstance()) {
    LogManager::DebugLogWarning("InAppManager instance is null when calling PurchaseEndProcess");
    return {};
  }
  InAppManager& manager = *Instance();
  // Stopping a running delivery loses nothing: it can only be interrupted while it waits between
  // two purchases, and what it hasn't delivered is still counted as pending.
  manager.deliveryRoutine_.Stop();
  return manager.deliveryRoutine_ = manager.Start(manager.DeliverPurchases());
}

Routine InAppManager::DeliverPurchases() {
  const auto canShowReward = [] {
    const Session& session = Session::Current();
    return !session.IsLoading && session.GameStep != GameStep::None && !IsPopupOpen("UIPopup_RewardReceived");
  };
  for (const InAppProduct product : ShopData().GetInAppPurchaseKeyList()) {
    bool wasDelivered = true;
    while (wasDelivered) {
      // Waiting before each attempt, even the one that finds nothing, keeps two reward popups from
      // overlapping and makes the routine outlast the last popup.
      if (!canShowReward()) co_await Until(canShowReward);
      wasDelivered = TryDeliverPurchases(product);
    }
  }
}

int GetRemainingPurchases(const std::string& shopID) {
  const TableShopPackageData* package = ShopTable().GetTableShopPackageData(shopID);
  const InAppProduct product = ShopTable().GetInAppProduct_ShopID(shopID);
  if (!package || product == InAppProduct::None) return 0;
  const bool isTimedOffer = package->Period > 0;
  const int offerEndTime = UserDataManager::GetShopRefillTime(shopID);
  if (isTimedOffer && offerEndTime <= TimeManager::GetCurrentTime(inUtc)) return 0;
  const int lifetimePurchasesLeft = GetLifetimePurchasesLeft(*package);
  const bool hasItemsOwnedForever = !GetItemsOwnedForever(*package).empty();
  // The stock doesn't apply to permanent items. Otherwise the smaller number counts: 3 purchases
  // left in a lifetime, 2 in stock and 1 undelivered give min(3, 2) - 1 = 1.
  const int remainingUntilRestock = hasItemsOwnedForever
                                        ? lifetimePurchasesLeft
                                        : std::min(lifetimePurchasesLeft, ShopData().GetRemainPackageCount(shopID));
  // Without this, a pass could be bought a second time while the first one waits for an open popup
  // to close.
  const int undeliveredPurchases = ShopData().GetInAppPurchaseCount(product);
  return std::max(0, remainingUntilRestock - undeliveredPurchases);
}

bool WillBeRestocked(const TableShopPackageData& package) {
  const int undeliveredPurchases = ShopData().GetInAppPurchaseCount(ShopTable().GetInAppProduct_ShopID(package.ShopID));
  return package.IsRefillable() && GetLifetimePurchasesLeft(package) > undeliveredPurchases;
}

bool BuyPackage(const std::string& shopID) {
  // At least one remaining purchase also proves that the package is in the table and has an
  // InAppProduct. The lookups below rely on this.
  if (GetRemainingPurchases(shopID) < 1 || !Network::RequireConnection()) return false;
  const TableShopPackageData& package = *ShopTable().GetTableShopPackageData(shopID);
  const bool canGrantAll = std::ranges::all_of(GetPackageRewards(package).Keys(), Function::IsGrantableCurrency);
  if (!canGrantAll) return false;
  const BigInteger* heroId = package.RewardDictionary.Find(Hero);
  const bool isHeroUnknown = heroId && !Table_Character::Instance()->GetCharacterData(CharacterType(heroId->ToInt()));
  if (isHeroUnknown) return false;
  const bool needsNoCurrency = package.PriceType == InApp || package.PriceType == Free;
  const bool isPaid =
      needsNoCurrency || ResourceData().UseCurrency(package.PriceType, package.Price, "S_Pkg_" + shopID);
  if (!isPaid) return false;
  if (package.IsRefillable()) UserDataManager::StartShopCooldown(shopID, package.Cooltime);
  AddAndDeliverPurchase(ShopTable().GetInAppProduct_ShopID(shopID));
  return true;
}

void AddAndDeliverPurchase(InAppProduct product) {
  if (IsInAppProduct(ShopTable().GetShopID(product))) UserDataManager::UserStatData.SetBuyInApp();
  constexpr int count = 1;
  constexpr bool addRefillCount = false;
  // The purchase must be pending before the delivery starts, because the routine gets its list of
  // products from the pending purchases.
  ShopData().AddInAppPurchase(product, count, addRefillCount);
  InAppManager::PurchaseEndProcess();
}
